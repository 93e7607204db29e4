/*
 * Joins the parts of a machine's extension into one object that the application talks to. The
 * constructor builds helpers that all get this extension and share its records through
 * dataManager; events, jobs and firmware checks are passed on to them. A connection starts with
 * init, which takes the link's call table, wraps some calls, reads the machine's own information
 * and merges it with what is remembered. Afterwards the identity, the current mode and the busy
 * state are worked out from these records at each read. Models derive from the class, override its
 * hooks and may replace several helpers.
 */
import { reactive } from 'vue'
import { set } from 'es-toolkit/compat'
import {
  PlatForm,
  PROCESSING_EVENT,
  PROCESSING_MODE,
  ROTATE_MODE,
  SYSTEM_EVENT,
  TIME_ESTIMATE_PROFILE,
} from '@/common/enums'
import { mapDeviceStatus } from '@/common/device-status'
import { buildInstanceId } from '@/common/models'
import type { ProtocolEntry } from '@/common/protocol'
import { STATUS_IMAGES } from '../assets/status-images'
import { formatTime } from '../util/time'
import { BaseFirmware } from '../firmware/base-firmware'
import { BaseGcodeBuilder } from '../job/base-gcode-builder'
import { SegmentedProcess } from '../job/segmented-process'
import { BaseProcessing } from '../processing/base-processing'
import { MQTT_HANDLERS, type BrokerMessage } from '../processing/photo-messages'
import { copyJobToNewTask } from '../processing/task-files'
import { WifiConfig } from '../processing/wifi-config'
import { BaseEvents } from './base-events'
import { CommandWaiters } from './command-waiters'
import { commonScreens } from './common-screens'
import { DataManager } from './data-manager'
import { DeviceErrorManager } from './device-error-manager'
import type { DeviceApis, DeviceLink, HostContexts } from './host-types'
import { reportJob } from './job-report'
import { ExtUtil } from './ext-util'
import { MessageExt } from './message-ext'
import type { DeviceError, DeviceInfoRecord, ExtensionConfig, ProcessingArea } from './types'

/**
 * States in which the machine counts as busy; isInProcessing compares both the raw and the mapped
 * status with them.
 */
const IN_PROCESSING: readonly (string | undefined)[] = [
  PROCESSING_EVENT.PAUSE_PROCESS,
  PROCESSING_EVENT.BEFORE_START,
  PROCESSING_EVENT.START_PROCESS,
  PROCESSING_EVENT.DRAIN,
  PROCESSING_EVENT.HEAT_STARTED,
  PROCESSING_EVENT.P_MEASURE,
]

type ApiOverride = (previous: DeviceApis[string], ext: DeviceExt, options?: any) => Promise<any>

/** One machine, or one that is remembered. Every model's extension derives from this class. */
export abstract class DeviceExt extends MessageExt {
  /**
   * Null until init has taken over a link, so calls before that must allow for it.
   */
  apis: DeviceApis | null = null
  /**
   * Cleared on disconnect, whereas the call table above stays.
   */
  device: DeviceLink | undefined
  /** The job data of the last calculation. */
  dataParser: any
  /** The machine's power is no part of its identity. */
  useEqualPowerInSwitch = false
  /**
   * True only while the flammability question is open.
   */
  isShowingFlammability = false
  batchFill: any
  curve: any
  batchProcess: any
  /** The model's own screens and parts of screens, by the names that the common ones look for. */
  uiApp: Record<string, any> = {}
  /** Screens that the application asks of every model; a model may put its own in their place. */
  commonApp: Record<string, any> = { ...commonScreens }
  /** Texts by language, merged into the application's. */
  lang: Record<string, any> = {}

  readonly pictures: Record<string, string> = STATUS_IMAGES

  readonly deviceErrorManager: DeviceErrorManager
  readonly dataManager: DataManager
  readonly commandWaiters = new CommandWaiters()
  events: BaseEvents
  readonly util: ExtUtil
  readonly segmentedProcess: SegmentedProcess
  readonly wifiConfig: WifiConfig
  /** Models put their own in the place of these. */
  processing: BaseProcessing
  gcodeBuilder: BaseGcodeBuilder
  firmware: BaseFirmware

  pageViewConfig: Record<string, any> = {
    isPreviewHeaderNoticeShow: reactive({ value: false }),
    isProcessBtnEnabledDependsOnWalkBorder: true,
    isPreviewWalkBorderButtonShow: false,
  }
  readonly reactiveData = reactive<Record<string, any>>({
    processingMode: PROCESSING_MODE.LASER_PLANE,
    processing: { visible: false },
    cylinderPreviewVisible: false,
  })

