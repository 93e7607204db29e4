import { watch } from 'vue'
import { raceWithTimeout } from '@/common/timing'
import { passChecks, Refused } from '../checks/checks'
import { stopMachine } from '../machine/busy'
import type { Machine } from '../machine/machine'
import { noteCancelling } from './job-monitor'
import { progressOf } from './job-progress'

/** Limit for the machine's answer (ms). */
const ANSWER_LIMIT = 3000

/** Cancels the job. On the screen it ends in any case; whether the machine has understood is told. */
export async function cancelJob(machine: Machine): Promise<void> {
  const progress = progressOf(machine)
  progress.isCancelling = true
  await stopMachine(machine)
  progress.isCancelling = false
  noteCancelling(machine)
}

export async function pauseJob(machine: Machine): Promise<void> {
  const { app, driver } = machine
  const progress = progressOf(machine)
  progress.isPausing = true
  try {
    await raceWithTimeout(driver!.pause!(), ANSWER_LIMIT)
  } catch (error) {
    app.log.error('the job was not paused in time', error)
    app.showToast('device.process.request_status_fail', 'error')
  } finally {
    progress.isPausing = false
  }
}

/** The user goes on at the machine: here only the checks run. */
export async function continueJob(machine: Machine): Promise<void> {
  const progress = progressOf(machine)
  try {
    const { job } = progress
    await passChecks(machine, machine.model.checks.resume, { job, run: job?.runs[job.sent ?? 0] })
    progress.asksForButton = true
  } catch (error) {
    machine.app.log.warn('the job does not go on', error)
    if (!(error instanceof Refused)) machine.app.showToast('device.process.request_status_fail', 'error')
  }
}

const HEAD_MOVED = {
  title: 'ipad.dialog.tips',
  content: 'device.process.head_moved',
  yes: 'device.process.send_again',
  no: 'device.process.keep_job',
}

/** Asks whether to send a job again that waits for its button while the head stands elsewhere than when it was sent. */
export function offerToSendAgain(machine: Machine, isWaiting: () => boolean, sendAgain: () => unknown): void {
  const { app, model } = machine
  watch(
    () => isWaiting() && !!model.jobScreen?.isMisplaced?.(machine.info),
    async (isMisplaced, _before, onCleanup) => {
      // The question goes with the reason for it.
      const over = new AbortController()
      onCleanup(() => over.abort())
      if (isMisplaced && (await app.ask(HEAD_MOVED, over.signal)) === 'yes') await sendAgain()
    },
    { immediate: true },
  )
}
