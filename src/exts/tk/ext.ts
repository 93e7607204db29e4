import { compareVersion, PROCESS_START_POINT, PROCESSING_MODE, SYSTEM_EVENT } from '@lathmere/common'
import {
  DeviceExt,
  type BaseEvents,
  type DeviceError,
  type DeviceInfoRecord,
  type HostContexts,
  type ProcessingArea,
  type ProcessingTypeItem,
  type WalkBorderParams,
} from '@lathmere/framework'
import { QForm } from '@lathmere/kit'
import { tkConfig, type TkConfig } from './config'
import type { TkModel } from './model'
import { LOCATE_MODE, RED_DOT_HEAD } from './constants'
import { TkEvents } from './events'
import { TkFirmware } from './firmware'
import { TkGcodeBuilder } from './gcode-builder'
import { TkMotion, type MoveRequest } from './motion'
import type { LowLightEntry } from './process-settings'
import { TkProcessing } from './processing'
import { readStatusWord, settledState, type StatusEffect, type StatusFlags } from './status'
import { TK_SCREENS } from './screens'
import { TkTransport, type UploadRequest } from './transport'

const FIRST_LOW_LIGHT = 3

/** An open-frame engraver with heads that can be changed, on the network or on a cable. */
export abstract class TkExt extends DeviceExt {
  declare config: TkConfig

  /** Where the user has left the controls of the head: mm/s, percent and millimetres. */
  readonly settingParams = { moveSpeed: 50, lightPower: FIRST_LOW_LIGHT, distance: 20 }
  readonly previewDataSettings = {
    /** Which of nine points of the job's box the head stands on, by rows from the top left. */
    startPointId: 0,
    /** Tenths of a percent, as last sent. */
    lowLightPower: 0,
    lowLightOpen: false,
    /** A framing is made or runs, up to the next job. */
    isWalkBorder: false,
    isMovingLaserHead: false,
  }
  /** Parts of forms that the application builds for every model. */
  readonly componentsApp = { QForm }
  readonly flags: StatusFlags = { stopRequested: false, errorSeen: false, isStreaming: false }
  readonly motion = new TkMotion(this)
  readonly transport = new TkTransport(this)

  constructor({ offer, ...model }: TkModel, contexts: HostContexts, platform?: string) {
    super(tkConfig(model, contexts.appContext), contexts, platform)
    this.supportProcessingProgress = true
    this.uiApp = TK_SCREENS
    this.processingModes = offer.modes
    this.processingTypes = offer.types
    this.deviceDataValues = structuredClone(offer.formDefaults)
    this.elementDataValues = offer.elementDefaults
    this.events = this.createEvents()
    this.gcodeBuilder = new TkGcodeBuilder(this)
    this.firmware = new TkFirmware(this)
    this.processing.dispose()
    this.processing = new TkProcessing(this)
    this.pageViewConfig.isPreviewWalkBorderButtonShow = true
  }

  protected createEvents(): BaseEvents {
    return new TkEvents(this)
  }

  // The model

  /** Firmware up to this version says nothing by itself. */
  protected abstract readonly lastVersionWithoutSocket: string
  /** Whether the machine says when the head has arrived. */
  get confirmsMoves(): boolean {
    return true
  }

  /** Whether the cable's way of working must be left before a job is stopped. */
  readonly leavesModeOnStop: boolean = false

  /** Whether the head can be sent to the origin by hand. */
  readonly hasOriginButton: boolean = false

  /** A safety key is missing. */
  get lacksKey(): boolean {
    return false
  }

  override get useSocket(): boolean {
    return compareVersion(this.deviceInfo.version, this.lastVersionWithoutSocket) > 0
  }

  get isWifiConnect(): boolean {
    return this.connectType === 'WIFI'
  }

  /** The job starts at the machine's origin, not where the head stands. */
  get isAbsoluteLocation(): boolean {
    return this.dataSource?.currentModeData?.processStartPoint === PROCESS_START_POINT.ABSOLUTE
  }

  private get locateMode(): number {
    const { isRedLight, gMode = LOCATE_MODE.RED_CROSS } = this.deviceInfo
    return isRedLight ? LOCATE_MODE.RED_DOT : gMode
  }

  override get processingAreaKey(): string {
    return `${this.locateMode}${this.deviceInfo.power ?? 0}`
  }

  /** The work areas of all modes with the head that is fitted. */
  get getProcessingArea(): { base: ProcessingArea; data: ProcessingArea[] } {
    const areas = this.processingModes.map(({ value }) => {
      const area = this.processingArea.data.find(({ key }) => key === value + this.processingAreaKey)
      return area && { ...area, key: value }
    })
    return { base: this.baseProcessingArea, data: areas.filter((area) => !!area) }
  }

