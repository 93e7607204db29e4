import type { DeviceExt } from '../core/device-ext'

/** The files of one job, as the task manager names them. */
export interface TaskPaths {
  id: string
  gcodePath: string
  borderPath: string
  headPath: string
  tailPath: string
  previewPath: string
  nl1PreviewGCodePath: string
  tarPath: string
  [name: string]: string
}

export interface JobAbout {
  /** The job that is repeated; its files are the source. */
  taskId: string
  usesPreviewGCode: boolean
  isReliefProcess: boolean
}

const WITH_HEAD_AND_TAIL = ['TK1', 'TK2', 'TK3']
const WITH_RELIEF = ['VR3', 'QX403', 'QX404', 'QX406', 'QX407']
const WITH_BORDER_TEXT = ['VR1', 'QX405', ...WITH_RELIEF]

/** Gathers in the folder of a new task what later steps need of the job that is being sent. */
export class TaskFiles {
  constructor(
    private readonly ext: DeviceExt,
    private readonly about: JobAbout,
  ) {}

  private get source(): TaskPaths {
    const paths = this.ext.taskManager.tempTask
    if (this.about.taskId) paths.id = this.about.taskId
    return paths
  }

  private async copy(source: string, target: string): Promise<boolean> {
    const { fileHelper } = this.ext
    if (!source || !(await fileHelper.exists(source))) return false
    await fileHelper.copy(source, target)
    return true
  }

  /** A job can do without these. */
  private async copyOptional(target: TaskPaths, names: string[]): Promise<void> {
    for (const name of names)
      await this.copy(this.source[name], target[name]).catch((error) =>
        this.ext.logError(`a file of the task was not copied: ${name}`, error),
      )
  }

  async copyWalkBorderGCode(target: TaskPaths): Promise<void> {
    if (this.ext.id === 'NL3') return
    if (await this.copy(this.source.borderPath, target.borderPath)) await this.checkVR1BorderExists(target)
  }

  /** These models frame from a text that they hold. */
  async checkVR1BorderExists(target: TaskPaths): Promise<void> {
    const ext = this.ext as DeviceExt & { walkBorderGcode?: string; updateWalkBorderGcode?(text: string): void }
    if (!WITH_BORDER_TEXT.includes(ext.id) || ext.walkBorderGcode) return
    try {
      ext.updateWalkBorderGcode?.(await ext.fileHelper.read2Str(target.borderPath))
    } catch (error) {
      ext.logError('the framing of the task could not be read', error)
    }
  }

  async copyPreviewGCode(target: TaskPaths): Promise<void> {
    if (this.about.usesPreviewGCode) await this.copyOptional(target, ['nl1PreviewGCodePath'])
  }

  async copyHeadAndTailCode(target: TaskPaths): Promise<void> {
    if (this.about.taskId && WITH_HEAD_AND_TAIL.includes(this.ext.id))
      await this.copyOptional(target, ['headPath', 'tailPath'])
  }

  async copyTarAndPreviewSource(target: TaskPaths): Promise<void> {
    if (this.ext.id === 'VR3') await this.copyOptional(target, ['tarPath', 'previewPath'])
  }

  async copyReliefPreview(target: TaskPaths): Promise<void> {
    const { ext, about } = this
    if (!about.isReliefProcess || !WITH_RELIEF.includes(ext.id)) return
    const { snResourcePath } = ext as { snResourcePath?: { previewPath: string } }
    const source = about.taskId
      ? this.source.previewPath
      : `${ext.deviceContext.appDataPath}/${snResourcePath?.previewPath}`
    try {
      await this.copy(source, target.previewPath)
    } catch (error) {
      ext.logError('the relief picture of the task was not copied', error)
    }
  }
}

/** Gives a job with all its programs a folder of its own; answers its id. */
export async function copyJobToNewTask(ext: DeviceExt): Promise<string> {
  const { taskManager, util, deviceInfo, segmentedProcess } = ext
  const previous: TaskPaths = taskManager.getTask(deviceInfo.snCode)
  const task: TaskPaths = taskManager.createTask(ext.id, deviceInfo.snCode)
  const source: TaskPaths = ext.againProcess ? previous : taskManager.tempTask
  if (segmentedProcess.isScreenPrint) await segmentedProcess.beforeGenTaskId(previous, task)
  else await ext.fileHelper.copy(source.gcodePath, task.gcodePath)
  for (const name of ['borderPath', 'previewPath']) await util.copyFileIfExists(source[name], task[name])
  for (const name of ['headPath', 'tailPath']) await util.copyFileIfExists(previous[name], task[name])
  return task.id
}
