import type { IncomingMessage } from 'node:http'
import { readText } from './http'
import type { SimulatedMachine } from './machine'
import type { Controls } from './panel/controls'

const HOTSPOT = 2
/** Whoever asks at this address has joined the machine's own network. */
const HOTSPOT_ADDRESS = '192.168.40.1'
/** The application tells the one of an NL1 to its users. */
const factoryPassword = (model: string) => (model === 'NL1' ? '60719384' : 'lathmere')
/** Milliseconds in which whoever told it the network still gets the answer. */
const REPLY_TIME = 300

/** Colours of the light: while its own network is open, and in the home's. */
const LIGHTS: Record<string, [open: string, joined: string]> = {
  TK1: ['white', 'green'],
  TK2: ['white', 'green'],
  TK3: ['white', 'green'],
  VR1: ['yellow', 'blue-white'],
  QX405: ['yellow', 'blue-white'],
  HW1: ['yellow', 'white'],
  HW2: ['yellow', 'white'],
  HW3: ['yellow', 'white'],
  NL1: ['green', 'blue-white'],
  NL3: ['white', 'blue'],
  BZ1: ['purple', 'purple'],
}
const ON_SCREEN: (typeof LIGHTS)[string] = ['touchscreen: AP', 'touchscreen: Wi-Fi']

/** The network that a machine opens: its name holds a word by which the model is known, and "v2" as all of today do. */
export const ownNetwork = (word: string, serialNumber: string) => ({
  name: `Quorvel_${word}_v2_${serialNumber.slice(-4)}`,
  password: factoryPassword(word),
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
  else joinHome(machine, username, decode(passwd))
  return { result: 'ok' }
}

/** Closes its own network. */
export function joinHome(machine: SimulatedMachine, name: string, password: string) {
  machine.wifi = { name, password }
  setTimeout(() => machine.enterNetwork(name ? 'home' : 'none'), REPLY_TIME)
}

/** Most senders encode it; a new machine is told it as it is. */
function decode(password: string) {
  try {
    return decodeURI(password)
  } catch {
    return password
  }
}

const isOn = ({ state }: SimulatedMachine) => state !== 'off'

/** Whether a phone gets in, or may stay there. */
export const admits = (machine: SimulatedMachine, password: string) =>
  isOn(machine) && machine.reach === 'own' && password === machine.hotspot.password

export function tellReach(machine: SimulatedMachine): Record<string, string> {
  const { reach, hotspot, wifi, modelName } = machine
  const [open, joined] = LIGHTS[modelName] ?? ON_SCREEN
  const networks = { home: wifi.name || 'home network', own: `${hotspot.name} (its own)`, none: 'none yet' }
  const lights = { home: joined, own: open, none: 'off' }
  return isOn(machine) ? { Network: networks[reach], Light: lights[reach] } : {}
}

/** What people do at a machine to bring it into a network. */
export const networkControls = (machine: SimulatedMachine): Controls => ({
  hold: {
    label: 'Hold start for 5 s',
    press: () => machine.enterNetwork('own'),
    isEnabled: () => machine.state === 'idle',
  },
  locked: {
    label: 'Hotspot password',
    get: () => machine.hotspot.password !== '',
    set: (isLocked) => (machine.hotspot.password = isLocked ? factoryPassword(machine.modelName) : ''),
  },
})

export const networkTroubles = (machine: SimulatedMachine): Controls => ({
  box: {
    label: 'Forget all networks, as new from the box',
    press() {
      machine.wifi = { name: '', password: '' }
      machine.enterNetwork('none')
    },
  },
})
