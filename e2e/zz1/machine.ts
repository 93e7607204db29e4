/*
 * Simulates a small laser machine that answers requests over HTTP and reports its state as single
 * words over a socket. `startZz1` creates the machine, lets the caller add links, routes, panel
 * parts and motion settings, and starts all of it as one device. Requests act on the machine, and
 * its changes come back through `reportChange`, which turns them into the words that a driver
 * reads.
 */
import { Device, httpLink, socketLink, type Link } from '../../machines/device'
import { answerRoutes, type Route, type Routes } from '../../machines/envelope'
import { readText, receiveFile } from '../../machines/http'
import type { MachinePanel } from '../../machines/panel/machine-panel'
import { type Activity, type Change, SimulatedMachine } from '../../machines/machine'
import type { Family } from '../../machines/motion/family'
import { FileProgram } from '../../machines/motion/program'
import { besideSearches } from '../../machines/system-api'

const MODEL = {
  version: '40.99.001',
  area: { width: 300, height: 300 },
  limits: { vectorAcceleration: 2000, rasterAcceleration: 2000, stopAngle: 90 },
  /** M4 only shows the way. */
  family: {
    words: {
      M3: (program: any) => {
        program.pointing = false
      },
      M4: (program: any) => {
        program.pointing = true
      },
    },
  },
}

/**
 * 'resumed' is told like 'started', and 'failed' like 'stopped', so a listener can't tell these
 * apart.
 */
const WORDS: Record<Change, string> = {
  started: 'working',
  paused: 'paused',
  resumed: 'working',
  finished: 'done',
  stopped: 'stopped',
  failed: 'stopped',
}

class Zz1 extends SimulatedMachine {
  readonly hotspot = { name: 'ZZ1', password: '' }

  private border = ''

  /** Again and again, until it is told to stop. */
  frame(border: string) {
    // Kept because `reportChange` needs the same text to begin the next round.
    this.border = border
    const hasBegun = this.runText(border, 'framing')
    if (hasBegun) this.say('framing')
    return hasBegun
  }

  /**
   * While framing, 'finished' starts the stored border again instead of saying 'done', and other
   * changes are told as 'idle'. Burning uses the table of words.
   */
  protected reportChange(change: Change, activity: Activity) {
    if (activity !== 'framing') this.say(WORDS[change])
    else if (change === 'finished') this.frame(this.border)
    else this.say('idle')
  }
}

/** What a machine has besides the plain one. */
interface More {
  links: Record<string, Link>
  routes: Record<string, Route>
  panel: MachinePanel
  family: Partial<Family>
}

/** A bed, a laser, and a button. */
export function startZz1(address: string, more?: (machine: SimulatedMachine) => Partial<More>) {
  // `family` gets a copy of its own, because `Object.assign` below writes into it; otherwise one
  // machine's additions would show up in the next one started from `MODEL`.
  const model = { ...MODEL, family: { ...MODEL.family } }
  const machine = new Zz1('ZZ1', model, { timeFactor: 1 })
  // `more` needs the finished machine, so what it adds to the family can only be put into the
  // model afterwards.
  const { links: others, routes = {}, panel = {}, family } = more?.(machine) ?? {}
  Object.assign(model.family, family)
  // The caller's routes are spread last, so one with the same key replaces the plain route.
  const api: Routes = {
    'GET /about': () => ({ sn: machine.serialNumber, name: machine.name, version: machine.version }),
    'POST /frame': async ({ request }) => machine.frame(await readText(request)),
    async 'POST /job'({ request }) {
      const path = await receiveFile(request, machine.folder)
      const isKept = machine.storeJob(() => new FileProgram(path))
      // Only a stored job is announced; otherwise the reply is false and the state word stays as
      // it was.
      if (isKept) machine.say('ready')
      return isKept
    },
    'GET /pause': () => machine.pause(),
    'GET /stop'() {
      // Read before `stop` can change it. A job that waits for the button hasn't begun, so its end
      // is told here.
      const isWaiting = machine.state === 'ready'
      machine.stop()
      if (isWaiting) machine.say('stopped')
    },
    ...routes,
  }
  const answer = besideSearches(machine, answerRoutes(api))
  const links = { http: httpLink(8080, answer), socket: socketLink(8081, machine), ...others }
  return new Device(machine, links, panel, { address, discovery: true }).start()
}
