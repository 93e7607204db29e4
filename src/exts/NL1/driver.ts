import { PROCESSING_EVENT, sleep } from '@lathmere/common'
import {
  awaitErrand,
  isAwaited,
  noteErrand,
  outdateBedPhoto,
  PROGRAM,
  renewBedPhoto,
  type Job,
  type Link,
  type Program,
} from '@lathmere/framework'
import { alarm, COMMON_ALARMS } from '../flatbed/alarms'
import { connect as connectFlatbed } from '../flatbed/driver'
import type { Flatbed } from '../flatbed/info'
import { WORD } from '../flatbed/status'
import { cameraCalibrationOf } from './camera-calibration'
import { isBladeMode } from './distances'
import { firmwareOf } from './firmware'
import { modeOf, OWN_HTTP } from './http-api'
import type { Nl1, Nl1Driver, Tool } from './info'

const ALARMS = [...COMMON_ALARMS, alarm('Qx21 1')]

/** The words that tell of one round while a frame is shown; the others change nothing. */
const ROUND = { BEGUN: 'P_WORKING', DONE: 'P_FINISH' }
const WITHIN_FRAME: readonly string[] = [ROUND.BEGUN, WORD.READY, WORD.PAUSED, 'P_IDLE']
/** The words while it measures, which it may call work, too. */
const WITHIN_MEASURING = [...WITHIN_FRAME, ROUND.DONE]

/** The user holds the head, which is free to be moved by hand. */
export const BY_HAND = 'measuring by hand'

const HOMEWARD = { tries: 100, pause: 200 }

const UPLOAD = '/cnc/data?action=upload&id=-1'

/** Older machines see too little by themselves: there the user asks for a photo. */
const seeAnew = (machine: Flatbed) =>
  machine.info.snCode.startsWith('QBTK404') ? outdateBedPhoto(machine) : renewBedPhoto(machine)

