import { computed, watch } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { services } from '@/app/services'
import { instanceIdOf, isWorking, progressOf } from '@/extension-framework'
import type { TaskRecord } from '@/processing/tasks/task-manager'

/** What the bubble shows of a job, in percent: what is left of a countdown, else what is done. */
export function shareOfJob({ timeUse = 0, totalTime = 0, countTime }: Partial<TaskRecord>): number {
  if (!(totalTime > 0)) return 0
  const done = Math.min(Math.max((timeUse / (totalTime * 1000)) * 100, 0), 100)
  return countTime ? 100 - done : done
}

/** The job of the current machine, as it goes on while other pages are shown. */
export function useRunningJob() {
  const { deviceManager, taskListManager } = services
  const { flags, taskList } = taskListManager

  /** The running job, also right after its end, when it has moved on to the others that have ended. */
  const job = computed<TaskRecord | undefined>(() => {
    const { machine } = deviceManager
    const id = machine?.driver && progressOf(machine).job?.id
    if (!id) return undefined
    const task = [...taskList.processingTasks, ...taskList.historyTasks].find((each) => each.id === id)
    // The list changes its records in place, and knows no job that still waits for its button.
    return task ? { ...task } : { id, extInstanceId: instanceIdOf(machine) }
  })

  const isRunning = computed(
    () =>
      !taskList.historyTasks.some(({ id }) => id === job.value?.id) &&
      !!job.value &&
      !!deviceManager.machine &&
      isWorking(deviceManager.machine),
  )
  const isPaused = computed(() => deviceManager.machine?.info.status === PROCESSING_EVENT.PAUSE_PROCESS)
  const isShown = computed(() => isRunning.value && !flags.hideMinimizedWindow)
  watch(
    isShown,
    (isMinimized) => {
      flags.isMinimized = isMinimized
    },
    { immediate: true },
  )

  return { job, isPaused, isShown }
}
