import { HEAD_OFFSETS, PROCESSING_EVENT, PROCESSING_TYPE as TYPE, TOOL_TYPE } from '@lathmere/common'
import {
  awaitErrand,
  driverOf,
  giveUpErrand,
  isAwaited,
  measureWith,
  passChecks,
  PROGRAM,
  Refused,
  whyUnmeasured,
  type Run,
  type Status,
} from '@lathmere/framework'
import { effectScope, shallowReactive, watch } from 'vue'
import { MARK_CHECKS } from '../../checks'
import type { CalibratedHead } from '../../head-records'
import type { HeadName } from '../../heads'
import type { Nl3, Place } from '../../info'
import { MARK, writeMark } from '../../job/calibration-jobs'
import type { Offset } from '../../offsets'

/**
 * Each mark has its own material. That is laid out, measured from the head or typed by hand; the mark is sent, started
 * at the machine's button, made, and found with the red cross.
 */
export type Phase = 'laying' | 'measuring' | 'typing' | 'sending' | 'atButton' | 'working' | 'finding'

const MARKS = 2
/** Distance from its place beyond which a head is not fitted well (mm). */
const REACH = 2
const { x, y } = HEAD_OFFSETS.printer_to_redCross
const PLACES: Readonly<Record<CalibratedHead, Place>> = { laser: { x: 0, y: 0 }, printer: { x: -x, y: -y } }
const TOOLS = { laser: TOOL_TYPE.LASER, printer: TOOL_TYPE.PRINTER }
/** A run for the checks that look whether the machine is ready. */
const runWith = (processHead: HeadName, processingType: string): Run => ({
  programs: [{ name: '', elements: [{ params: { processHead, processingType }, items: [] }] }],
})
const RUNS = { laser: runWith('LASER', TYPE.VECTOR_ENGRAVING), printer: runWith('PRINTER', TYPE.INK_PRINT) }

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FINISH_PROCESS, CANCEL_PROCESS, IDLE } = PROCESSING_EVENT
const PHASES: Readonly<Partial<Record<Status, Phase>>> = {
  [BEFORE_START]: 'atButton',
  [START_PROCESS]: 'working',
  [PAUSE_PROCESS]: 'atButton',
  [FINISH_PROCESS]: 'finding',
  [CANCEL_PROCESS]: 'laying',
  [IDLE]: 'laying',
}

const initial = { phase: 'laying' as Phase, mark: 0, result: undefined as 'done' | 'failed' | undefined }

/** One calibration of a head, from the first mark on. */
interface Calibration {
  readonly machine: Nl3
  readonly head: CalibratedHead
  /** Reactive. `mark` is the index of the one that is made. */
  readonly state: typeof initial & {
    isBusy: boolean
    /** Why the distance has to be typed, in words. */
    reason: string
  }
  /** Offsets of the head, by the marks that were found. */
  readonly found: Offset[]
  /** Distance from the head to the material of the mark (mm). */
  distance: number
  /** Aborted when the user leaves. */
  readonly signal: AbortSignal
}

/** Finds out where a head works: it makes marks, and the user brings the red cross over them. */
export function createProcedure(machine: Nl3, head: CalibratedHead) {
  const leaving = new AbortController()
  const state = shallowReactive({ ...initial, isBusy: false, reason: '' })
  const calibration: Calibration = { machine, head, state, found: [], distance: 0, signal: leaving.signal }
  const scope = effectScope(true)
  // Two words may follow each other at once, and both count.
  scope.run(() =>
    watch(
      () => machine.info.status,
      (status) => followMark(calibration, status),
      { flush: 'sync' },
    ),
  )
  return {
    state,
    measure: () => measureDistance(calibration),
    /** Has the mark made; a distance that was typed takes the place of the measured one. */
    make: (typed?: number) =>
      attempt(calibration, 'device.process.gcode_upload_fail', () => makeMark(calibration, typed)),
    /** The red cross is over the mark now. */
    find: () => attempt(calibration, 'device.process.request_status_fail', () => findMark(calibration)),
    repeat: () => repeatMark(calibration),
    restart: () => void Object.assign(state, initial),
    async leave(): Promise<void> {
      leaving.abort(new Error('the calibration was left'))
      scope.stop()
      machine.update({ isCalibrating: false })
      await leaveMark(calibration)
    },
  }
}

/** Whether the machine has a mark to make, or is about to get it. */
const isUnderWay = ({ machine }: Calibration) => isAwaited(machine, PROGRAM)
const endWaiting = ({ machine }: Calibration) => giveUpErrand(machine, PROGRAM)

