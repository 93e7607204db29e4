import { reactive } from 'vue'
import { throttle } from 'es-toolkit'
import { PROCESSING_EVENT } from '@/common/enums'
import { isJobState, mapDeviceStatus } from '@/common/device-status'
import { ProcessTimer } from '@/common/process-timer'
import type { DeviceExt } from '../core/device-ext'
import type { DeviceInfoRecord } from '../core/types'
import { initialJobState, PROCESSING_STEP_NAMES, type JobState, type ProcessingStep } from './job-state'

/** The machine's radio lost contact with its controller. */
const RADIO_ALONE = 'S21'
const WITH_START_POINT: string[] = ['TK2', 'TK3']

/** Follows a job by what its machine reports: steps, end states and the time. */
export class JobMonitor {
  readonly state: JobState = reactive(initialJobState())
  instanceId = ''
  /** The task of the last job: sent, repeated, or found running. */
  taskId = ''
  /** Seconds of the whole job as last told; -1 when nobody has. */
  hasGenerateTotalTime = -1
  hasCountTotalTime = false
  timer: ProcessTimer | undefined
  /** The timer was corrected by the machine's own count since it came back. */
  hasReStartTimer = false
  hasCalculateGCode = false
  canvasSnapshotImg = ''
  pauseTimeUse: number | undefined
  /** Reports of the machine move the job only while this is set. */
  triggerMonitoring = false
  /** The end of the job before must not end the new one. */
  isIgnoreFinishProcessState = false
  isIgnoreCancelProcessState = false
  private showsTimer = false

  constructor(protected readonly ext: DeviceExt) {}

  get taskListManager(): any {
    return this.ext.appContext.utils.taskListManager
  }

  protected get mappedStatus(): string | undefined {
    return mapDeviceStatus(this.ext.deviceInfo.currentStatus, this.stateMap)
  }

  protected get isDeviceInJob(): boolean {
    return isJobState(this.mappedStatus) && !(this.ext as { measuring?: boolean }).measuring
  }

  private get stateMap(): Record<string, string> | undefined {
    return this.ext.config.process.processingStateMap
  }

  // Steps

  updateStepName(step: ProcessingStep): void {
    if (step === PROCESSING_STEP_NAMES.PREVIEW) this.resetProcessStatus()
    this.state.stepName = step
  }

  resetProcessStatus(): void {
    Object.assign(this.state, {
      currentProcessStatus: '',
      timeUse: 0,
      realTimeUse: 0,
      showReadyPop: false,
      cancelProcessingLoading: false,
    })
  }

  updateReadyPopState(isVisible: boolean): void {
    this.state.showReadyPop = isVisible
  }

  callProcessPage(taskId: string): void {
    if (!isJobState(this.mappedStatus)) return
    this.taskId = taskId
    this.updateStepName(PROCESSING_STEP_NAMES.PROCESSING)
  }

  /** Leaving the page must not end a job that waits, runs, is paused or has lost its machine. */
  shouldReserveProcess(): boolean {
    const { currentProcessStatus } = this.state
    return isJobState(currentProcessStatus) || currentProcessStatus === PROCESSING_EVENT.DISCONNECT
  }

  // Times

  private showsTimeIn(byDefault: boolean): boolean {
    const { countTimeModes = [] } = this.ext.config
    return countTimeModes.length ? countTimeModes.includes(this.state.processingMode) : byDefault
  }

  checkShowEstimateTime(): boolean {
    return this.showsTimeIn(this.ext.config.showEstimateTime ?? true)
  }

  checkShowCountTime(): boolean {
    return this.showsTimeIn(this.ext.config.countTime ?? false)
  }

  protected updateTimeRules(): void {
    this.state.isShowEstimateTime = this.checkShowEstimateTime()
    this.state.isShowCountTime = this.checkShowCountTime()
  }

  getTotalTime(): number {
    return this.state.totalTime
  }

  updateTotalTime(total: number, taskTotal = -1): void {
    const { ext, state } = this
    state.totalTime = total
    state.totalTaskTime = taskTotal
    this.hasGenerateTotalTime = total
    if (this.checkShowCountTime()) state.timeUse = total * 1000
    if (ext.id !== 'NL3') return
    if (total !== -1) ext.taskDeviceInfo = { totalTime: total }
    if (taskTotal !== -1) ext.taskDeviceInfo = { totalTaskTime: taskTotal }
  }

  updateTaskInfo(timeUse: number): void {
    this.taskListManager?.updateProcessInfo({
      id: this.taskId,
      timeUse,
      totalTime: this.hasGenerateTotalTime,
      countTime: this.checkShowCountTime(),
      processStartPoint: this.state.processStartPoint,
    })
  }

