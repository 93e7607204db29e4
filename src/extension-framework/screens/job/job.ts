import { computed, inject, provide, proxyRefs, watch, type InjectionKey } from 'vue'
import { modal } from '../../messages/modal'
import { MultiProcessViewModel, type MultiProcessState } from '../../processing/multi-process-view-model'
import type { AnyExt, PhoneProcessPageConfig, ProcessPageConfig } from './page-config'

/** What the parts of a job page share. */
export interface Job<Config = PhoneProcessPageConfig> {
  ext: AnyExt
  config: Config
  viewModel: MultiProcessViewModel
  /** The machine and the task that the page was opened for. */
  instanceId: string
  taskId: string
  /** What is known of the job under a key; of the current machine's when no other is named. */
  state<Key extends string>(key: Key, instanceId?: string): any
}

const JOB: InjectionKey<Job<any>> = Symbol('job')

export const queryOf = (ext: AnyExt): Record<string, string | undefined> =>
  ext.appContext.router.currentRoute.value.query

/** Makes the record for a page and all of its parts. */
export function openJob<Config extends { currentInstanceId: string }>(ext: AnyExt, pageConfig: Config): Job<Config> {
  const config = proxyRefs(pageConfig) as Config
  const viewModel = ext.appContext.useViewModel(MultiProcessViewModel)
  const { instanceId, taskId = '' } = queryOf(ext)
  const job: Job<Config> = {
    ext,
    config,
    viewModel,
    instanceId: instanceId || config.currentInstanceId,
    taskId,
    state: (key, id = config.currentInstanceId) => (viewModel.uiState as MultiProcessState)[key]?.[id],
  }
  provide(JOB, job)
  return job
}

export const useJob = (): Job => inject(JOB)!
export const usePadJob = (): Job<ProcessPageConfig> => inject(JOB)!

/** Seconds of a job. Some models count down; `total` is -1 while nobody knows it. */
export const jobTimes = ({ state }: Job<any>, instanceId?: string) =>
  computed(() => {
    const countsDown = !!state('isShowCountTime', instanceId)
    const total: number = state('totalTimeState', instanceId) ?? 0
    const timer = (state('timeUseState', instanceId) ?? 0) / 1000
    return { countsDown, total, left: timer, used: countsDown ? Math.abs(Math.max(total, 0) - timer) : timer }
  })

export function reportResult(job: Job<any>, taskId: string | undefined, result: 'finish' | 'cancel'): void {
  const { used, total } = jobTimes(job, job.instanceId).value
  job.ext.appContext.sensorsTrack('processingResult', { taskId, timeUse: used, estimatedTime: total, result })
}

/** Each toast takes the place of the last one. */
export const tellNotSent = (): void =>
  void modal.showToast({ msg: 'device.process.gcode_upload_fail', icon: 'error', uniqueId: 'gcode_upload_fail' })

export function onSendingFailed({ viewModel }: Job<any>, handler: () => void): void {
  watch(
    () => (viewModel.uiEffect as Record<string, unknown>).uploadGcodeError,
    (failure) => failure && handler(),
  )
}

/** Asks before a job is given up. */
export function confirmCancel(content: string, onConfirm: () => unknown): void {
  modal.showTipModal({
    title: 'ipad.dialog.tips',
    content,
    icon: 'msg_warning',
    confirmTxt: 'device.common.ok',
    cancelTxt: 'device.common.cancel',
    hasClose: false,
    onConfirm,
  })
}
