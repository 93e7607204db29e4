import { computed, watch } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { TELLS_TASK_ID } from '@/processing/tasks/process-store'
import type { TaskRecord } from '@/processing/tasks/task-manager'

/** What the bubble shows of a job, in percent: what is left of a countdown, else what is done. */
export function shareOfJob({ timeUse = 0, totalTime = 0, countTime }: Partial<TaskRecord>): number {
  if (!(totalTime > 0)) return 0
  const done = Math.min(Math.max((timeUse / (totalTime * 1000)) * 100, 0), 100)
  return countTime ? 100 - done : done
}

/** The job of the current machine, as it goes on while other pages are shown. */
export function useRunningJob() {
  const { extCenter, deviceManager, processStore, taskListManager } = services
  const { flags, taskList } = taskListManager

  const status = computed(() => processStore.getCurrentProcessStatus(extCenter.currentInstanceId))

  /** Also right after its end, when it has moved on to the others that have ended. */
  const job = computed<TaskRecord | undefined>(() => {
    if (!extCenter.connected) return undefined
    // The machine's state says when the id may have changed.
    void status.value
    const { taskId } = processStore.shouldResumeProcessing(extCenter.currentInstanceId)
    const task = [...taskList.processingTasks, ...taskList.historyTasks].find(({ id }) => !!taskId && id === taskId)
    // The list changes its records in place.
    return task && { ...task }
  })

  const isRunning = computed(
    () =>
      !!job.value &&
      taskList.processingTasks.some(({ id }) => id === job.value!.id) &&
      processStore.isInProcessing(extCenter.currentInstanceId),
  )
  const isPaused = computed(() => status.value === PROCESSING_EVENT.PAUSE_PROCESS)
  const isShown = computed(() => isRunning.value && !flags.hideMinimizedWindow)
  watch(isShown, (isMinimized) => (flags.isMinimized = isMinimized), { immediate: true })

  // A machine that comes back knows better than the page how far its job is.
  watch(
    isRunning,
    (runs) => {
      if (runs) correctTime().catch((error) => appLogger.warn('the time of the job', error))
    },
    { immediate: true },
  )
  async function correctTime(): Promise<void> {
    const { currentInstanceId: id } = extCenter
    const ext = deviceManager.getExt(id) as
      (ReturnType<typeof deviceManager.getExt> & { correctionProcessingTime?(): Promise<number> }) | undefined
    const process = processStore.getProcess(id)
    const { taskId, shouldResume } = processStore.shouldResumeProcessing(id)
    if (!ext || !process || process.hasReStartTimer || !shouldResume || !taskId) return
    process.hasReStartTimer = true
    if (TELLS_TASK_ID.includes(ext.id)) ext.deviceInfo = { taskId }
    const isCountdown = processStore.isShowCountTime(id)
    const seconds = isCountdown || ext.id === 'NL1' ? ((await ext.correctionProcessingTime?.()) ?? 0) : 0
    if (!isCountdown || seconds) processStore.setStartTime(id, seconds, taskId)
  }

  return { job, isPaused, isShown }
}
