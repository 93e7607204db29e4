/*
 * Builds one machine and puts its links and its panel around it. The HTTP interface, the cameras,
 * the socket and the firmware door share the same HwMachine, so a change made through one is seen
 * by the others. The accessories are created here unless the caller passes some in.
 */
import { Accessories } from '../accessories/accessories'
import { Device, type DeviceOptions, httpLink, socketLink } from '../device'
import { createFirmwareDoor } from '../firmware-door'
import { createHwCameraApi, createHwHttpApi } from './http-api'
import { HwMachine, type HwMachineOptions } from './hw-machine'
import { hwPanel } from './panel'
import { HwPhotos } from './photos'

type LinkName = 'http' | 'socket' | 'camera' | 'firmware'

export interface HwDeviceOptions extends HwMachineOptions, DeviceOptions<LinkName> {
  accessories?: Accessories
}

export type HwDevice = Device<HwMachine, LinkName>

export function startHwDevice({ accessories = new Accessories(), ...options }: HwDeviceOptions): Promise<HwDevice> {
  const machine = new HwMachine(options)
  const photos = new HwPhotos(machine)
  const firmware = createFirmwareDoor(machine, { accessories, machineType: 'KVQ' })
  const links = {
    http: httpLink(8080, createHwHttpApi(machine, photos, accessories, firmware)),
    socket: socketLink(8081, machine, { hasHeartbeat: true }),
    camera: httpLink(8329, createHwCameraApi(photos)),
    firmware: httpLink(8087, firmware.handler),
  }
  // Only models with a key pass on what the accessories say; the HTTP interface opens its passage
  // to them under the same condition.
  if (machine.model.hasKey) {
    accessories.on('report', (line) => machine.report('MCODE', 'REPORT', line))
    accessories.on('link', (type, board) => machine.report('BOARDS', type, board))
  }
  return new Device(machine, links, hwPanel(machine, firmware.troubles), options).start()
}
