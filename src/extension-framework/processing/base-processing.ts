import { reactive } from 'vue'
import { SYSTEM_EVENT } from '@/common/enums'
import { isFramingState } from '@/common/device-status'
import { raceWithTimeout } from '@/common/timing'
import type { DeviceExt } from '../core/device-ext'
import type { DeviceInfoRecord } from '../core/types'
import { checkDistances, DeviceDistanceCheckError, DISTANCE_MESSAGES } from './distance-checks'
import { MultiProcess } from './multi-process'
import { untilDisconnect } from './until-disconnect'

/** What a preparation is for. */
export const CheckType = { Process: 'process', WalkBoarder: 'walkBoarder', ExportGCode: 'exportGCode' } as const
export type CheckType = (typeof CheckType)[keyof typeof CheckType]

export interface CheckOutcome {
  checkStatus: boolean
  /** Text key of what is wrong, when the user has not been told yet. */
  msg: string
}

const PREPARATION_LIMIT = 120_000
const STOP_LIMIT = 3000

/** The processing object of an extension: the job's road with its preparation and the framing. */
export class BaseProcessing extends MultiProcess {
  /** What the machine does, in its own words. */
  readonly device = reactive({ walkBorderTipModalVisible: false, isFrameMode: false, currentStatus: 'IDLE' })
  /** Elements of the prepared job, by canvas. */
  readonly canvasAvailableIdsMap = new Map<string, string[]>()
  private preparation = 0

  constructor(ext: DeviceExt) {
    super(ext)
    ext.on(SYSTEM_EVENT.UPDATE_WALK_BORDER_TIP_MODAL_VISIBLE, this.updateTip)
    ext.on(SYSTEM_EVENT.UPDATE_DEVICE_INFO, this.updateDevice)
  }

  private readonly updateTip = (isVisible: boolean) => (this.device.walkBorderTipModalVisible = isVisible)
  private readonly updateDevice = ({ currentStatus }: DeviceInfoRecord) => {
    this.device.currentStatus = currentStatus ?? this.device.currentStatus
    this.device.isFrameMode = isFramingState(currentStatus)
  }

  destroyDeviceStateEvent(): void {
    this.ext.off(SYSTEM_EVENT.UPDATE_WALK_BORDER_TIP_MODAL_VISIBLE, this.updateTip)
    this.ext.off(SYSTEM_EVENT.UPDATE_DEVICE_INFO, this.updateDevice)
  }

  // Preparation

  /** Makes a job or a framing ready from the canvas. A newer preparation takes the place of one that still runs. */
  async checkProcess(type: CheckType): Promise<CheckOutcome> {
    const { ext } = this
    if (!ext.instanceId || !ext.deviceInfo.snCode)
      return { checkStatus: false, msg: 'device.status.please_connect_device' }
    const token = ++this.preparation
    const isCurrent = () => token === this.preparation
    if (ext.dataParser) ext.dataParser.stopFlag = true
    const refused = { checkStatus: false, msg: '' }
    try {
      await raceWithTimeout(this.prepare(type, isCurrent), PREPARATION_LIMIT)
    } catch (error) {
      ext.logError('the job was not prepared', error)
      if (!isCurrent()) return refused
      this.preparation++
      if (ext.dataParser) ext.dataParser.stopFlag = true
      // An export tells its own failures.
      if (type !== CheckType.ExportGCode) ext.message.error('device.process.gcode_upload_fail')
      return refused
    }
    // An export has checks of its own, which must not ask twice.
    if (type !== CheckType.Process) return { checkStatus: true, msg: '' }
    // The model's checks may take as long as the user likes; they tell themselves why they refuse.
    this.mayEnter = isCurrent
    try {
      await ext.intoProcessing()
      return { checkStatus: true, msg: '' }
    } catch (error) {
      ext.logInfo('the job was refused', error)
      return refused
    }
  }

  private async prepare(type: CheckType, isCurrent: () => boolean): Promise<void> {
    const { ext } = this
    const { dataSource } = ext
    if (!dataSource) throw new Error('no processing data')
    this.canvasAvailableIdsMap.clear()
    dataSource.isMaterialGCodeGenerate = false
    const canvasData = await ext.getCanvasData()
    const goOn = () => {
      if (!isCurrent()) throw new Error('another preparation has begun')
    }
    goOn()
    this.canvasAvailableIdsMap.set(
      dataSource.canvasId,
      canvasData.map(({ id }: { id: string }) => id),
    )
    await ext.parseData({ isWalkBorder: type === CheckType.WalkBoarder, canvasData })
    goOn()
  }
  private mayEnter: () => boolean = () => true

  override async intoProcessing(): Promise<void> {
    if (this.mayEnter()) await super.intoProcessing()
  }

  checkDeviceLength(): CheckOutcome {
    const { ext } = this
    try {
      checkDistances(ext.id, ext.processingMode, ext.dataSource?.currentModeData)
      return { checkStatus: true, msg: '' }
    } catch (error) {
      if (error instanceof DeviceDistanceCheckError)
        return { checkStatus: false, msg: DISTANCE_MESSAGES[error.errorType] }
      ext.logError('未知错误', error)
      return { checkStatus: false, msg: '' }
    }
  }

  // Framing

  /** Traces the job's outline on the material. */
  async walkBorder(taskId?: string, onlyGenerates = false): Promise<void> {
    const { ext } = this
    if (ext.deviceInfo.connected && isFramingState(ext.deviceInfo.currentStatus)) await ext.stopWalkBorder()
    await this.frame('startWalkBorder', taskId, onlyGenerates)
  }

  async replaceWalkBorder(taskId?: string): Promise<void> {
    await this.frame('replaceWalkBorder', taskId)
  }

  private async frame(action: string, taskId?: string, onlyGenerates = false): Promise<void> {
    const ext = this.ext as any
    if (!ext.dataParser) return
    const reply = await ext.gcodeBuilder.walkBorderGcode()
    if (reply?.code) throw new Error(`the framing could not be made: ${reply.code} ${reply.msg ?? ''}`)
    if (onlyGenerates) return
    const paths = ext.taskManager.tempTask
    if (taskId) paths.id = taskId
    const text = await ext.fileHelper.readGcode(paths.borderPath)
    if (!text) throw new Error('the framing program is missing')
    await untilDisconnect(ext, ext[action](text), 'disConnect')
  }

  async stopWalkBorder(): Promise<void> {
    const ext = this.ext as any
    try {
      await raceWithTimeout(ext.stopWalkBorder(), STOP_LIMIT)
    } catch (error) {
      ext.logError('framing was not stopped in time', error)
    } finally {
      if (ext.id !== 'NL1' && ext.id !== 'NL3') ext.changeWalkBorderModal?.(false)
    }
  }

  dispose(): void {
    this.destroyDeviceStateEvent()
    this.destroy()
  }
}