  constructor(
    config: ExtensionConfig,
    contexts: HostContexts,
    readonly platForm: string = PlatForm.Mobile,
  ) {
    super(config, contexts)
    this.deviceErrorManager = new DeviceErrorManager(this)
    // Has to exist before anything reads data, deviceInfo or instanceId, as all of these go
    // through it.
    this.dataManager = new DataManager(this)
    this.events = new BaseEvents(this)
    this.util = new ExtUtil(this)
    this.segmentedProcess = new SegmentedProcess(this)
    this.wifiConfig = new WifiConfig(this)
    this.processing = new BaseProcessing(this)
    this.gcodeBuilder = new BaseGcodeBuilder(this)
    this.firmware = new BaseFirmware(this)
    // Comes last because the setter emits an event with the instanceId and hands the fields to
    // processing. No connection is noted yet, so the power cannot be taken for a changed head.
    this.deviceInfo = { cover: config.cover, power: config.power ?? 0, snCode: '', version: '' }
  }

  /** Takes every line that the machine sends. */
  abstract deviceCmdParsing(line: string): void

  // The model

  get networkProtocols(): ProtocolEntry[] {
    const { network = [] } = this.config.protocols
    return typeof network === 'function' ? network(this) : network
  }

  get serialProtocols(): ProtocolEntry[] {
    const { serial = [] } = this.config.protocols
    return typeof serial === 'function' ? serial(this) : serial
  }

  /** Ends the keys of the model's work areas. */
  get processingAreaKey(): string {
    return ''
  }

  getCurrentArea(mode: string): { base: ProcessingArea; current: ProcessingArea } {
    // The area's key is the mode followed by the model's suffix; with the default empty suffix it
    // is the mode alone. The base area is the same for every mode.
    return { base: this.baseProcessingArea, current: this.getProcessingAreaByKey(mode + this.processingAreaKey) }
  }

  get canvasPlugin() {
    return this.config.canvasPluginMap
  }

  get isPad(): boolean {
    return this.platForm === PlatForm.Pad
  }

  get isMobile(): boolean {
    return this.platForm === PlatForm.Mobile
  }

  // Records

  get data() {
    return this.dataManager.data
  }
  /**
   * Assigning merges into the record, so fields that are not named stay.
   */
  set data(fields) {
    this.dataManager.data = fields
  }

  get extInfo() {
    return this.dataManager.extInfo
  }
  set extInfo(fields: Record<string, any>) {
    this.dataManager.extInfo = fields
  }
  updateExtInfo(fields: Record<string, any>): void {
    this.extInfo = fields
  }

  get deviceInfo(): DeviceInfoRecord {
    return this.dataManager.deviceInfo
  }
  /**
   * More than an assignment: it merges, emits an update, informs processing and closes the
   * connection if the power belongs to another head.
   */
  set deviceInfo(fields: DeviceInfoRecord) {
    this.dataManager.deviceInfo = fields
  }

  get canvasId(): string {
    return this.data.canvasId
  }
  set canvasId(canvasId: string) {
    this.data = { ...this.data, canvasId }
  }

  get connected(): boolean {
    return this.data.connected
  }
  /**
   * Only notes the state; it neither opens nor closes a link. Once it is true, another power in
   * deviceInfo counts as a changed head.
   */
  set connected(connected: boolean) {
    this.data = { ...this.data, connected }
  }

  get connectType(): string {
    return this.data.connectType
  }

  get instanceId(): string {
    const { snCode, power } = this.deviceInfo
    // Follows serial number and power, so the id changes once the machine has reported them.
    // Models with useEqualPowerInSwitch put 0 in place of the power and keep their id with any
    // head.
    return buildInstanceId({ extId: this.id, snCode, power: this.useEqualPowerInSwitch ? 0 : power })
  }

  /** The key of the machine's record among the used ones: its head may change. */
  get usedInstanceId(): string {
    const { snCode } = this.deviceInfo
    // With id X and serial number 7 the key is X:7; without a serial number it is X alone. The
    // power is left out on purpose, unlike in instanceId.
    return snCode ? `${this.id}:${snCode}` : this.id
  }

  get isCurrent(): boolean {
    return this.appContext.instanceId === this.instanceId
  }

  get processingMode(): string {
    // Without an open project the plane mode is assumed.
    return this.dataSource?.mode ?? PROCESSING_MODE.LASER_PLANE
  }

