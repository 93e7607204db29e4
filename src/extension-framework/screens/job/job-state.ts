import { isEmptyObject } from 'es-toolkit'
import { reactive, shallowReactive } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { programPaths, type Job } from '../../job/job'
import { hasLaser, jobTimes, progressOf, type JobProgress } from '../../job/job-progress'
import type { Machine } from '../../machine/machine'
import { PROCESS_STATUS } from './steps'

/** Steps of the page on a job's way. */
export const STEP = { PREVIEW: 'PREVIEW', UPLOAD: 'UPLOAD', PROCESSING: 'PROCESSING', FINISH: 'Finish' } as const
export type Step = (typeof STEP)[keyof typeof STEP]

/** A job on its page, and how far it is, from its preview to its end. */
export class JobState {
  job?: Job
  /** The job whose programs the preview draws, from where they were made: sending them elsewhere draws nothing anew. */
  drawn?: Job
  /** Progress at the machine, which counts once the machine has the job. */
  readonly progress: JobProgress
  readonly state = reactive({
    isMaking: false,
    isEstimating: false,
    /** Key of the text that says why there is no program; then nothing can be sent. */
    failure: '',
    /** Whether it is sent: from the tap on, and from the passed checks on. */
    isSending: false,
    isOnItsWay: false,
    /** Share of the job that was sent (percent). */
    sent: 0,
    /** Whether the machine has it. */
    isThere: false,
    /** Whether the preview shows only what is sent next. */
    isOnlyNext: false,
    /** Index of the run that the user has picked. */
    chosen: undefined as number | undefined,
    /** Whether the user has left the page: nothing is sent any more. */
    isLeft: false,
  })

  constructor(readonly machine: Machine) {
    this.progress = progressOf(machine)
  }

  // Where it is

  get hasEnded(): boolean {
    return this.state.isThere && this.progress.status === PROCESSING_EVENT.FINISH_PROCESS
  }

  get step(): Step {
    if (this.state.isOnItsWay) return STEP.UPLOAD
    if (!this.state.isThere) return STEP.PREVIEW
    return this.hasEnded ? STEP.FINISH : STEP.PROCESSING
  }

  get status(): string {
    return (this.state.isThere && this.progress.status) || PROCESS_STATUS.SENDING
  }

  get sendingText(): string {
    return this.state.isMaking ? 'device.process.calculating' : 'ipad.process.sending_the_file'
  }

  get times() {
    return jobTimes(this.machine, this.job, this.progress.timeUse)
  }

  /** Why the machine has paused it by itself. */
  get restReason(): string | undefined {
    if (this.status !== PROCESSING_EVENT.PAUSE_PROCESS) return undefined
    const { info, model } = this.machine
    return model.jobScreen?.restReason?.(info, this.current)
  }

  // Its runs

  /** Seconds of each run that is over, by its index. */
  get done(): NonNullable<Job['done']> {
    const { sent = 0, done } = this.job ?? {}
    return this.hasEnded ? { ...done, [sent]: this.times.used } : { ...done }
  }

  get isAllDone(): boolean {
    const { done } = this
    return !!this.job?.runs.every((_run, index) => index in done)
  }

  get isHalfDone(): boolean {
    return !this.isAllDone && !isEmptyObject(this.done)
  }

  /** Index of the run that is sent next: the one that the user has chosen, or the first that is left. */
  get next(): number {
    const { runs = [] } = this.job ?? {}
    const { done } = this
    const firstLeft = runs.findIndex((_run, index) => !(index in done))
    return this.state.chosen ?? Math.max(firstLeft, 0)
  }

  /** The run that the machine has, or gets first. */
  get current() {
    return this.job?.runs[this.job.sent ?? 0]
  }

  /** Whether the current run works with the laser. */
  get burns(): boolean {
    return this.current?.programs.some(hasLaser) ?? true
  }

  /** Number of the next run, if there are several: "2/3". */
  get counter(): string {
    const count = this.job?.runs.length ?? 0
    return count > 1 ? `${this.next + 1}/${count}` : ''
  }

  /** The job, if it was sent before: it stays where it lay. */
  get repeated(): Job | undefined {
    return this.job?.around && this.job
  }

  get canRepeat(): boolean {
    return !this.job || !this.machine.model.jobScreen?.burnsOnce?.(this.job.mode)
  }

  // Its preview

  /** Paths of the files that the preview draws, a line each. */
  get programs(): string {
    if (!this.drawn) return ''
    const { runs } = this.drawn
    return programPaths({ ...this.drawn, runs: this.state.isOnlyNext ? [runs[this.next]] : runs }).join('\n')
  }

  get isPicture(): boolean {
    return this.programs.endsWith('.png')
  }
}

export const createJobState = (machine: Machine): JobState => shallowReactive(new JobState(machine))
