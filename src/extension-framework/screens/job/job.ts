import { once } from 'es-toolkit'
import { inject, onScopeDispose, provide, proxyRefs, type InjectionKey } from 'vue'
import { useClosingQuestion } from '@/kit'
import { continueJob, offerToSendAgain, pauseJob } from '../../job/control-job'
import { findWaitingJobs } from '../../job/job-monitor'
import { isUnderWay } from '../../job/job-progress'
import type { PageForm } from '../../job/values'
import type { Machine } from '../../machine/machine'
import { createJobState, type JobState } from './job-state'
import { askToCancel, askToLeave, closeJob, leavePage, leaveWhenLost } from './leave-job'
import { loadJob } from './make-job'
import { repeatJob, sendAgain } from './repeat-job'
import { cancelSending, sendJob } from './send-job'
import { PROCESS_STATUS } from './steps'
import { trackResult } from './track-job'

/** Values and functions of the application for the pages of a job. Every value may be a ref, and follows its source. */
export interface JobPageConfig {
  /** The project is still being read: it cannot be framed yet. */
  isProjectLoading: boolean
  /** The toolpath is drawn, and is being played back. */
  isPreviewBuilt: boolean
  isPlaying: boolean
  togglePlay(): unknown
  fitPreview(): unknown
  /** Whether the local network may be used; the user has been told when not. */
  requestNetPermission(): Promise<boolean>
  /** Whether the safety training is offered: until the user has had it. */
  isTrainingOffered: boolean
  openTraining(): unknown
}

/** The road of one job, from its preview to its end: what its page shows, and what the user can do. */
function createJob(machine: Machine, config: JobPageConfig, taskId: string) {
  const page = createJobState(machine)
  // A second tap would leave the page behind it, too.
  const leave = once(() => leavePage(page))

  offerToSendAgain(
    machine,
    () => page.status === PROCESS_STATUS.READY,
    () => sendAgain(page),
  )
  // A page that the browser closes comes back as it was; what the user has left doesn't.
  useClosingQuestion(() => page.isHalfDone && !isUnderWay(page.progress.status))
  openPages.add(page)
  onScopeDispose(() => {
    openPages.delete(page)
    closeJob(page)
  })
  void loadJob(page, taskId)
  leaveWhenLost(page, leave)

  return Object.assign(page, {
    config,
    send: (found?: PageForm) => sendJob(page, found),
    cancelSending,
    pause: () => pauseJob(machine),
    goOn: () => continueJob(machine),
    cancel: (content: string) => askToCancel(page, content),
    repeat: () => repeatJob(page),
    leave,
    back: () => askToLeave(page, leave),
    trackResult: (result: 'finish' | 'cancel') => trackResult(page, result),
  })
}
export type JobPage = ReturnType<typeof createJob>

const openPages = new Set<JobState>()

/** Ids of the sent jobs that wait for a machine's button or that a page shows: their files are needed. */
export function findUsedJobs(): string[] {
  const shown = [...openPages].flatMap(({ job, drawn }) => [job?.id ?? '', drawn?.id ?? ''])
  return [...findWaitingJobs(localStorage), ...shown]
}

/** The user has changed a value at the machine: the job that he sees is only a copy of its page. */
export function changeShownJob(machine: Machine, form: PageForm): void {
  for (const page of openPages)
    if (page.machine === machine && page.job) page.job = { ...page.job, form: { ...page.job.form, ...form } }
}

const JOB: InjectionKey<JobPage> = Symbol('job')

/** Opens the job for a page and all of its parts. */
export function openJob(machine: Machine, config: object): JobPage {
  const { taskId = '' } = machine.app.router.currentRoute.value.query
  const page = createJob(machine, proxyRefs(config) as JobPageConfig, String(taskId ?? ''))
  provide(JOB, page)
  return page
}

export const useJob = (): JobPage => inject(JOB)!