  /** The rotary attachment of the current mode is the roller. */
  get isRoller(): boolean {
    const { data, mode } = this.dataSource?.currentDeviceData ?? {}
    return data?.[mode]?.rotaryAttachmentType === ROTATE_MODE.ROLLER
  }

  get canvas(): any {
    return this.dataSource?.canvasManager?.canvas
  }

  get isInProcessing(): boolean {
    const { currentStatus } = this.deviceInfo
    const mapped = mapDeviceStatus(currentStatus, this.config.process.processingStateMap)
    // A machine that is not connected is never busy, whatever status was last recorded.
    return this.connected && (IN_PROCESSING.includes(currentStatus) || IN_PROCESSING.includes(mapped))
  }

  get isScreenPrintLayerProcess(): boolean {
    return !!this.segmentedProcess.isScreenPrint
  }

  get hasLaserElement(): boolean {
    return this.util.hasLaserElement
  }

  /** The speeds that the machine can drive for an element in a mode. */
  getSpeedScope: ExtUtil['getSpeedScope'] = (mode, element) => this.util.getSpeedScope(mode, element)

  /** Sets one place of the reactive data, or several as [path, value] pairs. */
  updateReactiveData(path: string | [string, unknown][], value?: unknown): void {
    // A dotted path reaches into the tree: 'processing.visible' sets one field and leaves its
    // neighbours. The pair form writes several places in the order given.
    for (const [place, next] of typeof path === 'string' ? [[path, value] as const] : path)
      set(this.reactiveData, place, next)
  }

  readonly setKeepAliveMsg = (content: unknown): void => void this.emit(SYSTEM_EVENT.SET_KEEP_ALIVE_MESSAGE, content)

  // Connection

  /** Takes over a new link; answers what the machine says of itself. */
  async init(device: DeviceLink, connectType: string): Promise<{ info: DeviceInfoRecord }> {
    this.data = { ...this.data, connectType }
    this.apis = device.apis
    // Wrapped before the first deviceInfo call below, so that very reading already tells whether a
    // head was found.
    this.overrideApis({
      async deviceInfo(previous, ext, options) {
        const info = await previous(options)
        // A power of 0 counts as no head, just like a missing one.
        ext.extInfo = { laserHeadNotDetected: !info?.power }
        return info
      },
      async setDeviceName(previous, ext, options) {
        const result = await previous(options)
        // Callers pass the new name in different shapes: plain text, data.deviceName or
        // params.name.
        const name = typeof options === 'string' ? options : (options?.data?.deviceName ?? options?.params?.name)
        // Reached only if the machine's call did not reject, so a failed renaming leaves the
        // remembered name alone.
        if (name) ext.updateUsedDevice({ name })
        return result
      },
    })
    this.device = device
    // Recorded before the machine is asked, so it is there even if the reading below fails.
    this.deviceInfo = { connectIdentity: device.connectIdentity }
    return { info: await this.initDeviceInfo() }
  }

  /** Puts functions in front of calls of the machine's table; each gets the one that it replaces. */
  overrideApis(table: Record<string, ApiOverride>): void {
    const { apis } = this
    // Without a link there is nothing to wrap, and the overrides are not kept for a later one.
    if (!apis) return
    for (const [name, override] of Object.entries(table)) {
      // Taken at the time of wrapping, so overriding a call twice nests them: the later override
      // runs first and gets the earlier one as previous. If the table lacks the call, previous is
      // undefined.
      const previous = apis[name]
      apis[name] = (options) => override(previous, this, options)
    }
  }

  async initDeviceInfo(dropped: string[] = []): Promise<DeviceInfoRecord> {
    // Needs a link. The copy lets the dropped keys be deleted without touching the object that the
    // call returned.
    const info: DeviceInfoRecord = { ...(await this.apis!.deviceInfo({})) }
    for (const key of dropped) delete info[key]
    this.updateDeviceInfo(info)
    return info
  }

  updateDeviceInfo(info: DeviceInfoRecord): void {
    const used = this.deviceContext.deviceService.getUsedDevice?.(this.usedInstanceId) ?? {}
    // What the machine itself knows better is not taken from an old record.
    const {
      type: _type,
      name: _name,
      connectIdentity: _identity,
      version: _version,
      power: _power,
      ...remembered
    } = used
    // Later parts win: the remembered fields go over the current record, and the fresh reading
    // goes over both. That is how a flag like firstCustomPositioningGuide survives, while values
    // the machine reports itself are never older than this reading.
    this.deviceInfo = { ...this.deviceInfo, ...remembered, ...info }
  }

