/*
 * Holds what an extension knows apart from the machine link: its configuration, the host's
 * contexts, the defaults of the forms and the state of the current job. Subclasses supply the call
 * table, the device record and the job data, and the methods here work through them. The walk
 * border and the task fields are long-lived objects whose setters merge into them instead of
 * replacing them. The query methods pick the parts of the job pages from the configuration, where
 * an entry may be a fixed part or a function that builds one.
 */
import { reactive } from 'vue'
import { PROCESSING_EVENT, WalkBorder } from '@/common/enums'
import { mergeWith } from 'es-toolkit'
import { ExtEmitter } from './ext-emitter'
import type { AppContext, DeviceApis, DeviceContext, HostContexts } from './host-types'
import type { ProcessTaskInfo } from './job-report'
import type { DeviceInfoRecord, ExtensionConfig, ProcessingModeItem, ProcessingTypeItem } from './types'

export interface WalkBorderParams {
  power: number
  speed: number
  mode?: string
  [field: string]: unknown
}

/** Configuration, contexts and the state of the job that an extension has sent. */
export abstract class BaseExt extends ExtEmitter {
  readonly version: string
  readonly appContext: AppContext
  readonly deviceContext: DeviceContext

  supportProcessingProgress = false
  ignoreStatusInProcessing: string[] = []
  hasCancelProcess = false
  isLearning = false
  latestDeviceMessageId = ''
  /** A job was sent and is followed. */
  hasUploadGcode = false
  /** The next job repeats the last one. */
  againProcess = false
  againProcessStartPoint = ''
  firstStartProcess = true
  createTime = ''
  processingModes: ProcessingModeItem[] = []
  processingTypes: ProcessingTypeItem[] = []
  /** Default values of the mode form, by mode. */
  deviceDataValues: Record<string, any> = {}
  /** Default values of an element, by processing type; may be a function. */
  elementDataValues: any
  canvasImgUrl = ''
  customData: any
  /** The processing data of the open project; the application attaches it. */
  dataSource: any = null
  currentProcessingData: ProcessTaskInfo | undefined
  /**
   * Hands the parameters back unchanged unless a model puts its own conversion here.
   */
  transformCurrentForGk: (params: any, id: string) => any = (params) => params

  /**
   * Must be changed in place: views that hold this reactive object would not notice another one.
   */
  private readonly walkBorder = reactive<WalkBorderParams>({ power: 3, speed: 160 })
  private readonly taskInfo: Record<string, any> = { totalTime: '' }
  private contentUpdater: any

  constructor(config: ExtensionConfig, { appContext, deviceContext }: HostContexts) {
    super(config)
    this.version = config.version ?? '1.0.0'
    this.appContext = appContext
    this.deviceContext = deviceContext
  }

  abstract apis: DeviceApis | null
  abstract get deviceInfo(): DeviceInfoRecord
  abstract get isScreenPrintLayerProcess(): boolean
  abstract dataParser: any

  get fileHelper(): any {
    return this.deviceContext.fileHelper
  }

  get taskManager(): any {
    return this.appContext.utils.taskManager
  }

  get useSocket(): boolean {
    return !!this.config.canUseSocket
  }

  get supportTaskId(): boolean {
    // Judged by what the machine has reported: any taskId counts, even an empty one.
    return this.deviceInfo.taskId !== undefined
  }

  get isSupportTaskId(): boolean {
    return this.supportTaskId
  }

  get walkBorderParams(): WalkBorderParams {
    return this.walkBorder
  }

  set walkBorderParams({ power, speed, mode }: WalkBorderParams) {
    // Power and speed are both overwritten, so both must be given. The mode stays when none is
    // passed: { power: 5, speed: 100 } keeps the earlier mode. Further fields are ignored.
    Object.assign(this.walkBorder, { power, speed }, mode && { mode })
  }

  get walkBorderConfig(): any {
    // Keyed by laser power as text: a power of 10 looks for '10' and falls back to the default
    // entry.
    const table = this.config.process.walkBorder ?? {}
    return table[String(this.deviceInfo.power)] ?? table.default
  }

  get taskDeviceInfo(): Record<string, any> {
    return this.taskInfo
  }

  set taskDeviceInfo(fields: Record<string, any>) {
    // Fields not named here keep their values, so a new total time leaves the rest of the task
    // alone.
    Object.assign(this.taskInfo, fields)
  }

