/*
 * Answers questions about the jobs of the connected machines and passes commands on to them. It
 * keeps no job itself: each call looks up the processing object on the device's extension, and a
 * machine without one yields undefined, false or no action. Two sources of status meet here, the
 * state of the processing object and the status the device reports, which is translated through a
 * map in the device's config. Deciding whether to resume a job combines both with the task list.
 */
import { computed } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { CheckType, type BaseProcessing } from '@/extension-framework'
import type { TaskListManager } from './task-list-manager'

type ProcessingObject = BaseProcessing

/** These tell the id of their job themselves. */
export const TELLS_TASK_ID = ['VR1', 'QX405', 'VR3', 'QX403', 'QX404', 'QX406', 'QX407', 'BZ1', 'HW2', 'NL1', 'HW3']
const { PAUSE_PROCESS, BEFORE_START, START_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT
/**
 * Typed to admit undefined, so a missing status can be looked up and is simply not busy.
 */
const BUSY: (string | undefined)[] = [PAUSE_PROCESS, BEFORE_START, START_PROCESS]

/** The jobs of all machines. */
export class ProcessStore {
  constructor(private readonly taskList: TaskListManager) {}

  private get machines() {
    // Devices without a processing object become an empty array, which flatMap drops.
    return Object.keys(services.deviceManager.data).flatMap((id) => this.getProcess(id) ?? [])
  }

  /**
   * The default is evaluated at each call, so leaving out the id, or passing undefined, means the
   * device that is current at that moment.
   */
  getProcess(instanceId = services.deviceManager.currentInstanceId): ProcessingObject | undefined {
    return services.deviceManager.getExt(instanceId)?.processing as ProcessingObject | undefined
  }
  addProcess(instanceId: string): ProcessingObject | undefined {
    return this.getProcess(instanceId)
  }
  removeProcess(instanceId: string): void {
    const process = this.getProcess(instanceId)
    if (!process?.shouldReserveProcess()) process?.destroy()
  }

  /**
   * Cached by Vue and worked out again only when reactive state it has read changes.
   */
  private readonly started = computed(() => this.hasStatus(START_PROCESS))
  private readonly cancelled = computed(() => this.hasStatus(CANCEL_PROCESS))
  private hasStatus(status: string): boolean {
    return this.machines.some(({ state }) => state.currentProcessStatus === status)
  }
  get isAnyProcessStarted(): boolean {
    return this.started.value
  }
  get isAnyProcessCanCelled(): boolean {
    return this.cancelled.value
  }

  /** In the words of the application. */
  getCurrentProcessStatus(instanceId: string): string | undefined {
    const ext = services.deviceManager.getExt(instanceId)
    const status = ext?.deviceInfo.currentStatus
    const map = ext?.config.process?.processingStateMap as Record<string, string> | undefined
    // Without a map the device's own word is returned, and a disconnect is never translated.
    if (!status || !map || !Object.keys(map).length || status === PROCESSING_EVENT.DISCONNECT) return status
    // A status the map lacks becomes undefined. With { WORK: START_PROCESS }, WORK counts as busy
    // in isInProcessing, but IDLE does not.
    return map[status]
  }

  isInProcessing(instanceId: string): boolean {
    const { measuring: isMeasuring } = (services.deviceManager.getExt(instanceId) ?? {}) as { measuring?: boolean }
    return !isMeasuring && BUSY.includes(this.getCurrentProcessStatus(instanceId))
  }

  /** After a restart: a job that the machine still works on. */
  shouldResumeProcessing(instanceId: string): { taskId: string; shouldResume: boolean } {
    const ext = services.deviceManager.getExt(instanceId)
    const process = this.getProcess(instanceId)
    const ownId = ext && TELLS_TASK_ID.includes(ext.id) ? ext.deviceInfo.taskId : undefined
    // The first non-empty id wins: the device's own, the process's, then the list's. String()
    // matters because ids are compared with === below, where the number 17 would not match '17'.
    const taskId = String(ownId || process?.taskId || this.lastTaskId(instanceId) || '')
    // Both sources must say BEFORE_START. Without a process the first is undefined, so the machine
    // does not count as waiting.
    const isWaiting = [process?.state.currentProcessStatus, this.getCurrentProcessStatus(instanceId)].every(
      (status) => status === BEFORE_START,
    )
    const isKnown = !!taskId && this.taskList.taskList.processingTasks.some(({ id }) => id === taskId)
    // A waiting job may resume without being in the list, since the list takes up a new job only
    // when it starts. The id is returned even when the answer is no, and may be ''.
    return { taskId, shouldResume: (isKnown || isWaiting) && this.isInProcessing(instanceId) }
  }

  /** Of machines that keep no id: they still work on what the list last sent them. */
  private lastTaskId(instanceId: string): string | undefined {
    const ext = services.deviceManager.getExt(instanceId)
    if (!ext || TELLS_TASK_ID.includes(ext.id) || !this.isInProcessing(instanceId)) return undefined
    // New jobs are put at the front of the list, so the first match is the latest one for this
    // serial number.
    return this.taskList.taskList.processingTasks.find(({ snCode }) => snCode === ext.deviceInfo.snCode)?.id
  }

  checkProcess(instanceId: string, isWalkBorder = false) {
    return this.getProcess(instanceId)?.checkProcess(isWalkBorder ? CheckType.WalkBoarder : CheckType.Process)
  }

  async exportGCodeFile(instanceId: string, onDone?: () => void): Promise<'success' | '' | 'fail'> {
    try {
      const { code = '' } = ((await this.getProcess(instanceId)?.calculateGCode(true)) ?? {}) as { code?: string }
      onDone?.()
      // Awaited inside the try, so that a rejected export ends in the catch as 'fail'. A result
      // other than true gives ''.
      return (await services.deviceManager.ext?.exportGcode(code)) === true ? 'success' : ''
    } catch (error) {
      appLogger.error('the program was not exported', error)
      return 'fail'
    } finally {
      onDone?.()
    }
  }

  canvasAvailableIdsMap() {
    // Takes no id, so this reads the current device.
    return this.getProcess()?.canvasAvailableIdsMap
  }
  getTaskId(instanceId: string): string | undefined {
    return this.getProcess(instanceId)?.taskId
  }
  isProcessAlive(instanceId: string): boolean {
    // Alive means that a task id is set; the status plays no part.
    return !!this.getTaskId(instanceId)
  }
  isShowCountTime(instanceId: string): boolean {
    // The double negation turns a missing process into false.
    return !!this.getProcess(instanceId)?.checkShowCountTime()
  }
  pauseTimer(instanceId: string): void {
    this.getProcess(instanceId)?.pauseTimer()
  }
  setStartTime(instanceId: string, time: number, taskId: string): void {
    this.getProcess(instanceId)?.setStartTime(time, taskId)
  }
  destroyProcessEvent(instanceId: string): void {
    this.getProcess(instanceId)?.destroyProcessingEvent()
  }

  // The list of jobs

  updateProcessInfo(task: Parameters<TaskListManager['updateProcessInfo']>[0]) {
    // The promise is handed back, so a caller can wait until the list has taken in the report.
    return this.taskList.updateProcessInfo(task)
  }
  updateTaskList(tempFileId: string, fileId: string) {
    return this.taskList.updateTaskList(tempFileId, fileId)
  }
}
