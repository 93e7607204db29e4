import { PROCESSING_EVENT } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'

/** A job in the list of tasks. Times: `totalTime` in seconds, `timeUse` in milliseconds. */
export interface TaskRecord {
  id: string
  currentStatus?: string
  fileName?: string
  deviceName?: string
  snCode?: string
  extInstanceId?: string
  projectId?: string
  /** The project's temporary id and its file id, joined by "_". */
  filePath?: string
  imgUrl?: string
  hasLaserElement?: boolean
  processingMode?: string
  processStartPoint?: string
  totalTime?: number
  totalTaskTime?: number
  isReliefProcess?: boolean
  timeUse?: number
  countTime?: boolean
  finishTime?: string
  /** `finishTime` as a number: its text is written for people. */
  finishedAt?: number
  cannotReconnect?: boolean
  manualSet?: boolean
}

interface TaskFiles {
  writeJSON(path: string, value: unknown): Promise<unknown>
  readdirSync(path: string): unknown
  removeSync(path: string): Promise<unknown>
  readText(path: string): Promise<string>
  exists(path: string): Promise<boolean>
}

const LIST_FILE = 'task/currentAndHistoryTask.json'
const MAX_ENDED = 20
const MAY_WAIT = 24 * 60 * 60 * 1000
/** A task's id ends with its time. */
const sentAt = (id: string) => Number(id.split('_').at(-1)) || 0
const isOver = ({ currentStatus, manualSet }: TaskRecord) =>
  manualSet || currentStatus === PROCESSING_EVENT.CANCEL_PROCESS || currentStatus === PROCESSING_EVENT.FINISH_PROCESS
/** Whether a job has ended, heard or not, because its machine has begun another one. */
export const isEndedBy = ({ snCode }: TaskRecord, task: TaskRecord) =>
  !!snCode && task.snCode === snCode && !isOver(task)
const isEmpty = (value: unknown) => value === undefined || value === null || value === '' || value === 0

/** A report as it changes what is known: nothing known is forgotten. */
export function mergeReport(stored: TaskRecord, report: Partial<TaskRecord>): TaskRecord {
  const news = Object.entries(report).filter(([, value]) => !isEmpty(value))
  return Object.assign(stored, Object.fromEntries(news))
}

/** The platforms that may have made a task's folder. */
const PLATFORMS = ['phone', 'pad']

/** Owns the folders of the jobs that were sent, and the file that lists them. */
export class TaskManager {
  private lastChange: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly files: TaskFiles,
    private readonly root: () => string,
    /** Ids of tasks whose files are needed, whatever the list says. */
    private readonly findUsed: () => readonly string[] = () => [],
  ) {}

  // The list

  /** Nothing when the file is damaged. One that can't be read just now must not count as such. */
  private async readStored(): Promise<TaskRecord[] | undefined> {
    const path = `${this.root()}/${LIST_FILE}`
    if (!(await this.files.exists(path))) return []
    const text = await this.files.readText(path)
    try {
      const list = JSON.parse(text)
      return Array.isArray(list) ? list : undefined
    } catch {
      return undefined
    }
  }

  async readTaskList(): Promise<TaskRecord[]> {
    await this.lastChange
    return (await this.readStored().catch(() => undefined)) ?? []
  }

  /**
   * Makes one change after the other: each reads what the last one wrote. Tasks that are over lose their pictures: those
   * of photos take a megabyte each.
   */
  changeTaskList(change: (list: TaskRecord[]) => void): Promise<void> {
    const next = this.lastChange.then(async () => {
      const list = (await this.readStored()) ?? []
      change(list)
      for (const task of list.filter(isOver)) delete task.imgUrl
      await this.files.writeJSON(LIST_FILE, list)
    })
    this.lastChange = next.catch(() => undefined)
    return next
  }

  async updateTask(report: TaskRecord): Promise<void> {
    let isNew = false
    let left: TaskRecord | undefined
    let over: TaskRecord[] = []
    await this.changeTaskList((list) => {
      const stored = list.find(({ id }) => id === report.id)
      isNew = !stored && report.currentStatus === PROCESSING_EVENT.START_PROCESS
      if (stored) {
        const { imgUrl: _picture, totalTime, ...news } = report
        const isGivenUp = news.cannotReconnect ?? stored.cannotReconnect
        if (isGivenUp && news.currentStatus === PROCESSING_EVENT.DISCONNECT) news.manualSet = true
        mergeReport(stored, { ...news, ...(!(stored.totalTime! > 0) && { totalTime }) })
        stored.imgUrl ??= report.imgUrl
      } else if (isNew) {
        for (const task of list) if (isEndedBy(report, task)) task.manualSet = true
        list.unshift({ ...report })
      }
      const ended = list.filter(isOver)
      if (ended.length > MAX_ENDED) [left] = list.splice(list.indexOf(ended[ended.length - 1]), 1)
      over = list.filter((task) => isOver(task) && task !== list.find(({ snCode }) => snCode === task.snCode))
    })
    try {
      if (left && !this.findUsed().includes(left.id)) await this.files.removeSync(this.folderOf(left.id))
      if (isNew) for (const { id } of over) await this.removePrograms(id)
    } catch (error) {
      appLogger.warn('files of old tasks were not removed', error)
    }
  }

  // Folders

  isTaskDir(name: string): boolean {
    const parts = name.split('_')
    return parts.length === 4 && PLATFORMS.includes(parts[0])
  }

  async getLocalTaskDirs(): Promise<string[]> {
    return (await this.namesIn(`${this.root()}/task`)).filter((name) => this.isTaskDir(name))
  }

  private folderOf(id: string): string {
    return `${this.root()}/task/${id}`
  }

  /**
   * Only the last job of a machine can be sent again. By its record an older one is still known as sent from here: some
   * machines repeat it by themselves, and then it can be ended.
   */
  private async removePrograms(id: string): Promise<void> {
    const folder = this.folderOf(id)
    if (this.findUsed().includes(id) || !(await this.files.exists(folder))) return
    for (const name of await this.namesIn(folder))
      if (name !== 'job.json') await this.files.removeSync(`${folder}/${name}`)
  }

  private async namesIn(folder: string): Promise<string[]> {
    const entries = (await this.files.readdirSync(folder)) as (string | { name: string })[]
    return entries.map((entry) => (typeof entry === 'string' ? entry : entry.name))
  }

  /**
   * Drops the folders of jobs that the list no longer knows; never when the list could not be read. What was sent
   * lately may still wait at its machine, and is listed when it begins.
   */
  async removeForgottenTasks(): Promise<void> {
    const list = await this.readStored()
    if (!list) return
    const known = new Set([...list.map(({ id }) => id), ...this.findUsed()])
    for (const name of await this.getLocalTaskDirs())
      if (!known.has(name) && Date.now() - sentAt(name) > MAY_WAIT) await this.files.removeSync(this.folderOf(name))
  }
}
