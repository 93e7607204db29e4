import type { IncomingMessage } from 'node:http'
import type { Routes } from './envelope'
import { readText } from './http'
import type { SimulatedMachine } from './machine'
import type { Controls } from './panel/controls'

/** Modes in which a machine is on the network. */
const JOINED = 1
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

/** The machine's address. In its own network it has the same one as all others there. */
export const wifiAddress = ({ reach, address }: SimulatedMachine) => (reach === 'own' ? HOTSPOT_ADDRESS : address)

/** The network that the machine opens, or the one that it has joined. */
function tellNetwork({ hotspot, wifi }: SimulatedMachine, request: IncomingMessage, mode: number) {
  const { name, password } = mode === HOTSPOT ? hotspot : wifi
  const isHotspot = request.headers.host?.startsWith(HOTSPOT_ADDRESS)
  return { cur_mode: isHotspot ? HOTSPOT : JOINED, username: name, passwd: password }
}

/** Gives its own network another password, or joins the one that is named. */
function takeNetwork(machine: SimulatedMachine, { mode, username, passwd }: Record<string, any>) {
  if (mode === HOTSPOT) machine.hotspot.password = passwd
  else if (!joinHome(machine, username, passwd)) return { result: 'failed' }
  return { result: 'ok' }
}

/** Closes its own network; without the name of another it stays in it. */
export function joinHome(machine: SimulatedMachine, name: string, password: string): boolean {
  if (!name) return false
  machine.wifi = { name, password }
  setTimeout(() => machine.enterNetwork('home'), REPLY_TIME)
  return true
}

/** Most senders encode it; a new machine is told it as it is. */
function decodePassword(password: string) {
  try {
    return decodeURI(password)
  } catch {
    return password
  }
}

const isPassword = (value: unknown) => typeof value === 'string'

/** The routes by which the machines' screens ask for their networks, in records. */
export const networkRoutes = (machine: SimulatedMachine) =>
  ({
    'POST /net/wifi_mode': {
      body: { mode: [JOINED, HOTSPOT] },
      answer: ({ request, body }) => tellNetwork(machine, request, body.mode),
    },
    'POST /net/set_wifi': {
      // A new machine is told its home's network without a mode.
      body: { mode: [JOINED, HOTSPOT, undefined], username: isPassword, passwd: isPassword },
      answer: ({ body }) => takeNetwork(machine, { ...body, passwd: decodePassword(body.passwd) }),
    },
  }) satisfies Routes

/** The route by which a new machine is told its home's network as a text: the name, a blank, and the password. */
export const textNetworkRoute = (machine: SimulatedMachine): Routes => ({
  'POST /net': {
    query: { action: ['connsta'] },
    async answer({ request }) {
      const [name, ...password] = (await readText(request)).split(' ')
      return { result: joinHome(machine, name, password.join(' ')) ? 'ok' : 'fail' }
    },
  },
})

const fromBase64 = (text: string) => Buffer.from(text, 'base64').toString()
const toBase64 = (text: string) => Buffer.from(text).toString('base64')

/** The routes of machines that want it in the query; with newer firmware also in base64. */
export function queriedNetworkRoutes(machine: SimulatedMachine, isCoded: boolean): Routes {
  const modes = [JOINED, HOTSPOT].map(String)
  const [path, read, write] = isCoded ? ['_b64', fromBase64, toBase64] : ['', decodePassword, String]
  return {
    [`POST /net/wifi_mode${path}`]: {
      query: { mode: modes },
      answer({ request, query }) {
        const network = tellNetwork(machine, request, Number(query.mode))
        return { ...network, username: write(network.username), passwd: write(network.passwd) }
      },
    },
    [`POST /net/set_wifi${path}`]: {
      query: { mode: modes, username: isPassword, passwd: isPassword },
      answer({ query }) {
        return takeNetwork(machine, {
          mode: Number(query.mode),
          username: read(query.username),
          passwd: read(query.passwd),
        })
      },
    },
  }
}

const isOn = ({ state }: SimulatedMachine) => state !== 'off'

/** Whether a phone gets in, or may stay there. */
export const admitsPhone = (machine: SimulatedMachine, password: string) =>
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
    set: (isLocked) => {
      machine.hotspot.password = isLocked ? factoryPassword(machine.modelName) : ''
    },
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
