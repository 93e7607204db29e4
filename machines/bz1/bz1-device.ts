import { Accessories } from '../accessories/accessories'
import { Device, type DeviceOptions, httpLink, socketLink } from '../device'
import { Bz1Machine, type Bz1MachineOptions } from './bz1-machine'
import { createCommands } from './commands'
import { createHttpApi } from './http-api'
import { bz1Panel } from './panel'

type LinkName = 'http' | 'socket'

export interface Bz1DeviceOptions extends Bz1MachineOptions, DeviceOptions<LinkName> {
  accessories?: Accessories
}

export type Bz1Device = Device<Bz1Machine, LinkName>

export function startBz1Device(options: Bz1DeviceOptions): Promise<Bz1Device> {
  const machine = new Bz1Machine(options)
  const { accessories = new Accessories() } = options
  const obey = createCommands(machine, accessories)
  // What is not text is for the accessories behind the machine.
  const answer = (message: string | Buffer) =>
    typeof message === 'string' ? obey(message) : (accessories.answer(message) ?? undefined)
  accessories.on('report', (line) => machine.say(line))
  const links = { http: httpLink(8080, createHttpApi(machine)), socket: socketLink(8081, machine, { answer }) }
  return new Device(machine, links, bz1Panel(machine), options).start()
}