export function connect(machine: Nl1, link: Link): Nl1Driver {
  const { host } = machine
  const calls = link.calls(OWN_HTTP)
  /** Machines with newer firmware know the ids of jobs. */
  const jobAddress = ({ id = '' }: Job) =>
    machine.info.taskId === undefined ? UPLOAD : `${UPLOAD}&taskId=${encodeURIComponent(id)}`
  const driver = connectFlatbed(machine, link, { alarms: ALARMS, lidClosed: seeAnew, jobAddress })
  const useTool = (type: Tool) => calls.useTool({ params: { type } })

  /** The frame that is shown again and again, until it is ended. */
  let frame: string | undefined
  /** The next round is on its way: what ends it must come after it. */
  let round: Promise<unknown> = Promise.resolve()
  let isTracing = false
  let isMeasuring = false

  async function showOnce(program: string): Promise<void> {
    const unheard = new AbortController()
    // A quick machine has begun by the time the request is over.
    const begun = link.next(ROUND.BEGUN, unheard.signal)
    begun.catch(() => undefined)
    try {
      await calls.program({ data: program })
      await begun
    } finally {
      unheard.abort()
    }
  }

  function endFrame(): void {
    frame = undefined
    machine.update({ hasFrameTip: false, isFrameResting: false })
  }
  link.closed.addEventListener('abort', endFrame)

  /** The machine does not go on with it. */
  function loseFrame(): void {
    endFrame()
    machine.update({ status: PROCESSING_EVENT.IDLE })
  }

  function showAgain(program: string): void {
    round = showOnce(program).catch((error) => {
      if (frame !== program) return
      host.log.error('the frame was not shown again', error)
      loseFrame()
    })
  }

  function read(line: string): void {
    const word = line.trim()
    const [, id] = /^taskId:(phone_NL1_.*)/.exec(word) ?? []
    if (id) machine.update({ taskId: id })
    if (isMeasuring && WITHIN_MEASURING.includes(word)) return
    if (frame !== undefined) {
      if (word === ROUND.BEGUN || word === ROUND.DONE) isTracing = word === ROUND.BEGUN
      if (word === ROUND.BEGUN || word === WORD.PAUSED) machine.update({ isFrameResting: word === WORD.PAUSED })
      // With an open lid no round begins; one that has begun only rests.
      if (word === WORD.LID_OPENED && !isTracing) loseFrame()
      if (WITHIN_FRAME.includes(word)) return
      if (word === ROUND.DONE) return showAgain(frame)
      if (word === WORD.STOPPED) endFrame()
    }
    driver.read(line)
  }

  async function holdHead(): Promise<void> {
    await calls.holdHead()
    await calls.findHome()
  }

  const SETTERS: Readonly<Record<string, (value: any) => Promise<unknown>>> = {
    fillLight: (percent) => calls.setFillLight({ params: { brightness: Math.round(percent * 2.55) } }),
    beepEnable: (isOn) => calls.setBeep({ params: { beepEnable: isOn ? '1' : '0' } }),
    offlineSelectKeys: (keys) => calls.setOwnJobs({ params: { mode: modeOf(keys) } }),
  }

  return {
    ...driver,
    ...firmwareOf(machine, link),
    ...cameraCalibrationOf(machine, link),
    read,
    async readState() {
      // Asleep it answers, but nothing moves.
      await calls.wake().catch((error) => host.log.warn('the machine was not woken', error))
      // An idle machine has ended the job that it names; one that was off knows of none.
      machine.update({ taskId: await calls.taskId() })
      await driver.readState!()
      // Someone may have pushed the head about, and may still be at it.
      if (machine.info.status === PROCESSING_EVENT.IDLE && !isAwaited(machine, BY_HAND))
        holdHead().catch((error) => host.log.warn('the head was not brought home', error))
    },
    async send(job, run, transfer) {
      await useTool(isBladeMode(job.mode) ? 'Knife' : 'Laser')
      await calls.forgetProgress()
      await driver.send(job, run, transfer)
      if (machine.info.taskId !== undefined) machine.update({ taskId: job.id })
    },
    async frame({ name }: Program, { folder }: Job) {
      const program = await host.files.readText(folder + name)
      await useTool('Laser')
      frame = program
      const shown = showOnce(program)
      round = shown.catch(() => undefined)
      try {
        await shown
        if (frame === program) machine.update({ status: PROCESSING_EVENT.FRAME_WORKING, hasFrameTip: true })
      } catch (error) {
        if (frame === program) endFrame()
        throw error
      }
    },
    async stop() {
      if (frame !== undefined) {
        endFrame()
        await round
      }
      await driver.stop()
    },
    secondsUsed: calls.secondsUsed,
    async photo(request) {
      await calls.lightUp()
      return driver.photo(request)
    },
    async configure(values, key) {
      for (const [name, value] of Object.entries(values))
        await (SETTERS[name]?.(value) ?? driver.configure!({ [name]: value }, key))
    },
    async sendTest(program, tool) {
      await useTool(tool)
      noteErrand(machine, PROGRAM)
      await driver.handOver(() => calls.program({ data: program }))
    },
    async measureTop() {
      // On its way home the head sees nothing.
      for (let i = 0; i < HOMEWARD.tries && (await calls.isHeadMoving().catch(() => false)); i++)
        await sleep(HOMEWARD.pause)
      isMeasuring = true
      try {
        return await calls.measure()
      } finally {
        isMeasuring = false
      }
    },
    networks: {
      read: calls.readNetwork,
      write: calls.joinNetwork,
    },
    async freeHead() {
      await calls.freeHead()
      awaitErrand(machine, BY_HAND)
    },
    isHeadMoving: () => calls.isHeadMoving(),
    holdHead,
    setBladeBase: (base) => calls.setBladeBase({ params: { cmd: `M105V${base}` } }),
    reset: (part) => (part === 'blade' ? calls.resetBlade() : calls.resetCamera()),
  }
}