  updateUsedDevice(fields: Record<string, unknown>): void {
    const { deviceService } = this.deviceContext
    // Where the host cannot remember machines nothing happens at all, so the device record does
    // not get the fields either.
    if (!deviceService.addDevice) return
    // Merged first, so the power read below already includes a new one from these fields.
    this.deviceInfo = fields
    const power = this.useEqualPowerInSwitch ? 0 : this.deviceInfo.power
    // The clone cuts the stored record off from the caller's objects. It throws on functions, so
    // the fields must be plain data.
    deviceService.addDevice({ ...structuredClone(fields), power, instanceId: this.usedInstanceId })
  }

  saveUsedDevice(): void {
    this.updateUsedDevice({
      guideUrl: this.config.supportUrls?.guide,
      productID: this.config.productID,
      extId: this.id,
      name: this.deviceInfo.name,
      updateTime: formatTime(new Date()),
    })
  }

  updateTabInfo(): void {
    const { canSwitchPower, defaultPower, name } = this.config
    // Only models with exchangeable heads show a power. A head of 20 gives '20W'; an unknown one
    // or 0 falls back to the default power, and then to '0W'.
    const power = canSwitchPower ? `${this.deviceInfo.power || defaultPower || 0}W` : ''
    this.deviceContext.postMessageToMain('UpdateTabInfo', { id: this.appContext.projectId, extId: name, power })
  }

  whenReceiveCmd(line: string, timeout?: number, abort?: AbortController): Promise<unknown> {
    // Resolves when executeCmdResolveMap gets exactly this line. After the timeout, 30 seconds by
    // default, it rejects with an Error; an abort rejects with a plain object that carries the
    // reason.
    return this.commandWaiters.wait(line, timeout, abort)
  }

  /** Messages for this machine that reach the application over the cloud. */
  async handleMqttMessage(message: BrokerMessage): Promise<void> {
    // Modules without a handler are ignored. The own-property test keeps inherited names such as
    // toString from being called.
    if (Object.hasOwn(MQTT_HANDLERS, message.module)) await MQTT_HANDLERS[message.module](this, message)
  }

  executeCmdResolveMap(line: string): void {
    this.commandWaiters.resolve(line)
  }

  // What the application tells

  onConnected = () => this.events.onConnected()
  /**
   * These handlers are fields holding arrow functions, so they can be passed on without losing the
   * extension. They look up events at each call and thus reach a model's replacement too.
   */
  onDisconnect = (reason?: unknown) => this.events.onDisconnect(reason)
  onReceiveError = (error: DeviceError) => this.events.onReceiveError(error)
  onActive = () => this.events.onActive()
  onInactivate = () => this.events.onInactivate()
  onCanvasIdUpdate: BaseEvents['onCanvasIdUpdate'] = (change) => this.events.onCanvasIdUpdate(change)
  onDeviceModeChange: BaseEvents['onDeviceModeChange'] = (...about) => this.events.onDeviceModeChange(...about)
  onDeviceValueChange: BaseEvents['onDeviceValueChange'] = (...about) => this.events.onDeviceValueChange(...about)
  /**
   * Empty hooks: a model overrides them if it has to follow the elements on the canvas.
   */
  onElementsAdded(_ids: string[]): void {}
  onElementsRemoved(_ids: string[]): void {}

  // Jobs

  generateProcessingTask(status: string): Promise<void> {
    return reportJob(this, status)
  }

  /** Of models whose jobs can be burnt layer by layer. */
  genTaskId(): Promise<string> {
    return copyJobToNewTask(this)
  }

  getCanvasData(): Promise<any[]> {
    // The model's own options are spread last and override the common ones for the current mode.
    return this.canvas.getCanvasData({
      vectorScaleNum: 30,
      excludeOutSide: true,
      exportVectorPathWhenFill: true,
      vectorAsNoFill: true,
      dataImageExport: this.configDataExportFunc(),
      pathOptions: { optimizePathInterpolation: true, keepCurve: true },
      ...this.getCanvasDataConfig(this.processingMode),
    })
  }

  /** Pictures of a job go to the host as they are exported, never through the job's records. */
  configDataExportFunc(): (data: unknown) => Promise<string> {
    const { fileHelper } = this
    // Emptying starts as soon as the function is requested, once for the whole job.
    const emptied = fileHelper.deleteDictory('temporary', '/canvasSource/')
    return async (data) => {
      // Each picture waits for the emptying; otherwise it could be deleted right after being
      // written. The export gets back the file path in place of the data.
      await emptied
      return (await fileHelper.saveFileWithFetch('temporary', '/canvasSource/', data)).filePath
    }
  }

