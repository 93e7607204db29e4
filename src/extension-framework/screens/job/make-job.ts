import { PROCESSING_EVENT } from '@/common/enums'
import { jobFailure } from '@/common/host-failures'
import { making, type Job } from '../../job/job'
import { cancelJob } from '../../job/control-job'
import { leaveJob } from '../../job/job-monitor'
import { estimateTime, makePrograms } from '../../job/make-programs'
import { readJob } from '../../job/read-job'
import { tellBusy } from '../../machine/busy'
import type { Machine } from '../../machine/machine'
import { frameSettings } from '../../machine/offers'
import type { JobState } from './job-state'
import { trackMaking } from './track-job'

/** Jobs that were prepared in the editor, on their way to their page. */
const prepared = new WeakMap<Machine, Job>()
export function showJob(machine: Machine, job: Job): void {
  prepared.set(machine, job)
}

/** Fills the page: with the job of a task that was sent before, or with the one that was prepared in the editor. */
export async function loadJob(page: JobState, taskId: string): Promise<void> {
  try {
    if (taskId) {
      await openTask(page, taskId)
    } else {
      await forgetOlderJob(page)
      await makeJob(page)
    }
  } catch (error) {
    page.machine.app.log.error('the job was not found', error)
  }
}

async function openTask(page: JobState, taskId: string): Promise<void> {
  const { machine, progress, state } = page
  page.job = progress.job?.id === taskId ? progress.job : await readJob(machine, taskId)
  page.drawn = page.job
  state.isThere = progress.job?.id === taskId
}

async function forgetOlderJob({ machine, progress }: JobState): Promise<void> {
  if (progress.status === PROCESSING_EVENT.BEFORE_START) await endWaitingJob(machine)
  leaveJob(machine)
}

/** The machine still holds an older job, which would start at its button. It may burn already. */
async function endWaitingJob(machine: Machine): Promise<void> {
  const isIdle = await machine.driver?.isIdle?.().catch(() => true)
  await (isIdle === false ? tellBusy(machine) : cancelJob(machine))
}

/** Makes the programs of the prepared job, and estimates their time. */
async function makeJob(page: JobState): Promise<void> {
  const { machine, state } = page
  const design = prepared.get(machine)
  state.isMaking = true
  state.isEstimating = true
  state.failure = ''
  try {
    if (!design) throw new Error('no job was prepared')
    const job = await making.burn.run((signal) => makePrograms(machine, design, frameSettings(machine), signal))
    page.job = job
    page.drawn = job
    state.isMaking = false
    trackMaking(machine, job)
    const { runs, seconds } = await estimateTime(machine, job)
    page.job = { ...page.job, runs, seconds }
  } catch (error) {
    machine.app.log.error('the job could not be made', error)
    if (state.isMaking) state.failure = jobFailure(error)
  } finally {
    state.isMaking = false
    state.isEstimating = false
  }
}
