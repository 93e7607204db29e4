import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import type { Accessories } from './accessories/accessories'
import { answerRoutes, bareAnswer, isText, type Routes } from './envelope'
import { readBytes } from './http'
import type { SimulatedMachine } from './machine'
import type { Controls } from './panel/controls'

const LARGEST = 256 * 1024 ** 2
/** Seconds that the machine needs to write an accessory's file. */
const PART_TIME = 10
const PART_STEPS = 10

/** A firmware file names its version; without one the machine counts on. */
export function upgradedVersion(bytes: Buffer, current: string) {
  const named = /"version":\s*"([\d.]+)"/.exec(bytes.toString('latin1', 0, 4096))
  const [main, model, build, ...board] = current.split('.')
  return named?.[1] ?? [main, model, String(Number(build) + 1).padStart(3, '0'), ...board].join('.')
}

export interface FirmwareDoorOptions {
  /** Whose files the machine passes on. */
  accessories?: Accessories
  /** Whether it takes a package only after the script that installs it. */
  needsScript?: boolean
  /** The type that must be named with its firmware. */
  machineType?: string
}

/** Takes new firmware: the machine's own at a port of its own, that of accessories among its other requests. */
export function createFirmwareDoor(
  machine: SimulatedMachine,
  { accessories, needsScript = false, machineType }: FirmwareDoorOptions = {},
) {
  let refuses = false
  let stalls = false
  let keepsParts = false
  /** Firmware that was sent and waits for the command to burn it. */
  let waiting: Buffer | null = null
  let part: Buffer | null = null
  let hasScript = false
  /** Bytes of an accessory's file. */
  const progress = { written: 0, all: 1 }

  /** A head on its way home is no hindrance. */
  const isOpen = () => !refuses && (!machine.isBusy || machine.activity === 'jog')

  /** Nothing is read any more, nor answered, until the trouble is over. */
  async function receive(request: IncomingMessage) {
    while (stalls && !request.destroyed) await wait(100)
    return readBytes(request, LARGEST)
  }

  /** Answers false for an empty file, and what becomes of others. */
  async function takeFile(request: IncomingMessage, use: (bytes: Buffer) => unknown) {
    const bytes = await receive(request)
    return isOpen() && bytes.length > 0 && use(bytes)
  }

  function burn(bytes: Buffer) {
    waiting = null
    machine.restart(() => {
      machine.version = upgradedVersion(bytes, machine.version)
    })
  }

  function keepForBurning(bytes: Buffer) {
    waiting = bytes
  }

  /** The installation in machines that take their own file among their other requests. */
  const own = {
    take: (request: IncomingMessage) => takeFile(request, keepForBurning),
    burn: () => isOpen() && !!waiting && burn(waiting),
  }

  const atOnce: Routes = {
    'GET /upgrade_version': { query: { force_upgrade: ['1'], machine_type: [machineType] }, answer: isOpen },
    'POST /package': { query: { action: ['burn'] }, answer: ({ request }) => takeFile(request, burn) },
  }
  const byScript: Routes = {
    'GET /upgrade_version'() {
      hasScript = false
      return isOpen()
    },
    'POST /script': ({ request }) =>
      takeFile(request, () => {
        hasScript = true
      }),
    'POST /package': ({ request }) => takeFile(request, (bytes) => hasScript && keepForBurning(bytes)),
    'GET /burn': { query: { reboot: ['true'] }, answer: own.burn },
  }

  /** Writes the file that was sent last to the accessory that the machine number names. */
  async function writePart(machineNumber: string) {
    const file = part
    const target = accessories?.all.find(({ board }) => board.data.machine === machineNumber)
    if (!file || !target || refuses) return false
    part = null
    progress.all = file.length
    for (let step = 0; step <= PART_STEPS; step++) {
      progress.written = Math.round((file.length * step) / PART_STEPS)
      await wait((PART_TIME * 1000) / PART_STEPS / machine.timeFactor)
    }
    if (!keepsParts) target.install(file)
    return true
  }

  return {
    handler: answerRoutes(needsScript ? byScript : atOnce, bareAnswer),
    own,
    /** The requests for accessories, by method and path; each answers its data, or false when it is refused. */
    parts: {
      'POST /upload': {
        query: { filename: isText },
        async answer({ request, query: { md5 } }) {
          part = await receive(request)
          const isWhole = !md5 || md5 === createHash('md5').update(part).digest('hex')
          return !refuses && part.length > 0 && isWhole
        },
      },
      'GET /parts': { query: { machine: isText }, answer: ({ query }) => writePart(query.machine) },
      'GET /partsProgress': () => ({ curr_progress: progress.written, total_progress: progress.all }),
    } satisfies Routes,
    troubles: {
      'refuse-firmware': {
        label: 'Refuse firmware',
        get: () => refuses,
        set: (on) => {
          refuses = on
        },
      },
      'stall-firmware': {
        label: 'Let uploads of firmware stall',
        get: () => stalls,
        set: (on) => {
          stalls = on
        },
      },
      ...(accessories && {
        'keep-parts': {
          label: 'Accessories keep their version',
          get: () => keepsParts,
          set: (on: boolean) => {
            keepsParts = on
          },
        },
      }),
      restart: { label: 'Restart', press: () => machine.restart(() => {}) },
    } satisfies Controls as Controls,
  }
}
