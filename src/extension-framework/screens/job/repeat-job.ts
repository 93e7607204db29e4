import { forgetJob } from '../../job/job-monitor'
import { stopMachine } from '../../machine/busy'
import type { JobState } from './job-state'
import { sendJob } from './send-job'

/**
 * Back to the preview: for the next run, or one that was given up; when all are done, for the whole job once more.
 */
export function repeatJob(page: JobState): void {
  const { machine, job, state, done, isAllDone } = page
  if (job) page.job = { ...job, done: isAllDone ? undefined : done }
  forgetJob(machine)
  state.isThere = false
  state.sent = 0
}

/** Sends a job anew that waits at the machine. */
export async function sendAgain(page: JobState): Promise<void> {
  repeatJob(page)
  await stopMachine(page.machine)
  await sendJob(page)
}