  override getProcessingTypes(filter?: { mode?: string; imageType?: string }): ProcessingTypeItem[] {
    const power = Number(this.deviceInfo.power)
    return super.getProcessingTypes(filter).filter(({ ignorePower }) => !ignorePower?.includes(power))
  }

  get lowLightEntry(): LowLightEntry | undefined {
    return this.config.process.lowLightPower[String(this.deviceInfo.power)]
  }

  // What is known of the machine

  override updateDeviceInfo(info: DeviceInfoRecord): void {
    const before = this.deviceInfo
    const isRedLight = Number(info.power || before.power) === RED_DOT_HEAD
    super.updateDeviceInfo({ ...info, isRedLight, ...(isRedLight && { gMode: LOCATE_MODE.RED_CROSS }) })
    const { power, gMode } = this.deviceInfo
    localStorage.setItem('deviceInfo', JSON.stringify(this.deviceInfo))
    if (info.power && isRedLight) void this.useRedDot()
    if (power && before.power && power !== before.power) {
      this.emit(SYSTEM_EVENT.BATCH_UPDATE_PROCESSING_AREA)
      this.settingParams.lightPower = this.lowLightEntry?.value ?? FIRST_LOW_LIGHT
      if (isRedLight) this.dataSource?.checkProcessingType?.()
    }
    if (gMode !== undefined && before.gMode !== undefined && gMode !== before.gMode) this.onLocateModeChange()
  }

  protected onLocateModeChange(): void {
    this.emit(SYSTEM_EVENT.BATCH_UPDATE_PROCESSING_AREA)
    this.changeWalkBorderParams()
  }

  /** The head with a dot of its own needs no other light. */
  private async useRedDot(): Promise<void> {
    try {
      if (!(await this.apis?.getWorkingSta())) return
      await this.apis?.toRedCrossMode()
      await this.laserOff()
    } catch (error) {
      this.logError('the light spot was not switched off', error)
    }
  }

  laserOff(): Promise<unknown> {
    return this.apis!.setLaserPower(this.isWifiConnect ? this.convertParams('S0 N0', 'M9') : 'M9 S0 N0')
  }

  /** Strong heads need little power to be seen. */
  useHeadDefaults(): void {
    const { value } = this.lowLightEntry ?? {}
    if (!value) return
    this.settingParams.lightPower = value
    this.walkBorderParams = { ...this.walkBorderParams, power: value }
  }

  changeWalkBorderParams = (): void => {
    const { speed, power } = this.walkBorderConfig
    const isCross = this.deviceInfo.gMode === LOCATE_MODE.RED_CROSS
    this.walkBorderParams = {
      speed: this.walkBorderParams.speed || speed.default,
      power: isCross ? 0 : power.default,
    }
  }

  // What the machine says

  deviceCmdParsing(line: string): void {
    const word = line.replace(/[\r\n]/g, '')
    this.takeStatusWord(word).catch((error) => this.logError('a word of the machine was not dealt with', word, error))
    this.takeKeyWord(word)
    this.executeCmdResolveMap(word)
  }

  protected takeKeyWord(_word: string): void {}

  private async takeStatusWord(word: string): Promise<void> {
    const { isWalkBorder: isFraming, isMovingLaserHead: isJogging } = this.previewDataSettings
    const { currentStatus } = this.deviceInfo
    const scene = { isSerial: !this.isWifiConnect, isFraming, isJogging, currentStatus }
    const { flags, effects, error, state } = readStatusWord(word, this.flags, scene)
    Object.assign(this.flags, flags)
    for (const effect of effects) {
      const waits = this.effects[effect](error)
      if (waits) await waits
    }
    if (state) this.deviceInfo = { currentStatus: settledState(state, this.flags) }
  }

  private readonly effects: Record<StatusEffect, (error?: DeviceError) => Promise<void> | void> = {
    resetProgress: () => void (this.extInfo = { processingPercent: 0 }),
    streamJob: () => this.transport.stream().catch((error) => this.transport.failStream(error)),
    noteCancel: () => {
      this.hasCancelProcess = true
      this.showFramingNotice(false)
    },
    lightOff: () => this.noteLightOff(),
    stopSending: () => this.inBackground(this.transport.stop()),
    noteFault: (error) => this.onFault(error),
    noteEnd: () => this.onMotionEnd(),
  }

  noteLightOff(): void {
    this.previewDataSettings.lowLightOpen = false
    this.deviceInfo = { isLowLight: false }
  }