  parseData(request: { isWalkBorder: boolean; canvasData: any[] }): Promise<unknown> {
    return this.processing.parseData(request)
  }

  intoProcessing(): Promise<unknown> {
    return this.processing.intoProcessing()
  }

  /** Seconds, or -1. */
  async estimateProcessingTime(options: { id?: number; workingType?: number; useNewMotionVersion?: boolean }) {
    const { id: settingType, workingType, useNewMotionVersion } = options
    // Works on the G-code file of the temporary task, which must have been written before.
    const { code, time } = await this.deviceContext.qcm.qcmHandle('GCodeTimeEstimateSync', {
      paths: [{ attributeName: 'gcodePath', isAbsolutePath: false, value: this.taskManager.tempTask.gcodePath }],
      settingType,
      motionVersion: useNewMotionVersion ? 1 : 0,
      ...(typeof workingType === 'number' && { WorkingType: workingType }),
    })
    const total = typeof time === 'number' ? time : -1
    // Stored even if the host reports an error code. With code 1 and time 95 the task keeps 95
    // while the caller gets -1; with code 0 both get 95. A time that is no number becomes -1.
    this.taskDeviceInfo = { totalTime: total }
    return code ? -1 : total
  }

  calCulateEstimatedTime(options: Parameters<DeviceExt['estimateProcessingTime']>[0]): Promise<number> {
    // Layer jobs are estimated by segmentedProcess; any other job by the single file of the
    // temporary task.
    return this.isScreenPrintLayerProcess
      ? this.segmentedProcess.estimateProcessingTime(options)
      : this.estimateProcessingTime(options)
  }

  estimatedTime(): Promise<number> {
    return this.calCulateEstimatedTime({ id: TIME_ESTIMATE_PROFILE[this.id], useNewMotionVersion: true })
  }

  uploadGCodeByNative({ url = '', path = '', options = {} }: { url?: string; path?: string; options?: object } = {}) {
    // The options come last, so a url or path among them replaces the one given separately.
    return this.deviceContext.uploadGcode({ url, path, ...options })
  }

  pushProcessingStatusToMessageCenter(status: string): void {
    this.processing.pushProcessingStatusToMessageCenter(status)
  }

  async exportGcode(gcode: string): Promise<unknown> {
    // Turns the underscores of the time into a readable file name: 1_2_3_4_5_6 becomes '1-2-3
    // 4-5-6'. A time in another form is used as it is.
    const time = formatTime(new Date()).replace(/^(\d+)_(\d+)_(\d+)_(\d+)_(\d+)_(\d+)$/, '$1-$2-$3 $4-$5-$6')
    // Head and tail come from the last calculation, so a job must have been parsed before the
    // export.
    const { head, tail } = this.dataParser.source
    return this.fileHelper.shareGCode(gcode, `${this.id}-${time}.gc`, head, tail)
  }

  async checkFirmwareShouldUpdate(isManual = false, delayCheck = false): Promise<unknown> {
    return this.firmware.checkShouldUpdate(isManual, delayCheck)
  }

  // Safety

  checkIsFlameAlarmOpen(): boolean {
    // Reports the alarm as on, which keeps the flammability question away until a model overrides
    // this.
    return true
  }

  async openFlameAlarm(): Promise<void> {
    await this.setConfigs({ data: { alias: 'config', type: 'user', kv: { flameLevelHLSelect: 1 } } })
    // Noted only after the machine has accepted the setting. If that call rejects, the record
    // stays as it was and flammabilityCheck stops the job.
    this.deviceInfo = { flameLevelHLSelect: 1 }
  }

  checkIsFlammability(): boolean {
    return this.util.checkIsFlammability()
  }

  // Log

  logInfo = (...args: unknown[]) => this.logger.info(args)
  logWarn = (...args: unknown[]) => this.logger.warn(args)
  logError = (...args: unknown[]) => this.logger.error(args)
  /**
   * Passes its arguments one by one, whereas the other three hand them over as a single list.
   */
  logDebug = (...args: unknown[]) => this.logger.debug(...args)

  override dispose(): void {
    // The parts are disposed of before super.dispose removes the listeners, so events that they
    // send while closing can still be heard.
    this.batchFill?.dispose()
    this.processing.dispose()
    super.dispose()
  }
}
