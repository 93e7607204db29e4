import { isEmptyObject, once } from 'es-toolkit'
import {
  computed,
  inject,
  onScopeDispose,
  provide,
  proxyRefs,
  reactive,
  shallowRef,
  watch,
  type InjectionKey,
} from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { isHostEnded } from '@/common/host-failures'
import { useClosingQuestion } from '@/kit'
import { passChecks, Refused } from '../../checks/checks'
import { making, programPaths, type Job } from '../../job/job'
import { estimateTime, isOutdated, makePrograms, remakeRun } from '../../job/make-programs'
import { readJob } from '../../job/read-job'
import { sendRun } from '../../job/send-run'
import {
  cancelJob,
  continueJob,
  followJob,
  forgetJob,
  hasLaser,
  isUnderWay,
  jobTimes,
  leaveJob,
  pauseJob,
  progressOf,
} from '../../job/job-monitor'
import type { PageForm } from '../../job/values'
import { stopMachine, tellBusy } from '../../machine/busy'
import type { Machine } from '../../machine/machine'
import { frameSettings } from '../../machine/offers'
import { modal } from '../../messages/modal'
import { PROCESS_STATUS } from './steps'

/** What the application hands to the pages of a job. Every value may be a ref, and follows its source. */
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

/** Where the page stands. */
export const STEP = { PREVIEW: 'PREVIEW', UPLOAD: 'UPLOAD', PROCESSING: 'PROCESSING', FINISH: 'Finish' } as const
export type Step = (typeof STEP)[keyof typeof STEP]

/** Jobs that were prepared in the editor, on their way to their page. */
const prepared = new WeakMap<Machine, Job>()
export function showJob(machine: Machine, job: Job): void {
  prepared.set(machine, job)
}

/** Tells that a job was not sent. Each toast takes the place of the last one. */
export function tellNotSent(): void {
  modal.showToast({ msg: 'device.process.gcode_upload_fail', icon: 'error', uniqueId: 'gcode_upload_fail' })
}

/** Asks before a job is given up. */
const confirmCancel = (content: string, onConfirm: () => unknown) =>
  modal.showTipModal({
    title: 'ipad.dialog.tips',
    content,
    icon: 'msg_warning',
    confirmTxt: 'device.modal.end',
    cancelTxt: 'device.process.keep_job',
    hasClose: false,
    onConfirm,
  })

