/*
 * Builds one machine and puts three links on it: the HTTP interface, the socket and the firmware
 * door. All of them and the panel share that machine, so what one changes the others see.
 */
import { Device, type DeviceOptions, httpLink, socketLink } from '../device'
import { createFirmwareDoor } from '../firmware-door'
import { vrPanel } from './panel'
import type { Vr1ModelName } from './models'
import { VrMachine, type VrMachineOptions } from './vr-machine'
import { createVr1HttpApi } from './vr1-http-api'

type LinkName = 'http' | 'socket' | 'firmware'

export interface Vr1DeviceOptions extends VrMachineOptions, DeviceOptions<LinkName> {
  model: Vr1ModelName
}

export type Vr1Device = Device<VrMachine, LinkName>

export function startVr1Device(options: Vr1DeviceOptions): Promise<Vr1Device> {
  const machine = new VrMachine(options)
  // Made once, because its handler serves a link while its troubles go to the panel.
  const firmware = createFirmwareDoor(machine)
  const links = {
    http: httpLink(8080, createVr1HttpApi(machine)),
    socket: socketLink(8081, machine, { hasHeartbeat: true }),
    firmware: httpLink(8087, firmware.handler),
  }
  return new Device(machine, links, vrPanel(machine, firmware.troubles), options).start()
}
