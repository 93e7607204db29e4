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
 * Each mark has its own material. That is laid out, measured from the head or typed by hand; the mark is sent, started at
 * the machine's button, made, and found with the red cross.
 */
export type Phase = 'laying' | 'measuring' | 'typing' | 'sending' | 'atButton' | 'working' | 'finding'

const MARKS = 2
/** A head that is farther from its place than this is not fitted well (mm). */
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

/** Finds out where a head works: it makes marks, and the user brings the red cross over them. */
export function createProcedure(machine: Nl3, head: CalibratedHead) {
  const { host } = machine
  const state = shallowReactive({
    /** `mark` is the index of the one that is made. */
    ...initial,
    isBusy: false,
    /** Why the distance has to be typed, in words. */
    reason: '',
  })
  const found: Offset[] = []
  let distance = 0
  /** The machine has a mark to make, or is about to get it. */
  const isUnderWay = () => isAwaited(machine, PROGRAM)
  const endWaiting = () => giveUpErrand(machine, PROGRAM)
  const leaving = new AbortController()
  const { signal } = leaving

  const scope = effectScope(true)
  // Two words may follow each other at once, and both count.
  scope.run(() => watch(() => machine.info.status, follow, { flush: 'sync' }))

  function follow(status: Status): void {
    const phase = PHASES[status]
    if (!isUnderWay() || !phase || (status === IDLE && state.phase === 'sending')) return
    state.phase = phase
    if (phase !== 'atButton' && phase !== 'working') endWaiting()
    if (status === CANCEL_PROCESS) host.showToast('device.process.task_canceled', 'warning')
  }

  /** A failure is told, unless the user knows of it or has left. */
  async function attempt(failure: string, task: () => Promise<unknown>): Promise<void> {
    if (state.isBusy) return
    state.isBusy = true
    try {
      await task()
    } catch (error) {
      if (error instanceof Refused || signal.aborted) return
      host.log.error('calibration of a head', error)
      host.showToast(failure, 'error')
    } finally {
      state.isBusy = false
    }
  }

  async function measure(): Promise<number> {
    await passChecks(machine, MARK_CHECKS, { run: RUNS[head], signal })
    return measureWith(machine, () => driverOf(machine).measureAt(MARK))
  }

  async function send(): Promise<void> {
    state.phase = 'sending'
    try {
      const path = await writeMark(host, machine.info.active, distance)
      signal.throwIfAborted()
      awaitErrand(machine, PROGRAM)
      await driverOf(machine).sendProgram(path, TOOLS[head], { signal, onProgress: () => undefined })
      signal.throwIfAborted()
      // A quick user has pressed the button before the machine's answer was here.
      if (state.phase === ('sending' as Phase)) state.phase = 'atButton'
    } catch (error) {
      const mayHaveIt = isUnderWay()
      endWaiting()
      state.phase = 'laying'
      if (signal.aborted && mayHaveIt) await machine.driver?.stop()
      throw error
    }
  }

  async function stop(): Promise<void> {
    try {
      await machine.driver?.stop()
    } catch (error) {
      host.log.error('the mark was not stopped', error)
      host.showToast('device.process.cancel_not_confirmed', 'error')
    }
  }

  return {
    state,
    measure,
    /** Has the mark made; a distance that was typed takes the place of the measured one. */
    make: (typed?: number) =>
      attempt('device.process.gcode_upload_fail', async () => {
        if (typed) {
          await passChecks(machine, MARK_CHECKS, { run: RUNS[head], signal })
          distance = typed
        } else {
          state.phase = 'measuring'
          try {
            distance = await measure()
          } catch (error) {
            const isRefused = error instanceof Refused
            state.phase = isRefused ? 'laying' : 'typing'
            if (isRefused || signal.aborted) return
            host.log.warn('the material was not measured', error)
            state.reason = host.text(whyUnmeasured(error))
            return
          }
          signal.throwIfAborted()
        }
        await send()
      }),
    /** The red cross is over the mark now. */
    find: () =>
      attempt('device.process.request_status_fail', async () => {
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
      }),
    /** Makes the mark once more; one that is under way is stopped. */
    async repeat(): Promise<void> {
      if (!isUnderWay()) state.phase = 'laying'
      // A machine that is gone still has the mark, and tells of it when it is back.
      else if (machine.driver) await stop()
      else host.showToast('device.status.please_connect_device')
    },
    restart: () => void Object.assign(state, initial),
    async leave(): Promise<void> {
      leaving.abort(new Error('the calibration was left'))
      scope.stop()
      machine.update({ isCalibrating: false })
      // A mark that is on its way is stopped there.
      const isMaking = isUnderWay() && state.phase !== 'sending'
      endWaiting()
      if (isMaking && machine.driver) await stop()
    },
  }
}
