/*
 * Puts one simulated flatbed together and starts it. The control panel and the four links all work
 * on the same machine object, so what a request changes shows on the panel too. The main HTTP
 * interface and the camera also share one set of bed photos.
 */
import { Device, type DeviceOptions, httpLink, socketLink } from '../device'
import { createFirmwareDoor } from '../firmware-door'
import { BedPhotos } from './bed-photos'
import { FlatbedMachine, type FlatbedMachineOptions } from './flatbed-machine'
import { createCameraApi, createFlatbedHttpApi } from './http-api'
import { flatbedPanel } from './panel'

type LinkName = 'http' | 'socket' | 'camera' | 'firmware'

export interface FlatbedDeviceOptions extends FlatbedMachineOptions, DeviceOptions<LinkName> {}

export type FlatbedDevice = Device<FlatbedMachine, LinkName>

export function startFlatbedDevice(options: FlatbedDeviceOptions): Promise<FlatbedDevice> {
  const machine = new FlatbedMachine(options)
  const photos = new BedPhotos(machine)
  const firmware = createFirmwareDoor(machine, { needsScript: true })
  const links = {
    http: httpLink(8080, createFlatbedHttpApi(machine, photos)),
    socket: socketLink(8081, machine, { hasHeartbeat: true }),
    camera: httpLink(8329, createCameraApi(machine, photos)),
    firmware: httpLink(8087, firmware.handler),
  }
  // The panel takes over the firmware door's troubles, so the door must exist before it.
  return new Device(machine, links, flatbedPanel(machine, firmware.troubles), options).start()
}