  private readonly reportTime = throttle((timeUse: number) => this.updateTaskInfo(timeUse), 100)

  private createTimer(): ProcessTimer {
    this.showsTimer = true
    return new ProcessTimer((timeUse) => {
      if (timeUse >= 0) this.reportTime(timeUse)
      if (!this.showsTimer) return
      const { state } = this
      state.timeUse = Math.max(timeUse, 0)
      state.realTimeUse = state.isShowCountTime ? state.totalTime - timeUse / 1000 : state.timeUse / 1000
    })
  }

  /** Starts or resumes; `seconds` is what the machine says of a job that it has held. */
  async startTimer(taskId?: string, seconds = 0): Promise<void> {
    await this.checkIsRestart(taskId)
    const { state, mappedStatus } = this
    if (mappedStatus && mappedStatus !== PROCESSING_EVENT.START_PROCESS) {
      if (mappedStatus !== PROCESSING_EVENT.PAUSE_PROCESS || state.totalTime <= 0 || seconds <= 0) return
      state.timeUse = (this.checkShowCountTime() ? state.totalTime - seconds : seconds) * 1000
      this.hasGenerateTotalTime = state.totalTime
      this.updateTaskInfo(state.timeUse)
      this.pauseTimeUse = seconds
      return
    }
    const total = this.hasGenerateTotalTime === -1 ? state.totalTime : this.hasGenerateTotalTime
    const timer = (this.timer ??= this.createTimer())
    if (this.checkShowCountTime()) {
      if (total <= 0) return
      this.hasCountTotalTime = true
      this.hasGenerateTotalTime = total
      timer.startCountdown(total)
      if (this.pauseTimeUse) timer.setStart(total, this.pauseTimeUse)
      this.pauseTimeUse = undefined
      return
    }
    timer.start()
    if (this.ext.id !== 'NL1' || !this.pauseTimeUse) return
    timer.setTimeUse(this.pauseTimeUse)
    this.pauseTimeUse = undefined
  }

  async setStartTime(seconds: number, taskId: string): Promise<void> {
    this.hasReStartTimer = true
    await this.startTimer(taskId, seconds)
    if (this.checkShowCountTime()) this.timer?.setStart(this.hasGenerateTotalTime, seconds)
    else if (this.ext.id === 'NL1' && seconds > 0) this.timer?.setTimeUse(seconds)
  }

  pauseTimer(): void {
    this.timer?.pause()
  }

  resetTimer(): void {
    this.timer?.reset()
  }

  resetTimeUse(): void {
    this.hasCountTotalTime = false
    this.timer = undefined
  }

  setFinishTimeUse(): void {
    if (this.timer?.timeUse) this.state.timeUse = Math.max(this.timer.timeUse, 0)
  }

  /** The time that is shown no longer moves. */
  destroyProcessingEvent(): void {
    this.showsTimer = false
  }

  // Machine reports

  /** A job that ran before the application started appears again as it was. */
  async checkIsRestart(taskId?: string): Promise<void> {
    const { ext, state } = this
    if (this.hasCalculateGCode || state.totalTime !== -1 || !taskId) return
    this.taskId = taskId
    ext.taskManager.checkTaskExist({ id: ext.id, deviceInfo: { ...ext.deviceInfo, taskId } })
    state.isDeviceInProcessing = true
    this.updateStepName(PROCESSING_STEP_NAMES.PROCESSING)
    const task = await this.taskListManager.getTaskById(taskId)
    if (!task) return
    state.processingMode = task.processingMode
    state.totalTime = task.totalTime ?? -1
    state.totalTaskTime = task.totalTaskTime ?? -1
    state.isReliefProcess = !!task.isReliefProcess
    this.updateTimeRules()
    this.triggerMonitoring = true
    state.currentProcessStatus = this.mappedStatus ?? task.currentStatus
    this.handleDeviceEvents(state.currentProcessStatus)
  }

  setupProcessingEvent(update: DeviceInfoRecord): void {
    if (!this.triggerMonitoring) return
    this.updateBackToOriginState(update)
    this.state.isConnected = !!this.ext.deviceInfo.connected
    const status = mapDeviceStatus(update.currentStatus, this.stateMap)
    const isMapped = !!this.stateMap && Object.keys(this.stateMap).length > 0
    const next = status ?? (isMapped ? this.state.currentProcessStatus : undefined)
    this.handleDeviceEvents(next === RADIO_ALONE ? PROCESSING_EVENT.CANCEL_PROCESS : next)
  }

