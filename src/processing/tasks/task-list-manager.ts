import { appLogger } from '@/app/log/app-logger'
import { reactive } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { createInterval, sleep, type Timer } from '@/common/timing'
import { isEndedBy, mergeReport, type TaskManager, type TaskRecord } from './task-manager'

const RUNNING: (string | undefined)[] = [
  PROCESSING_EVENT.START_PROCESS,
  PROCESSING_EVENT.DISCONNECT,
  PROCESSING_EVENT.PAUSE_PROCESS,
]
const ENDED: (string | undefined)[] = [PROCESSING_EVENT.CANCEL_PROCESS, PROCESSING_EVENT.FINISH_PROCESS]
const LOST_AFTER = 30 * 60_000
const DAY_MS = 24 * 60 * 60_000

/** The jobs of all machines: those that run, and the last ones that have ended. */
export class TaskListManager {
  readonly MAX_HISTORY_TASKS = 20
  readonly taskList = reactive({ processingTasks: [] as TaskRecord[], historyTasks: [] as TaskRecord[] })
  /** State that the window over the pages shares with the job pages. */
  readonly flags = reactive({
    hideMinimizedWindow: false,
    isMinimized: false,
    enabledAutoJump: true,
    triggerAutoJump: false,
  })
  private processing: TaskRecord[] = []
  private history: TaskRecord[] = []
  private readonly timer: Timer = createInterval(() => void this.shouldAutoMoveTaskToHistory(), 10_000)
  /** The page may stay open for weeks. */
  private readonly cleaning: Timer = createInterval(() => void this.removeForgottenTasks(), DAY_MS)

  constructor(private readonly taskManager: TaskManager) {}

  async start(): Promise<void> {
    this.timer.start()
    this.cleaning.start()
    await this.updateTask()
    await this.removeForgottenTasks()
  }

  clearInterval(): void {
    this.timer.stop()
    this.cleaning.stop()
  }

  private async removeForgottenTasks(): Promise<void> {
    try {
      await this.taskManager.removeForgottenTasks()
    } catch (error) {
      appLogger.warn('old tasks were not removed', error)
    }
  }

  checkCurrentStatus({ currentStatus, manualSet }: TaskRecord): boolean {
    return RUNNING.includes(currentStatus) && manualSet === false
  }

  async updateTask(list?: TaskRecord[]): Promise<void> {
    for (const task of list ?? (await this.taskManager.readTaskList()))
      (this.checkCurrentStatus(task) ? this.processing : this.history).push(task)
    this.publish()
  }

  private publish(): void {
    this.taskList.processingTasks = [...this.processing]
    this.taskList.historyTasks = this.history.slice(0, this.MAX_HISTORY_TASKS)
  }

  /** Takes a report of a job. Progress alone changes no file: there are ten a second. */
  async updateProcessInfo(report: TaskRecord): Promise<void> {
    if (report.finishTime) report = { ...report, finishedAt: Date.now() }
    const running = this.processing.find(({ id }) => id === report.id) ?? this.takeBack(report)
    if (running) {
      const before = running.currentStatus
      const { currentStatus, cannotReconnect } = mergeReport(running, report)
      const isLost = currentStatus === PROCESSING_EVENT.DISCONNECT && cannotReconnect
      if (ENDED.includes(currentStatus) || isLost) {
        // The machine's last word on the time may still come.
        if (currentStatus === PROCESSING_EVENT.FINISH_PROCESS) await sleep(300)
        this.shelve(running)
      }
      if (currentStatus !== before)
        void this.taskManager
          .updateTask({ ...running })
          .catch((error) => appLogger.error('the task was not kept', error))
    } else if (
      report.currentStatus === PROCESSING_EVENT.START_PROCESS &&
      !this.history.some(({ id }) => id === report.id)
    ) {
      for (const task of this.processing.filter((each) => isEndedBy(report, each))) this.shelve(task)
      this.processing.unshift({ ...report })
      void this.taskManager.updateTask(report).catch((error) => appLogger.error('the task was not kept', error))
    }
    this.publish()
  }

  /** A job that was given up goes on as soon as its machine is back and speaks of it. */
  private takeBack({ id, currentStatus }: TaskRecord): TaskRecord | undefined {
    if (!currentStatus || currentStatus === PROCESSING_EVENT.DISCONNECT) return undefined
    const lost = this.history.find((task) => task.id === id && task.currentStatus === PROCESSING_EVENT.DISCONNECT)
    if (!lost) return undefined
    lost.manualSet = false
    this.history = this.history.filter((task) => task !== lost)
    this.processing.unshift(lost)
    return lost
  }

  private shelve(task: TaskRecord): void {
    const index = this.processing.indexOf(task)
    if (index < 0) return
    this.processing.splice(index, 1)
    this.history = [task, ...this.history.slice(0, this.MAX_HISTORY_TASKS - 1)]
  }

  async moveTaskToHistory(id: string): Promise<void> {
    const task = this.processing.find((running) => running.id === id)
    if (task) {
      task.manualSet = true
      this.shelve(task)
      this.publish()
    }
    await this.taskManager.changeTaskList((list) => {
      const stored = list.find((record) => record.id === id)
      if (stored) stored.manualSet = true
    })
  }

  /** A machine that has been away for half an hour has lost its job. */
  async shouldAutoMoveTaskToHistory(): Promise<void> {
    for (const { id, currentStatus, finishedAt } of [...this.processing]) {
      if (currentStatus !== PROCESSING_EVENT.DISCONNECT || !finishedAt || Date.now() - finishedAt < LOST_AFTER) continue
      await this.moveTaskToHistory(id)
    }
  }

  /** A project that was saved for the first time has a file id now. */
  async updateTaskList(tempFileId: string, fileId: string): Promise<void> {
    const rename = (task: TaskRecord) => {
      if (task.filePath?.split('_')[0] === tempFileId) task.filePath = `${tempFileId}_${fileId}`
    }
    this.processing.forEach(rename)
    this.history.forEach(rename)
    this.publish()
    await this.taskManager.changeTaskList((list) => list.forEach(rename))
  }

  async getTaskById(id: string): Promise<TaskRecord | undefined> {
    return (await this.taskManager.readTaskList()).find((task) => task.id === id)
  }

  /** What the machine of this serial number works on, as far as the list knows. */
  async getRunning(snCode: string): Promise<TaskRecord | undefined> {
    const last = await this.getLast(snCode)
    return last && this.checkCurrentStatus(last) ? last : undefined
  }

  /** What the machine of this serial number began last. */
  async getLast(snCode: string): Promise<TaskRecord | undefined> {
    return (await this.taskManager.readTaskList()).find((task) => task.snCode === snCode)
  }

  async leaveLast(snCode: string): Promise<void> {
    const task = await this.getLast(snCode)
    if (task) await this.moveTaskToHistory(task.id)
  }

  async getValueByTaskId<K extends keyof TaskRecord>(id: string, key: K): Promise<TaskRecord[K] | null> {
    return (await this.getTaskById(id))?.[key] ?? null
  }
}