/** The road of one job, from its preview to its end: what its page shows, and what the user can do. */
function createJob(machine: Machine, config: JobPageConfig, taskId: string) {
  const { host, model } = machine
  const progress = progressOf(machine)
  const job = shallowRef<Job>()
  /** Its programs are drawn from where they were made: sending them elsewhere is no reason to draw them anew. */
  const drawn = shallowRef<Job>()
  const state = reactive({
    isMaking: false,
    isEstimating: false,
    /** Whether there is no program, and nothing can be sent. */
    hasFailed: false,
    /** Whether that is because its making was interrupted. */
    isInterrupted: false,
    /** Whether it is sent: from the tap on, and from the passed checks on. */
    isSending: false,
    isOnItsWay: false,
    /** Percent. */
    sent: 0,
    /** The machine has it: from now on `progress` tells how it goes. */
    isThere: false,
    isRepeated: false,
    /** The preview shows only what is sent next. */
    isOnlyNext: false,
    /** The run that the user has picked. */
    chosen: undefined as number | undefined,
  })

  let isLeft = false

  const step = computed<Step>(() => {
    if (state.isOnItsWay) return STEP.UPLOAD
    if (!state.isThere) return STEP.PREVIEW
    return progress.status === PROCESSING_EVENT.FINISH_PROCESS ? STEP.FINISH : STEP.PROCESSING
  })
  const status = computed<string>(() => (state.isThere && progress.status) || PROCESS_STATUS.SENDING)
  const sendingText = computed(() => (state.isMaking ? 'device.process.calculating' : 'ipad.process.sending_the_file'))
  const times = computed(() => jobTimes(machine, job.value, progress.timeUse))
  /** Seconds of each run that is over, by its index. */
  const done = computed<NonNullable<Job['done']>>(() => {
    const { sent = 0, done } = job.value ?? {}
    const hasEnded = state.isThere && progress.status === PROCESSING_EVENT.FINISH_PROCESS
    return hasEnded ? { ...done, [sent]: times.value.used } : { ...done }
  })
  const isAllDone = computed(() => !!job.value?.runs.every((_run, index) => index in done.value))
  const isHalfDone = computed(() => !isAllDone.value && !isEmptyObject(done.value))
  /** The run that is sent next: the one that the user has chosen, or the first that is left. */
  const next = computed(() => {
    const { runs = [] } = job.value ?? {}
    return (
      state.chosen ??
      Math.max(
        runs.findIndex((_run, index) => !(index in done.value)),
        0,
      )
    )
  })
  /** The run that the machine has, or gets first. */
  const current = computed(() => job.value?.runs[job.value.sent ?? 0])
  /** Whether it works with the laser. */
  const burns = computed(() => current.value?.programs.some(hasLaser) ?? true)
  const restReason = computed(() =>
    status.value === PROCESSING_EVENT.PAUSE_PROCESS
      ? model.jobPage?.restReason?.(machine.info, current.value)
      : undefined,
  )
  /** Tells which of several it is. */
  const counter = computed(() => {
    const count = job.value?.runs.length ?? 0
    return count > 1 ? `${next.value + 1}/${count}` : ''
  })
  /** What the preview draws, a line each. */
  const programs = computed(() => {
    if (!drawn.value) return ''
    const { runs } = drawn.value
    return programPaths({ ...drawn.value, runs: state.isOnlyNext ? [runs[next.value]] : runs }).join('\n')
  })
  const isPicture = computed(() => programs.value.endsWith('.png'))

  /** The machine still holds an older job, which would start at its button. It may burn already. */
  async function endWaitingJob(): Promise<void> {
    const isIdle = await machine.driver?.isIdle?.().catch(() => true)
    await (isIdle === false ? tellBusy(machine) : cancelJob(machine))
  }

  async function open(): Promise<void> {
    if (taskId) {
      job.value = progress.job?.id === taskId ? progress.job : await readJob(machine, taskId)
      drawn.value = job.value
      state.isThere = progress.job?.id === taskId
      return
    }
    if (progress.status === PROCESSING_EVENT.BEFORE_START) await endWaitingJob()
    leaveJob(machine)
  }

  async function make(): Promise<void> {
    const design = prepared.get(machine)
    state.isMaking = true
    state.isEstimating = true
    state.hasFailed = false
    try {
      if (!design) throw new Error('no job was prepared')
      job.value = await making.burn.run((signal) => makePrograms(machine, design, frameSettings(machine), signal))
      drawn.value = job.value
      state.isMaking = false
      host.track('startProcess', { result: 'success', ...describeJob(job.value) })
      job.value = await estimateTime(machine, job.value)
    } catch (error) {
      host.log.error('the job could not be made', error)
      state.hasFailed = state.isMaking
      state.isInterrupted = isHostEnded(error)
    } finally {
      state.isMaking = false
      state.isEstimating = false
    }
  }

  /**
   * Behind the model's checks. A model that has a screen of its own for them hands in what it found out there, and gets
   * its programs made anew with that.
   */
  async function send(found?: PageForm): Promise<void> {
    const { value: prepared } = job
    if (!prepared || state.isSending || isLeft) return
    state.isSending = true
    state.sent = 0
    let reason = ''
    const index = next.value
    let isCancelled = false
    try {
      await making.burn.run(async (signal) => {
        signal.addEventListener(
          'abort',
          () => {
            isCancelled = true
          },
          { once: true },
        )
        if (!found) await passChecks(machine, model.checks.send, { job: prepared, run: prepared.runs[index], signal })
        state.isOnItsWay = true
        state.isMaking = !isEmptyObject(found ?? {}) || isOutdated(machine, prepared, prepared.runs[index])
        const ready = state.isMaking ? await remakeRun(machine, prepared, index, found ?? {}, signal) : prepared
        state.isMaking = false
        const onProgress = (fraction: number) => {
          state.sent = Math.min(Math.round(fraction * 10_000) / 100, 100)
        }
        const kept = await sendRun(machine, ready, index, { signal, onProgress }, [])
        followJob(machine, kept)
        job.value = kept
        state.isThere = true
        state.isRepeated = false
        state.chosen = undefined
      })
    } catch (error) {
      reason = error instanceof Refused ? error.check : String((error as Error)?.message ?? error)
      if (error instanceof Refused || isCancelled) return
      host.log.error('the job was not sent', error)
      tellNotSent()
    } finally {
      state.isMaking = false
      state.isSending = false
      state.isOnItsWay = false
      const result = { status: reason ? 'fail' : 'success', message: reason }
      host.track('uploadGCode', { ...describeJob(prepared), ...result })
    }
  }

  const canRepeat = computed(() => !job.value || !machine.model.jobPage?.burnsOnce?.(job.value.mode))

  /**
   * Back to the preview: for the next run, or one that was given up; when all are done, for the whole job once more.
   */
  function repeat(): void {
    if (job.value) job.value = { ...job.value, done: isAllDone.value ? undefined : done.value }
    forgetJob(machine)
    state.isThere = false
    state.isRepeated = true
    state.sent = 0
  }

  const isMisplaced = computed(
    () => status.value === PROCESS_STATUS.READY && !!model.jobPage?.isMisplaced?.(machine.info),
  )
  // The question goes with the reason for it.
  watch(isMisplaced, async (isAsked, _before, onCleanup) => {
    const over = new AbortController()
    onCleanup(() => over.abort())
    const question = {
      title: 'ipad.dialog.tips',
      content: 'device.process.head_moved',
      yes: 'device.process.send_again',
      no: 'device.process.keep_job',
    }
    if (!isAsked || (await host.ask(question, over.signal)) !== 'yes') return
    repeat()
    await stopMachine(machine)
    await send()
  })

  const report = (result: 'finish' | 'cancel') =>
    host.track('processingResult', {
      taskId: job.value?.id,
      timeUse: times.value.used,
      estimatedTime: times.value.total,
      result,
    })

  /** Nothing is on its way any more that nobody watches. */
  function endSending(): void {
    isLeft = true
    making.burn.end()
  }
  // A page that the browser closes comes back as it was; what the user has left doesn't.
  useClosingQuestion(() => isHalfDone.value && !isUnderWay(progress.status))
  onScopeDispose(() => {
    endSending()
    const hasRest = isHalfDone.value
    leaveJob(machine)
    if (hasRest && !progress.job) host.tasks.leaveLast(machine.info.snCode)
  })
  const ready = open().then(() => (taskId ? undefined : make()))
  ready.catch((error) => host.log.error('the job was not found', error))

  /** A second tap would leave the page behind it, too. */
  const leave = once(() => {
    // The page slides away for a moment, and a tap on "Send" may still be on its way.
    endSending()
    host.router.back()
  })
  watch(
    () => !!machine.driver,
    (isBack) => {
      if (!isBack || status.value !== PROCESSING_EVENT.DISCONNECT || !model.losesJob) return
      leave()
      // The job can't be followed any more, but may still be burnt: here it can be stopped.
      if (isUnderWay(machine.info.status)) void tellBusy(machine)
    },
  )

  return Object.assign(
    proxyRefs({
      job,
      step,
      status,
      times,
      programs,
      isPicture,
      sendingText,
      done,
      isAllDone,
      isHalfDone,
      canRepeat,
      next,
      burns,
      restReason,
      counter,
    }),
    {
      machine,
      config,
      state,
      progress,
      send,
      repeat,
      report,
      /** Cancels the job if the user agrees. The question goes with the job. */
      cancel(content: string) {
        const question = confirmCancel(content, () => cancelJob(machine))
        watch(
          () => isUnderWay(progress.status),
          () => question.exposed?.handleClose(),
          { once: true },
        )
      },
      pause: () => pauseJob(machine),
      goOn: () => continueJob(machine),
      /** Ends a job that is on its way: the machine must not get it, or must give it up. */
      cancelSending: () => making.burn.end(),
      leave,
      /** Leaves the page. The rest of a job that is done in part would be lost: the user is asked. */
      back: () => (isHalfDone.value ? confirmCancel('ipad.tasks.cancel_tip_content', leave) : leave()),
    },
  )
}
export type JobPage = ReturnType<typeof createJob>

const describeJob = ({ mode, form, elements }: Job) => ({
  ...form,
  processingMode: mode,
  processingParams: elements.map(({ params: { id: _id, ...params } }) => params),
})

const JOB: InjectionKey<JobPage> = Symbol('job')

/** Opens the job for a page and all of its parts. */
export function openJob(machine: Machine, config: object): JobPage {
  const { taskId = '' } = machine.host.router.currentRoute.value.query
  const page = createJob(machine, proxyRefs(config) as JobPageConfig, String(taskId ?? ''))
  provide(JOB, page)
  return page
}

export const useJob = (): JobPage => inject(JOB)!