  /** Updates of this extension's own package. */
  get updater(): any {
    const folder = `${this.deviceContext.appDataPath}/exts/${this.appContext.version}`
    // Created at the first read and then kept, so the folder of that first read stays in force.
    return (this.contentUpdater ??= new this.appContext.utils.updater({
      resId: this.config.extContentId,
      dest: folder,
    }))
  }

  /** More options for the canvas data of a job. */
  getCanvasDataConfig(_mode: string): Record<string, unknown> {
    // DeviceExt spreads these options last into its canvas request, so a model's values win over
    // the common ones.
    return {}
  }

  getProcessingSteps(..._about: unknown[]): unknown[] {
    return []
  }

  getProcessingTypes({ mode, imageType }: { mode?: string; imageType?: string } = {}): ProcessingTypeItem[] {
    // A filter left out lets every type pass, so a call without arguments answers a new list of
    // all types.
    return this.processingTypes.filter(
      (type) => (!mode || type.modes.includes(mode)) && (!imageType || type.imageType === imageType),
    )
  }

  killGcodeWorker(): Promise<unknown> {
    // The flag goes up before the host is told to stop, so the job data is already marked while
    // that call runs.
    if (this.dataParser) this.dataParser.stopFlag = true
    return this.deviceContext.qcm.killGcodeGenerate()
  }

  async stopWalkBorder(): Promise<unknown> {
    // The flag falls even without a connection; the call to the machine is then skipped and the
    // promise still resolves.
    if (this.dataParser) this.dataParser.isWalkBorder = false
    return this.apis?.stopWalkBorder?.()
  }

  setConfigs(data: unknown): Promise<unknown> {
    // Rejects where stopWalkBorder stays quiet. openFlameAlarm depends on it: without a connection
    // the alarm must not pass for switched on.
    return this.apis?.setConfigs?.(data) ?? Promise.reject(new Error('not connected'))
  }

  // Parts of the job pages that a model brings along.

  queryProcessingRightSideBarCom(status: string, arg?: unknown): any {
    const { rightSideBar = {}, layerOrderRightSideBar = {} } = this.config.process
    // For layer jobs the layer table's entries go over the plain ones of the same status. The
    // spread keeps the merge from replacing entries in the model's configuration.
    const table = this.isScreenPrintLayerProcess
      ? mergeWith({ ...rightSideBar }, layerOrderRightSideBar, () => undefined)
      : rightSideBar
    return typeof table[status] === 'function' ? table[status](arg) : rightSideBar[status]
  }

  queryProcessingHeaderCom(status: string): any {
    const table = this.config.process.inProcessingHeader ?? {}
    return typeof table === 'function' ? table(status, this.deviceInfo, false) : table[status]
  }

  queryProcessingContentCom(status: string): any {
    const table = this.config.process.inProcessingContent
    // Only a function can supply content; a configured table is not looked at and gives null.
    return typeof table === 'function' ? table(status, this.deviceInfo, false) : null
  }

  queryUploadRightSiderCom(arg?: unknown): any {
    const part = this.config.process.uploadRightSiderBar
    return typeof part === 'function' ? part(arg) : (part ?? '')
  }

  /** Whether a job state is worth a line in the task list. */
  get shouldHandleEvent(): string[] {
    const { START_PROCESS, PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS, DISCONNECT } = PROCESSING_EVENT
    return [START_PROCESS, PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS, DISCONNECT]
  }

  get defaultWalkBorderParams(): WalkBorderParams {
    // Built anew at each read and separate from the walk border state, whose speed starts at 160.
    return { mode: WalkBorder.RECT, power: 3, speed: 20 }
  }

  /** A job's files get a folder of their own; answers its id. */
  async genTaskIdApp(taskId?: string): Promise<string> {
    const { taskManager, deviceInfo } = this
    // The new task comes first because its gcode path is the target of the copy. A given taskId is
    // written to the temporary task, while the answer is the new task's id.
    const task = taskManager.createTask(this.id, deviceInfo.snCode)
    const source = taskManager.tempTask
    if (taskId) source.id = taskId
    await this.fileHelper.copy(source.gcode, task.gcode)
    return task.id
  }

  dispose(): void {
    // Subclasses call this last, so that events sent during their own clean-up still find
    // listeners.
    this.removeAllListeners()
  }
}