  handleDeviceEvents(status: string | undefined): void {
    const { state, ext } = this
    const isOld =
      (status === PROCESSING_EVENT.FINISH_PROCESS && this.isIgnoreFinishProcessState) ||
      ((status === PROCESSING_EVENT.CANCEL_PROCESS || status === PROCESSING_EVENT.IDLE) &&
        this.isIgnoreCancelProcessState)
    if (isOld) return
    switch (status) {
      case PROCESSING_EVENT.BEFORE_START:
        this.isIgnoreFinishProcessState = false
        this.isIgnoreCancelProcessState = false
        if (state.stepName === PROCESSING_STEP_NAMES.UPLOAD) {
          this.pauseTimer()
          this.resetTimer()
          this.resetTimeUse()
          this.updateStepName(PROCESSING_STEP_NAMES.PROCESSING)
          state.showReadyPop = true
        }
        break
      case PROCESSING_EVENT.HEAT_STARTED:
        state.showReadyPop = false
        state.pressHeatingVisible = true
        break
      case PROCESSING_EVENT.START_PROCESS:
        state.showReadyPop = false
        state.pressHeatingVisible = false
        state.isDeviceInProcessing = true
        state.isProcessingPaused = false
        state.isProcessingFinished = false
        state.isProcessingCanceled = false
        if (!ext.taskDeviceInfo.canvasSnapshotImg) this.setCanvasSnapshotImg()
        this.startTimer().catch((error) => ext.logError('the job timer did not start', error))
        break
      case PROCESSING_EVENT.PAUSE_PROCESS:
        state.isProcessingPaused = true
        state.showReadyPop = false
        this.pauseTimer()
        break
      case PROCESSING_EVENT.DRAIN:
        break
      case PROCESSING_EVENT.FINISH_PROCESS:
        state.isProcessingFinished = true
        state.isDeviceInProcessing = false
        this.updateStepName(PROCESSING_STEP_NAMES.FINISH)
        this.freezeTime()
        break
      case PROCESSING_EVENT.CANCEL_PROCESS:
        state.isProcessingCanceled = true
        state.showReadyPop = false
        this.triggerMonitoring = false
        this.freezeTime()
        break
      case PROCESSING_EVENT.IDLE:
        this.triggerMonitoring = false
        break
      case PROCESSING_EVENT.DISCONNECT:
        this.hasReStartTimer = false
        this.pauseTimer()
        break
      default:
        return
    }
    state.currentProcessStatus = status
  }

  private freezeTime(): void {
    this.destroyProcessingEvent()
    this.setFinishTimeUse()
    this.pauseTimer()
  }

  setCanvasSnapshotImg(): void {
    if (this.canvasSnapshotImg) this.ext.taskDeviceInfo = { canvasSnapshotImg: this.canvasSnapshotImg }
  }

  // Where the head starts

  async getProcessStartPoint(): Promise<void> {
    const { ext, state } = this
    if (!WITH_START_POINT.includes(ext.id)) return
    const stored = this.taskId && (await this.taskListManager.getValueByTaskId(this.taskId, 'processStartPoint'))
    if (stored) {
      state.processStartPoint = stored
      return
    }
    const { data, mode } = ext.dataSource?.currentDeviceData ?? {}
    state.processStartPoint = data?.[mode]?.processStartPoint ?? ''
    ext.taskDeviceInfo = { processStartPoint: state.processStartPoint }
  }

  updateBackToOriginState(update?: DeviceInfoRecord): void {
    if (!WITH_START_POINT.includes(this.ext.id)) return
    this.state.shouldBackToOrigin = update ? !!update.backToOrigin : this.state.processStartPoint === 'absolute'
  }

  /** Tells the message centre that a job has ended or its machine has gone. */
  pushProcessingStatusToMessageCenter(status: string): void {
    const { ext } = this
    const { deviceInfo, deviceContext, formatMsg } = ext
    const isOurs = ext.supportTaskId
      ? deviceInfo.taskId === ext.taskManager.getTask(deviceInfo.snCode).id
      : !ext.dataParser?.isWalkBorder
    const notice = {
      [PROCESSING_EVENT.DISCONNECT]: 'device_disconnect',
      [PROCESSING_EVENT.FINISH_PROCESS]: 'task_finish',
    }
    const key = notice[status as keyof typeof notice]
    if (!isOurs || !key) return
    deviceContext.postMessageToMain(deviceContext.messageEventNames.SendToMessageCenter, {
      uuid: `${deviceInfo.snCode}${status}${ext.latestDeviceMessageId}`,
      category: 'device',
      title: `${deviceInfo.name} ${formatMsg(`device.message.${key}_title`)}  `,
      content: formatMsg(`device.message.${key}_content`),
      isNotify: true,
      isModal: false,
    })
  }
}
