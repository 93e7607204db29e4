import { BATCH_FILL_STEP as STEP, orAborted, PROCESSING_EVENT, sleep } from '@lathmere/common'
import {
  cancelJob,
  estimateTime,
  followJob,
  frameSettings,
  JOB_CHECKS,
  making,
  makePrograms,
  passChecks,
  prepareJob,
  progressOf,
  Refused,
  sendRun,
  takeBedPhoto,
  type Job,
} from '@lathmere/framework'
import { watch } from 'vue'
import { toBed } from '../hw2-series/areas'
import { BatchFill, type Found, type Pattern, type Progress } from '../hw2-series/batch-fill/batch-fill'
import { drawCloseUps } from '../hw2-series/batch-fill/close-ups'
import { forgetFill } from '../hw2-series/batch-fill/current-fill'
import { readyToDrive } from '../hw2-series/checks'
import type { Hw3 } from './info'

interface Batch {
  /** The pattern of the batch before: the next pieces lie as its pieces did, or at least one of them. */
  readonly pattern?: Pattern
  readonly isInCloud: boolean
  report(progress: Progress): void
  /** The signal that ends whatever is under way, the laser too. */
  readonly signal: AbortSignal
}

const { BEFORE_START, FINISH_PROCESS, CANCEL_PROCESS, IDLE } = PROCESSING_EVENT
const ENDS: readonly (string | undefined)[] = [FINISH_PROCESS, CANCEL_PROCESS, IDLE]

/** Milliseconds for the machine to take a job over, and between questions whether its laser is off. */
const ANSWER_LIMIT = 30_000
const QUESTION_INTERVAL_MS = 1000

function waitUntil(isSo: () => boolean, signal: AbortSignal): Promise<void> {
  let unwatch = () => undefined as void
  const soon = new Promise<void>((resolve) => {
    unwatch = watch(
      isSo,
      (so) => {
        if (so) resolve()
      },
      { immediate: true },
    )
  })
  return orAborted(soon, signal).finally(() => unwatch())
}

const readPage = ({ app }: Hw3) => app.page('burn', app.editor.elementIds)

/** Takes a photo of the pieces that lie there now. */
async function renewPhoto(machine: Hw3, signal: AbortSignal): Promise<void> {
  if (!(await orAborted(takeBedPhoto(machine), signal))) throw new Error('there is no new photo')
}

/** Tells what stands in the way before the machine begins. What was asked once is not asked for each batch. */
async function checkMachine(machine: Hw3, isFirst: boolean, signal: AbortSignal): Promise<void> {
  const { burn, send } = machine.model.checks
  const job = await prepareJob(machine, await readPage(machine), 'burn', signal, isFirst ? burn : JOB_CHECKS)
  await passChecks(machine, [...readyToDrive, ...send], { job, signal })
}

async function findPieces(machine: Hw3, { pattern, isInCloud, report, signal }: Batch): Promise<Found | undefined> {
  signal.throwIfAborted()
  const fill = new BatchFill(machine, isInCloud, report)
  const cancel = () => fill.cancel()
  signal.addEventListener('abort', cancel)
  try {
    return await fill.find(pattern)
  } finally {
    signal.removeEventListener('abort', cancel)
    // Its close-ups are not shown.
    forgetFill(machine)
  }
}

/** Makes the job of the design on all pieces. The copies lie on the page only while it is read. */
async function makeJob(machine: Hw3, { motif, places }: Found, signal: AbortSignal): Promise<Job> {
  const takeAway = machine.app.editor.placeMotif(motif, places, false)
  const design = await readPage(machine).finally(takeAway)
  signal.throwIfAborted()
  return making.burn.run(async (overtaken) => {
    const ends = AbortSignal.any([signal, overtaken])
    const job = await prepareJob(machine, design, 'burn', ends, JOB_CHECKS)
    return estimateTime(machine, await makePrograms(machine, job, frameSettings(machine), ends))
  })
}

/** Pixels for a millimetre. */
const SHARPNESS = 3

