import type { Job } from '../../job/job'
import type { Machine } from '../../machine/machine'
import type { JobState } from './job-state'

const describeJob = ({ mode, form, elements }: Job) => ({
  ...form,
  processingMode: mode,
  processingParams: elements.map(({ params: { id: _id, ...params } }) => params),
})

export const trackMaking = ({ app }: Machine, job: Job): void =>
  app.track('startProcess', { result: 'success', ...describeJob(job) })

/** Without a reason for a failure, the job has been sent. */
export const trackSending = ({ app }: Machine, job: Job, failure: string): void =>
  app.track('uploadGCode', { ...describeJob(job), status: failure ? 'fail' : 'success', message: failure })

export const trackResult = ({ machine, job, times }: JobState, result: 'finish' | 'cancel'): void =>
  machine.app.track('processingResult', {
    taskId: job?.id,
    timeUse: times.used,
    estimatedTime: times.total,
    result,
  })
