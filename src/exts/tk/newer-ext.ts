import { PROCESS_START_POINT, PROCESSING_MODE } from '@lathmere/common'
import { guard, type BaseEvents, type DeviceError, type HostContexts } from '@lathmere/framework'
import { tkGuard } from './checks'
import { LASER_POWER, LOCATE_MODE } from './constants'
import { TkEvents } from './events'
import { TkExt } from './ext'
import type { TkModel } from './model'
import type { Point } from './process-settings'
import { frameFits, MESH_SIZE, ORIGINS, PRINTED_SIZE, readOrigins, updatePrintArea } from './screen-print'
import { NEWER_SCREENS } from './screens'

/** Milliseconds that a framing may take to arrive. */
const FRAMING_LIMIT = 5000
const FLAME_ALARM = { LOW: 2, OFF: 3 }
/** Too weak to set anything on fire. */
const HARMLESS_HEADS = [0, 2, 3]

export class NewerTkEvents extends TkEvents {
  declare protected readonly ext: NewerTkExt

  protected override async readState(): Promise<void> {
    const origins = readOrigins()
    if (origins) this.ext.deviceInfo = { [ORIGINS]: origins }
  }

  override onDeviceValueChange(...about: Parameters<BaseEvents['onDeviceValueChange']>): void {
    const { nextData, prevData }: { nextData: any; prevData: any } = about[0]
    if (nextData.mode === PROCESSING_MODE.SCREEN_PRINT && nextData.meshSize !== prevData.meshSize)
      updatePrintArea(this.ext)
    super.onDeviceValueChange(...about)
  }
}

/** The later machines watch for flames, can start at their origin and hold a printing screen. */
export abstract class NewerTkExt extends TkExt {
  protected readonly lastVersionWithoutSocket = '40.31.005'
  override readonly hasOriginButton = true
  /** The program of the last framing, which may be sent again. */
  protected lastFraming = ''

  constructor(model: TkModel, contexts: HostContexts, platform?: string) {
    const canvasPluginMap = {
      [PROCESSING_MODE.SCREEN_PRINT]: { update: ({ ext }: { ext: unknown }) => updatePrintArea(ext as NewerTkExt) },
    }
    super({ canvasPluginMap, ...model }, contexts, platform)
    this.uiApp = NEWER_SCREENS
    this.pageViewConfig.previewHeaderNoticeContent = 'device.process.air_assist_set_tip_for_40w'
  }

  protected override createEvents(): TkEvents {
    return new NewerTkEvents(this)
  }

  /** A repeated job starts where it did the first time. */
  override get isAbsoluteLocation(): boolean {
    if (!this.againProcess || !this.againProcessStartPoint) return super.isAbsoluteLocation
    return this.againProcessStartPoint === PROCESS_START_POINT.ABSOLUTE
  }

  override updateDeviceInfo(info: Parameters<TkExt['updateDeviceInfo']>[0]): void {
    super.updateDeviceInfo(info)
    this.pageViewConfig.isPreviewHeaderNoticeShow.value = Number(this.deviceInfo.power) === LASER_POWER.FORTY
  }

  override async startWalkBorder(program: string): Promise<void> {
    this.lastFraming = program
    await this.motion.frame(program, FRAMING_LIMIT)
  }

  protected override onFault(error?: DeviceError): void {
    super.onFault(error)
    this.extInfo = { originCalibrationModalVisible: false }
  }

  override queryUploadRightSiderCom(): unknown {
    if (!this.isAbsoluteLocation || !this.deviceInfo.backToOrigin) return ''
    return this.config.process.uploadRightSiderBar ?? {}
  }

  /** May the way of positioning be changed now? */
  canSwitchLocationMode(): boolean {
    return true
  }

  // Flames

  override checkIsFlameAlarmOpen(): boolean {
    return this.deviceInfo.flameAlarmSensitivity !== FLAME_ALARM.OFF
  }

  override checkIsFlammability(): boolean {
    if (HARMLESS_HEADS.includes(Number(this.deviceInfo.power)) || this.extInfo.laserHeadNotDetected) return false
    return super.checkIsFlammability()
  }

  override async openFlameAlarm(): Promise<void> {
    await this.apis!.setFlameAlarmSensitivity(this.convertParams(`N${FLAME_ALARM.LOW}`, 'M309'))
    this.updateDeviceInfo({ flameAlarmSensitivity: FLAME_ALARM.LOW })
    this.message.success('app_v2_2.fire_detection_enabled')
  }

  // Screen printing

  get meshSize(): number {
    return this.dataSource?.currentModeData?.meshSize ?? MESH_SIZE.MESH_SIZE_BIG
  }

  get originCalibrationKey(): string {
    const { snCode, power, gMode } = this.deviceInfo
    return [snCode, power, gMode, this.meshSize].join('')
  }

  /** Opens the calibration by the caller's continuation, once nothing stands in its way. */
  originCalibration(_open?: () => unknown): void {}

  /** From the point that was aimed at to the one that the beam reaches. */
  handleOriginCalibrationData(point?: Partial<Point>): Point {
    const { gMode, isRedLight, power, redCrossOffsetX = 0, redCrossOffsetY = 0 } = this.deviceInfo
    const { x = 0, y = 0 } = point ?? this.deviceInfo[ORIGINS]?.[this.originCalibrationKey] ?? {}
    if (gMode === LOCATE_MODE.LOW_LIGHT) return { x, y }
    const head = this.config.process.powerMapOffset[String(power)] ?? { x: 0, y: 0 }
    const cross = isRedLight ? { x: 0, y: 0 } : { x: redCrossOffsetX, y: redCrossOffsetY }
    return { x: x - head.x - cross.x, y: y - head.y - cross.y }
  }

  /** True when the screen lies within the work area, in spite of its name. */
  isExceedsArea(point?: Partial<Point>): boolean {
    const { current } = this.getCurrentArea(this.processingMode)
    return frameFits(this.handleOriginCalibrationData(point), PRINTED_SIZE[this.meshSize], current)
  }
}

guard(NewerTkExt, 'openFlameAlarm', tkGuard(['connect']))
guard(
  NewerTkExt,
  'canSwitchLocationMode',
  tkGuard(['connect', 'waiting', 'processing', 'paused', 'isWorking'], 'callbacks'),
)
guard(NewerTkExt, 'originCalibration', tkGuard(['connect', 'isWorking'], 'callbacks'))
