/*
 * Joins one machine and one set of accessories to three links, so that requests over HTTP, socket
 * and firmware door act on the same state. Reports of the accessories go out as the machine's own.
 * The device is handed over through the promise of its start.
 */
import { Accessories } from '../accessories/accessories'
import { Device, type DeviceOptions, httpLink, socketLink } from '../device'
import { createFirmwareDoor } from '../firmware-door'
import type { MachineOptions } from '../machine'
import { createNl3HttpApi } from './http-api'
import { Nl3Machine } from './nl3-machine'
import { nl3Panel } from './panel'

type LinkName = 'http' | 'socket' | 'firmware'

interface Nl3DeviceOptions extends MachineOptions, DeviceOptions<LinkName> {
  accessories?: Accessories
}

export type Nl3Device = Device<Nl3Machine, LinkName>

/**
 * Without accessories, each call makes its own set. The other options reach both machine and
 * device.
 */
export function startNl3Device({ accessories = new Accessories(), ...options }: Nl3DeviceOptions): Promise<Nl3Device> {
  const machine = new Nl3Machine(options)
  const firmware = createFirmwareDoor(machine, { accessories, machineType: 'QBT' })
  const links = {
    http: httpLink(8080, createNl3HttpApi(machine, accessories, firmware)),
    socket: socketLink(8081, machine, { hasHeartbeat: true }),
    firmware: httpLink(8087, firmware.handler),
  }
  accessories.on('report', (line) => machine.report('MCODE', 'REPORT', line))
  accessories.on('link', (type, board) => machine.report('BOARDS', type, board))
  return new Device(machine, links, nl3Panel(machine, firmware.troubles), options).start()
}