/** The pieces from above, with what will be burnt on them. */
async function drawBatch({ app }: Hw3, { view: { closeUps, tiles } }: Found, job: Job): Promise<string> {
  const canvas = await drawCloseUps(app, closeUps, tiles, { sharpness: SHARPNESS })
  const design = Object.assign(new Image(), { src: job.picture })
  await design.decode()
  const { x, y } = toBed(job, job.box)
  canvas.getContext('2d')!.drawImage(design, x - tiles.x, y - tiles.y, job.box.width, job.box.height)
  return canvas.toDataURL('image/jpeg')
}

/** Sends the job, starts it without a hand at the button, and ends with it. False when it was cancelled. */
async function burnJob(machine: Hw3, job: Job, signal: AbortSignal): Promise<boolean> {
  const sent = await sendRun(machine, job, 0, { signal, onProgress: () => undefined }, [])
  followJob(machine, sent)
  const progress = progressOf(machine)
  progress.isWatched = true
  const isThere = () => machine.info.taskId === sent.id && progress.status === BEFORE_START
  await waitUntil(isThere, AbortSignal.any([signal, AbortSignal.timeout(ANSWER_LIMIT)]))
  signal.throwIfAborted()
  await machine.driver!.start()
  await waitUntil(() => ENDS.includes(progress.status), signal)
  return progress.status !== CANCEL_PROCESS
}

/** Ends when the machine says that it does nothing more. */
async function stopLaser(machine: Hw3): Promise<void> {
  await cancelJob(machine)
  for (const end = Date.now() + ANSWER_LIMIT; !(await machine.driver!.isFree()); await sleep(QUESTION_INTERVAL_MS)) {
    if (Date.now() > end) throw new Error('the machine does not stop')
    await machine.driver!.stop()
  }
}

/**
 * Puts the design onto all pieces that lie in the machine, and burns it. Answers by what the next batch is filled;
 * nothing when the user has given up. Of a failure he has been told. Afterwards the page is as it was, and the lid can
 * be opened.
 */
export async function burnBatch(
  machine: Hw3,
  { pattern, isInCloud, report, signal }: Batch,
): Promise<Pattern | undefined> {
  const { app } = machine
  if (pattern) report({ step: STEP.START })
  await checkMachine(machine, !pattern, signal)
  let mayBurn = false
  let needsRestart = false
  try {
    await machine.driver!.lockLid(true)
    await machine.driver!.switchMode('P_WORK_BUSY')
    if (pattern) await renewPhoto(machine, signal)
    const found = await findPieces(machine, { pattern, isInCloud, report, signal })
    if (!found) return undefined
    await machine.driver!.switchMode('P_IDLE')
    report({ step: STEP.FINISH })
    const job = await makeJob(machine, found, signal)
    await orAborted(drawBatch(machine, found, job), signal).then(
      (picture) => report({ step: STEP.FINISH, picture }),
      (error) => app.log.warn('the batch is not shown', error),
    )
    signal.throwIfAborted()
    mayBurn = true
    const isDone = await burnJob(machine, job, signal)
    mayBurn = false
    return isDone ? found : undefined
  } catch (error) {
    needsRestart = !signal.aborted && !(error instanceof Refused)
    if (needsRestart) app.log.error('the batch was not burnt', error)
    throw error
  } finally {
    /** Whatever fails must not keep the rest from being done. */
    const isDone = (task: () => Promise<unknown>) =>
      task().then(
        () => true,
        (error) => app.log.error('after a batch', error),
      )
    // Nobody may reach in before the laser is off.
    if (mayBurn && !(await isDone(() => stopLaser(machine)))) needsRestart = true
    else await isDone(async () => machine.driver!.lockLid(false))
    await isDone(async () => machine.driver!.switchMode('P_IDLE'))
    const tip = { title: 'device.hw3.tips', content: 'device.hw3.button_restart_device', yes: 'device.hw3.confirm_2' }
    if (needsRestart) void app.ask(tip)
  }
}
