import { isEmptyObject } from 'es-toolkit'
import { passChecks, Refused } from '../../checks/checks'
import { making, type Job } from '../../job/job'
import { followJob } from '../../job/job-monitor'
import { isOutdated, remakeRun } from '../../job/make-programs'
import { sendRun } from '../../job/send-run'
import type { PageForm } from '../../job/values'
import { modal } from '../../messages/modal'
import type { JobState } from './job-state'
import { trackSending } from './track-job'

/** Each toast takes the place of the last one. */
export function showNotSent(): void {
  modal.showToast({ msg: 'device.process.gcode_upload_fail', icon: 'error', uniqueId: 'gcode_upload_fail' })
}

/**
 * Sends the next run to the machine, behind the model's checks. A model that has a screen of its own for them hands in
 * what it found out there, and gets its programs made anew with that.
 */
export async function sendJob(page: JobState, found?: PageForm): Promise<void> {
  const { machine, job, state, next } = page
  if (!job || state.isSending || state.isLeft) return
  state.isSending = true
  state.sent = 0
  let failure = ''
  let isCancelled = false
  try {
    await making.burn.run(async (signal) => {
      const noteCancelling = () => {
        isCancelled = true
      }
      signal.addEventListener('abort', noteCancelling, { once: true })
      await checkAndSend(page, job, next, found, signal)
    })
  } catch (error) {
    failure = error instanceof Refused ? error.check : String((error as Error)?.message ?? error)
    if (error instanceof Refused || isCancelled) return
    machine.app.log.error('the job was not sent', error)
    showNotSent()
  } finally {
    state.isMaking = false
    state.isSending = false
    state.isOnItsWay = false
    trackSending(machine, job, failure)
  }
}

async function checkAndSend(
  page: JobState,
  job: Job,
  index: number,
  found: PageForm | undefined,
  signal: AbortSignal,
): Promise<void> {
  const { machine, state } = page
  const run = job.runs[index]
  if (!found) await passChecks(machine, machine.model.checks.send, { job, run, signal })
  state.isOnItsWay = true
  state.isMaking = !isEmptyObject(found ?? {}) || isOutdated(machine, job, run)
  const ready = state.isMaking ? await remakeRun(machine, job, index, found ?? {}, signal) : job
  state.isMaking = false
  const onProgress = (fraction: number) => {
    state.sent = Math.min(Math.round(fraction * 10_000) / 100, 100)
  }
  const kept = await sendRun(machine, ready, index, { signal, onProgress }, [])
  followJob(machine, kept)
  page.job = kept
  state.isThere = true
  state.chosen = undefined
}

/**
 * Cancels a job while it is made, checked or sent. Its transfer ends; a machine that has got it in spite of that is
 * stopped by `sendRun`. The page shows the preview again.
 */
export const cancelSending = (): void => making.burn.end()