  protected onFault(error?: DeviceError): void {
    if (!error) return
    this.onReceiveError(error)
    this.emit('CANCEL_PROCESS')
    this.deviceInfo = { isLowLight: false }
    this.inBackground(this.stopWalkBorder())
  }

  protected onMotionEnd(): void {}

  inBackground(task: Promise<unknown>): void {
    task.catch((error) => this.logError('the machine did not answer', error))
  }

  /** Listens before it speaks: a quick machine has answered by the time the request is over. */
  async sendAndWait(answer: string, send: () => Promise<unknown>): Promise<void> {
    const abort = new AbortController()
    const giveUp = () => abort.abort('disconnected')
    this.once('disconnect', giveUp)
    const arrival = this.whenReceiveCmd(answer, undefined, abort)
    arrival.catch(() => undefined)
    try {
      await Promise.all([send(), arrival])
    } catch (error) {
      abort.abort(error)
      throw error
    } finally {
      this.off('disconnect', giveUp)
    }
  }

  /** A command word with its value: one text over the network, the value alone on the cable. */
  convertParams(value: string, code: string, key = 'cmd') {
    return this.isWifiConnect ? { params: { [key]: code + value } } : value
  }

  // Jobs

  uploadGCode(request?: UploadRequest): Promise<unknown> {
    return this.transport.upload(request)
  }

  cancelUploadGCode(): void {
    this.transport.cancelUpload()
  }

  pauseProcessing(): Promise<unknown> {
    return this.apis!.setProcessPause()
  }

  /** The user goes on at the machine. */
  restartProcessing(): void {}

  cancelProcessing(): Promise<unknown> {
    return this.transport.cancel()
  }

  clearMoveFlags(): void {
    Object.assign(this.previewDataSettings, { isWalkBorder: false, isMovingLaserHead: false })
  }

  override exportGcode(program: string): Promise<unknown> {
    this.clearMoveFlags()
    this.gcodeBuilder.generalGcodeHeadAndTail()
    return super.exportGcode(program)
  }

  /** Behind its guard: runs the first function when the machine is free, else the second with what stands in the way. */
  isDeviceIdle(_onIdle?: () => unknown, _onRefuse?: (check: string) => void): unknown {
    return true
  }

  // Framing, jog and light spot

  startWalkBorder(program: string): Promise<void> {
    return this.motion.frame(program)
  }

  override async stopWalkBorder(): Promise<void> {
    this.showFramingNotice(false)
    await super.stopWalkBorder()
    await this.motion.restoreLowLight()
  }

  showFramingNotice(isVisible: boolean): void {
    this.emit(SYSTEM_EVENT.UPDATE_WALK_BORDER_TIP_MODAL_VISIBLE, isVisible)
  }

  updateWalkBorderParams(fields: Partial<WalkBorderParams>): void {
    this.walkBorderParams = { ...this.walkBorderParams, ...fields }
    this.deviceInfo = { walkBorderParams: { ...this.deviceInfo.walkBorderParams, ...fields } }
  }

  mapPower<T extends { power: number }>(params: T): T {
    return { ...params, power: this.motion.framingPower(params.power) }
  }

  movingLaserHead(request: MoveRequest): Promise<void> {
    return this.motion.move(request)
  }

  setLowLight(request: { isLowLight: boolean; lightPower: number }): Promise<void> {
    return this.motion.setLowLight(request)
  }

  /** Homing switches the light spot off. */
  lightAfterReturn(): Promise<void> {
    return this.motion.restoreLowLight()
  }

  updateStartPointId(index: number): void {
    this.previewDataSettings.startPointId = index
    this.deviceInfo = { startPointOrder: index + 1 }
  }

  private get isPointing(): boolean {
    const { isWalkBorder, isMovingLaserHead } = this.previewDataSettings
    return isWalkBorder || isMovingLaserHead
  }

  /** The light spot stays on while the head moves. */
  get needFire(): boolean {
    const { lowLightPower, lowLightOpen } = this.previewDataSettings
    return this.deviceInfo.gMode === LOCATE_MODE.LOW_LIGHT && lowLightPower !== 0 && lowLightOpen && this.isPointing
  }

  get isCrossOn(): boolean {
    return this.deviceInfo.gMode !== LOCATE_MODE.LOW_LIGHT && this.isPointing
  }

  get typeCommand(): string {
    const { processMode, rotateMultiple } = this.dataParser?.source.params ?? {}
    return processMode === PROCESSING_MODE.LASER_CYLINDER ? `M102 S${rotateMultiple}` : 'M101'
  }

  exportLog(): Promise<never> {
    return Promise.reject(new Error('current device no log.'))
  }
}
