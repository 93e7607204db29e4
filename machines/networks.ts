import type { IncomingMessage } from 'node:http'
import { readText } from './http'
import type { SimulatedMachine } from './machine'

const HOTSPOT = 2
/** Whoever asks at this address has joined the machine's own network. */
const HOTSPOT_ADDRESS = '192.168.40.1'

/** The network that a machine opens: its name holds a word by which the model is known, and "v2" as all of today do. */
export const ownNetwork = (word: string, serialNumber: string) => ({
  name: `Quorvel_${word}_v2_${serialNumber.slice(-4)}`,
  password: 'lathmere',
})

/** The network that the machine opens, or the one that it has joined, as its screens ask for them. */
export async function tellNetwork({ hotspot, wifi }: SimulatedMachine, request: IncomingMessage) {
  const { mode } = JSON.parse((await readText(request)) || '{}')
  const { name, password } = mode === HOTSPOT ? hotspot : wifi
  const isHotspot = request.headers.host?.startsWith(HOTSPOT_ADDRESS)
  return { cur_mode: isHotspot ? HOTSPOT : 1, username: name, passwd: password }
}

export async function takeNetwork(machine: SimulatedMachine, request: IncomingMessage) {
  const { mode, username, passwd } = JSON.parse(await readText(request))
  if (mode === HOTSPOT) machine.hotspot.password = decode(passwd)
  else machine.wifi = { name: username, password: decode(passwd) }
  return { result: 'ok' }
}

/** Most senders encode it; a new machine is told it as it is. */
function decode(password: string) {
  try {
    return decodeURI(password)
  } catch {
    return password
  }
}
