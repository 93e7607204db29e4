import { Accessories } from '../accessories/accessories'
import { Device, type DeviceOptions, httpLink, socketLink } from '../device'
import { createFirmwareDoor } from '../firmware-door'
import { createVr3HttpApi } from './vr3-http-api'
import { Vr3Machine, type Vr3MachineOptions } from './vr3-machine'
import { vr3Panel } from './vr3-panel'

type LinkName = 'http' | 'socket'

export interface Vr3DeviceOptions extends Vr3MachineOptions, DeviceOptions<LinkName> {
  accessories?: Accessories
}

export type Vr3Device = Device<Vr3Machine, LinkName>

export function startVr3Device({ accessories = new Accessories(), ...options }: Vr3DeviceOptions): Promise<Vr3Device> {
  const machine = new Vr3Machine(options)
  const firmware = createFirmwareDoor(machine, { accessories })
  const api = createVr3HttpApi(machine, accessories, firmware)
  const links = {
    http: httpLink(8080, api.handler),
    socket: socketLink(8081, machine, { hasHeartbeat: true }),
  }
  accessories.on('report', (line) => machine.report('MCODE', 'REPORT', line))
  accessories.on('link', (type, board) => machine.report('BOARDS', type, board))
  return new Device(machine, links, vr3Panel(machine, { ...firmware.troubles, ...api.troubles }), options).start()
}