/** Takes over what the machine says of the mark. */
function followMark(calibration: Calibration, status: Status): void {
  const { machine, state } = calibration
  const phase = PHASES[status]
  if (!isUnderWay(calibration) || !phase || (status === IDLE && state.phase === 'sending')) return
  state.phase = phase
  if (phase !== 'atButton' && phase !== 'working') endWaiting(calibration)
  if (status === CANCEL_PROCESS) machine.app.showToast('device.process.task_canceled', 'warning')
}

/** Does one thing at a time. A failure is told, unless the user knows of it or has left. */
async function attempt(
  { machine: { app }, state, signal }: Calibration,
  failure: string,
  task: () => Promise<unknown>,
): Promise<void> {
  if (state.isBusy) return
  state.isBusy = true
  try {
    await task()
  } catch (error) {
    if (error instanceof Refused || signal.aborted) return
    app.log.error('calibration of a head', error)
    app.showToast(failure, 'error')
  } finally {
    state.isBusy = false
  }
}

const checkMachine = ({ machine, head, signal }: Calibration) =>
  passChecks(machine, MARK_CHECKS, { run: RUNS[head], signal })

async function measureDistance(calibration: Calibration): Promise<number> {
  const { machine } = calibration
  await checkMachine(calibration)
  return measureWith(machine, () => driverOf(machine).measureAt(MARK))
}

async function makeMark(calibration: Calibration, typed?: number): Promise<void> {
  if (typed) {
    await checkMachine(calibration)
    calibration.distance = typed
  } else {
    const measured = await measureOrAsk(calibration)
    if (measured === undefined) return
    calibration.distance = measured
    calibration.signal.throwIfAborted()
  }
  await sendMark(calibration)
}

/** Measures the distance. When the machine can't, the user is asked to type it, and nothing is answered. */
async function measureOrAsk(calibration: Calibration): Promise<number | undefined> {
  const { machine, state, signal } = calibration
  const { app } = machine
  state.phase = 'measuring'
  try {
    return await measureDistance(calibration)
  } catch (error) {
    const isRefused = error instanceof Refused
    state.phase = isRefused ? 'laying' : 'typing'
    if (isRefused || signal.aborted) return undefined
    app.log.warn('the material was not measured', error)
    state.reason = app.text(whyUnmeasured(error))
    return undefined
  }
}

async function sendMark(calibration: Calibration): Promise<void> {
  const { machine, head, state, distance, signal } = calibration
  state.phase = 'sending'
  try {
    const path = await writeMark(machine.app, machine.info.active, distance)
    signal.throwIfAborted()
    awaitErrand(machine, PROGRAM)
    await driverOf(machine).sendProgram(path, TOOLS[head], { signal, onProgress: () => undefined })
    signal.throwIfAborted()
    // A quick user has pressed the button before the machine's answer was here.
    if (state.phase === ('sending' as Phase)) state.phase = 'atButton'
  } catch (error) {
    const mayHaveIt = isUnderWay(calibration)
    endWaiting(calibration)
    state.phase = 'laying'
    if (signal.aborted && mayHaveIt) await machine.driver?.stop()
    throw error
  }
}

/** Takes the place of the red cross for that of the mark. After the last one the machine keeps what was found. */
async function findMark({ machine, head, state, found, distance }: Calibration): Promise<void> {
  const driver = driverOf(machine)
  const place = await driver.headPlace()
  const away = (axis: keyof Place) => Number((place[axis] - MARK[axis]).toFixed(1))
  const offset = { x: away('x'), y: away('y'), z: distance }
  const isNear = (axis: keyof Place) => Math.abs(offset[axis] - PLACES[head][axis]) <= REACH
  if (!isNear('x') || !isNear('y')) {
    state.result = 'failed'
    return
  }
  found[state.mark] = offset
  if (state.mark < MARKS - 1) {
    state.mark++
    state.phase = 'laying'
    return
  }
  await driver.headRecords.keep(found)
  state.result = 'done'
}

async function stopMark({ machine }: Calibration): Promise<void> {
  const { app } = machine
  try {
    await machine.driver?.stop()
  } catch (error) {
    app.log.error('the mark was not stopped', error)
    app.showToast('device.process.cancel_not_confirmed', 'error')
  }
}

/** Makes the mark once more; one that is under way is stopped. */
async function repeatMark(calibration: Calibration): Promise<void> {
  const { machine, state } = calibration
  if (!isUnderWay(calibration)) state.phase = 'laying'
  // A machine that is gone still has the mark, and tells of it when it is back.
  else if (machine.driver) await stopMark(calibration)
  else machine.app.showToast('device.status.please_connect_device')
}

/** Stops a mark that the machine has; one that is on its way is stopped there. */
async function leaveMark(calibration: Calibration): Promise<void> {
  const isMaking = isUnderWay(calibration) && calibration.state.phase !== 'sending'
  endWaiting(calibration)
  if (isMaking && calibration.machine.driver) await stopMark(calibration)
}
