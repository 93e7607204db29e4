/*
 * Puts a whole device together around one machine: HTTP, socket and cable links, and the panel.
 * They all hold the same machine, so what one of them changes shows in the others.
 */
import { SIMULATION_PORTS } from '@/common/simulation'
import { Device, type DeviceOptions, httpLink, socketLink } from '../device'
import { upgradedVersion } from '../firmware-door'
import { cableLink } from './cable'
import { createHttpApi } from './http-api'
import { tkPanel } from './panel'
import { TkMachine, type TkMachineOptions } from './tk-machine'

type LinkName = 'http' | 'socket' | 'cable'

export interface TkDeviceOptions extends TkMachineOptions, DeviceOptions<LinkName> {
  /** Says the end of a move before the request is answered, to catch listeners that come too late. */
  wordsFirst?: boolean
}

export type TkDevice = Device<TkMachine, LinkName>

export function startTkDevice(options: TkDeviceOptions): Promise<TkDevice> {
  const machine = new TkMachine(options)
  const { wordsFirst = false } = options
  // HTTP and cable share this. The version changes within the restart, and isOpen asks the machine
  // afresh, so an update can open the socket without building the links anew.
  const upgrade = (bytes: Buffer) =>
    machine.restart(() => {
      machine.version = upgradedVersion(bytes, machine.version)
    })
  const links = {
    http: httpLink(8080, createHttpApi(machine, { wordsFirst, upgrade })),
    socket: socketLink(8081, machine, { isOpen: () => machine.hasSocket, end: '\r\n' }),
    cable: cableLink(SIMULATION_PORTS.cable, machine, upgrade),
  }
  return new Device(machine, links, tkPanel(machine), options).start()
}
