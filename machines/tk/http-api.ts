import { rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { answerSystem } from '../discovery'
import { answerRoutes, bareAnswer, isText, type Routes } from '../envelope'
import { readBytes, readText, receiveFile } from '../http'
import { FileProgram } from '../motion/program'
import { networkRoutes, textNetworkRoute } from '../networks'
import { runCommand } from './commands'
import type { TkMachine } from './tk-machine'

const LARGEST_FIRMWARE = 64 * 1024 ** 2
/** A quick move must not be over before the sender has read that it was accepted. */
const REPLY_LEAD = 20
/** Kinds of uploads. */
const FRAME = '0'
const JOB = '1'

interface HttpApiOptions {
  /** Says the end of a move before the request is answered, to catch listeners that come too late. */
  wordsFirst: boolean
  /** Takes a firmware file and comes back with a new version. */
  upgrade(bytes: Buffer): void
}

/** The machine's HTTP interface. No reply may carry a member "code": senders read that as a failure. */
export function createHttpApi(machine: TkMachine, { wordsFirst, upgrade }: HttpApiOptions) {
  const { settings } = machine

  const SYSTEM: Record<string, () => object> = {
    dotMode: () => ({ dotMode: settings.locateMode }),
    offset: () => ({ x: settings.crossX, y: settings.crossY }),
    usb_key_sta: () => ({ usb_key_sta: machine.hasKey ? '0' : '1' }),
    get_working_sta: () => ({ working: machine.isBusy ? '1' : '0' }),
  }

  /** Answers whether the machine has taken it. */
  async function move(text: string): Promise<boolean> {
    if (!wordsFirst) {
      const accepted = !machine.isBusy
      if (accepted) setTimeout(() => machine.runText(text, 'jog'), REPLY_LEAD)
      return accepted
    }
    const over = new Promise((resolve) => machine.once('word', resolve))
    const accepted = machine.runText(text, 'jog')
    if (accepted) await over
    return accepted
  }

  /** Several lines, or one of a program, move the head. */
  async function obey(text: string): Promise<boolean> {
    const lines = text.split('\n').filter((line) => line.trim())
    const outcome = lines.length === 1 && runCommand(machine, lines[0])
    return lines.length > 1 || outcome === null ? move(text) : !!outcome
  }

  async function takeJob(request: IncomingMessage): Promise<boolean> {
    const path = await receiveFile(request, machine.folder)
    const accepted = machine.storeJob(() => new FileProgram(path))
    if (!accepted) rmSync(path)
    return accepted
  }

  const routes: Routes = {
    'GET /system': ({ query }) =>
      Object.hasOwn(SYSTEM, query.action) ? SYSTEM[query.action]() : (answerSystem(machine, query) ?? false),
    'GET /getlaserpowertype': () => ({ power: machine.power }),
    'GET /getmachinetype': () => ({ type: machine.modelName }),
    'GET /peripherystatus': () => ({
      sdCard: machine.hasCard ? 1 : 0,
      flameAlarmSensitivity: settings.flameSensitivity,
      movingStopFlag: settings.moveStop,
      limitStopFlag: settings.limitSwitch,
    }),
    'GET /ping': () => true,
    'GET /progress': () => ({ progress: Math.round((machine.progress ?? 0) * 100) }),
    'GET /cmd': { query: { cmd: isText }, answer: ({ query }) => !!runCommand(machine, query.cmd) },
    'POST /cmd': async ({ request }) => obey(await readText(request)),
    'GET /cnc/data': {
      query: { action: ['pause', 'stop'] },
      answer: ({ query }) => (query.action === 'pause' ? machine.pause() : machine.stop()),
    },
    'POST /cnc/data': {
      query: { filetype: [FRAME, JOB] },
      answer: async ({ request, query }) =>
        query.filetype === JOB ? takeJob(request) : machine.frame(await readText(request)),
    },
    async 'POST /upgrade'({ request }) {
      const bytes = await readBytes(request, LARGEST_FIRMWARE)
      if (!bytes.length) return false
      upgrade(bytes)
      return 'OK'
    },
    ...textNetworkRoute(machine),
    ...networkRoutes(machine),
  }
  return answerRoutes(routes, (data) => bareAnswer(data ?? true))
}
