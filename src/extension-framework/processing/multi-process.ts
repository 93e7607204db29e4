/*
 * Carries one job from canvas data to programs, on to the machine, and through pause, repeat and
 * cancel, building on the state and event handling of JobMonitor. parseData fills the extension's
 * parser and parameters, and calculateGCode has the builder make the programs. uploadGCode hands
 * sendJob to the extension, which calls it to copy the task's files and send them. A small record
 * of flags links those two, so that a sending which outlives its upload stops at its next check.
 * Upload failures are thrown to the caller, while pause and cancel report theirs as messages.
 */
import { raceWithTimeout } from '@/common/timing'
import { PROCESSING_EVENT } from '@/common/enums'
import type { DeviceExt } from '../core/device-ext'
import { JobMonitor } from './job-monitor'
import { initialJobState, PROCESSING_STEP_NAMES } from './job-state'
import { TaskFiles } from './task-files'
import { untilDisconnect } from './until-disconnect'

/**
 * Shared by the waits for a stopped calculation, for the cancel of an upload and for the machine's
 * answer in perform(); a change affects them all.
 */
const ANSWER_LIMIT = 3000

export interface GCodeResult {
  /** A path, or one for each layer. */
  code: string | string[]
  preViewPath: string
  processingMode: string
}

/**
 * A missing reply or a code of 0 passes. A reply of `{ code: 7, msg: 'x' }` throws with "7 x" at
 * the end of the message.
 */
function complete(reply: any = {}): any {
  if (reply.code) throw new Error(`a program could not be made: ${reply.code} ${reply.msg ?? ''}`)
  return reply
}

/**
 * Gives the same text for an Error and for a thrown string, which the comparison with 'disconnect'
 * in uploadGCode needs.
 */
const messageOf = (error: any): string => error?.message || String(error)

/** The road of one job: from canvas data to programs, to the machine, and through pause, repeat and cancel. */
export class MultiProcess extends JobMonitor {
  /** The job page was left before the job was sent. */
  isRouterBack = false
  /**
   * Remembers a cancel, so that handleProgress can repeat it if it came before the first progress.
   */
  isCancelUpload = false
  /**
   * Holds a fraction as reported by the transfer, and stays 0 until the first progress above 0.
   */
  uploadPercent = 0
  /**
   * The latest calculation while it runs; parseData waits for it before it empties the folder.
   */
  private calculation: Promise<GCodeResult | undefined> | undefined

  /** Whether a program of its own is shown in the preview. */
  usePreviewGCode(): boolean {
    // A model that answers true has `nl1PreviewGCodePath` shown in place of the job's own program,
    // except on export.
    return false
  }

  async parseData({
    isWalkBorder,
    canvasData,
    deviceData,
  }: {
    isWalkBorder: boolean
    canvasData?: any[]
    deviceData?: any
  }) {
    const ext = this.ext as DeviceExt & { centralAxis?: { centralAxisPosition?: any } }
    // What an older job still makes would land among the files of this one.
    if (this.calculation) {
      await ext.killGcodeWorker()
      // The wait is limited, and a rejection is swallowed: only the end of the old calculation
      // matters here, not its result.
      await raceWithTimeout(this.calculation, ANSWER_LIMIT).catch(() => undefined)
    }
    await ext.fileHelper.emptyAppDirSync(ext.taskManager.tempTask.originalDataPath, true)
    await ext.deviceContext.qcm.activeGcodeGenerate()
    const parser = ext.gcodeBuilder.preProcessGcodeData()
    ext.dataParser = parser
    // Bound, because the parser calls it as its own method; it has to be in place before parse()
    // starts.
    parser.transformCurrentForGk = ext.transformCurrentForGk.bind(ext)
    await parser.parse(
      canvasData ?? (await ext.getCanvasData()),
      deviceData ?? ext.dataSource.currentDeviceData,
      ext.appContext.layerOrder,
      isWalkBorder,
    )
    const { current, base } = ext.getCurrentArea(ext.processingMode)
    const position = ext.centralAxis?.centralAxisPosition
    // The typeof test lets a position of 0 count, which a plain truth test would drop. A number
    // sets only `startX`; an object sets both coordinates.
    if (typeof position === 'number') Object.assign(current ?? base, { startX: position })
    else if (position) Object.assign(current ?? base, { startX: position.startX, startY: position.startY })
    ext.gcodeBuilder.genProcessParams()
  }

  /** Makes the job's programs. Fails when one of them could not be made: the files of the last job are gone by then. */
  calculateGCode(isExportGcode = false): Promise<GCodeResult | undefined> {
    // The comparison keeps an older calculation that ends late from clearing the field of a newer
    // one.
    const calculation = this.makePrograms(isExportGcode).finally(() => {
      if (this.calculation === calculation) this.calculation = undefined
    })
    this.calculation = calculation
    return calculation
  }

  private async makePrograms(isExportGcode: boolean): Promise<GCodeResult | undefined> {
    const { ext, state } = this
    this.setIsRepeatProcess(false)
    if (!ext.dataSource) return undefined
    // Stays false through each failure below, which is how the view model learns that there is
    // nothing to send.
    this.hasCalculateGCode = false
    state.processingMode = ext.dataSource.currentDeviceData.mode
    this.updateTimeRules()
    ext.taskDeviceInfo = { processingMode: state.processingMode }
    const { gcodeBuilder, dataParser } = ext
    ;(ext as any).updateWalkBorderGcode?.('')
    const job = complete(await gcodeBuilder.processGcode({ isExportGcode }))
    complete(await gcodeBuilder.walkBorderGcode())
    await this.getCanvasSnapshotImg()
    // The parser may have been stopped during the waits above. It was taken at the start, so the
    // flag is that of this calculation even if a new parse has replaced the extension's parser.
    if (dataParser?.stopFlag) throw new Error('interrupt')
    this.hasCalculateGCode = true
    // A `false` or an empty path falls through to the builder's own results in the next statement.
    const own = this.usePreviewGCode() && !isExportGcode && ext.taskManager.tempTask.nl1PreviewGCodePath
    return {
      code: own || job.gcode || job.outputFile,
      preViewPath: (job.noPreview && job.gcodePreViewPath) || '',
      processingMode: state.processingMode,
    }
  }

  /**
   * Lifts a time below one second to 1, so 0.4 becomes 1, while 0 and -1 pass unchanged.
   */
  async estimatedTime(): Promise<number> {
    const seconds = await this.ext.estimatedTime()
    return seconds > 0 && seconds < 1 ? 1 : seconds
  }

  /** A picture of what the job burns, for the task list. */
  async getCanvasSnapshotImg(): Promise<void> {
    const ext = this.ext as DeviceExt & { filterByMode?(data: any[], mode: string): any[] | undefined }
    // The picture is an extra: a failure is logged and the calculation goes on.
    try {
      const { canvasManager, currentDeviceData } = ext.dataSource
      const { mode, displays } = currentDeviceData
      const data = await canvasManager.canvas.getCanvasData({ vectorScaleNum: 30, imageData: false, path: false })
      const shown: any[] = ext.filterByMode?.(data, mode) ?? data
      const entryOf = (id: string) => (displays instanceof Map ? displays.get(id) : displays[id])
      // An item without a `visible` field counts as visible; only an explicit false or
      // `processIgnore` leaves it out.
      const displayIds = shown
        .filter(({ id, visible }) => visible !== false && !entryOf(id)?.processIgnore)
        .map(({ id }) => id)
      const shot = await canvasManager.canvas.getSpecifiedDisplaysShotById({ displayIds, scaleNum: 2 })
      this.canvasSnapshotImg = shot?.toDataURL('image/png', 0.8) ?? ''
    } catch (error) {
      ext.logError('no picture of the job', error)
    }
  }

  /** Sends the job. Fails with the reason: a refused check, a lost machine, or what the machine said. */
  async uploadGCode(onProgress: (fraction: number) => void, afterUpload: () => unknown): Promise<void> {
    const ext = this.ext as any
    const { state } = this
    this.isCancelUpload = false
    this.uploadPercent = 0
    // Read once, so that the ping is ignored and watched again for the same address, even if the
    // device info changes meanwhile.
    const { ip } = ext.deviceInfo
    if (ip) this.ignorePing(true, ip)
    state.uploadChecking = true
    const { processingModeData, processingParams } = ext.dataParser ?? {}
    // `hasBegun` tells whether sendJob was entered and there is something to undo, `isSettled`
    // that the caller's upload is over, and `isSent` that the job went through to the end.
    const upload = { hasBegun: false, isSettled: false, isSent: false }
    let reason = ''

    const handleProgress = (fraction: number) => {
      if (upload.isSettled) return
      // A cancel asked for before any progress is issued again here. Once `uploadPercent` is above
      // 0 this branch stays closed.
      if (this.isCancelUpload && !this.uploadPercent) {
        this.isCancelUpload = false
        void this.cancelUploadGCode()
      }
      onProgress(fraction)
      this.uploadPercent = fraction
    }
    // Keeps the name of the check for the report, while the caller gets the fixed message by which
    // it knows a refusal.
    const refuse = (check: string) => {
      reason = check
      throw new Error('checkError')
    }
    try {
      const sending = ext.uploadGCode(
        (send: () => Promise<unknown>) => this.sendJob(send, afterUpload, upload),
        refuse,
        {
          processStartPoint: state.processStartPoint,
          onProgress: handleProgress,
        },
      )
      // Waiting for a disconnect as well lets a lost machine end the upload while the sending is
      // still pending.
      await untilDisconnect(ext, sending, 'disconnect')
    } catch (error) {
      // Set before the clean-up, so that a sendJob still under way stops at its next check and
      // does not mark the job as sent.
      upload.isSettled = true
      // A name left by `refuse` wins over the general 'checkError'.
      reason ||= messageOf(error)
      if (reason === 'disconnect') void Promise.resolve(ext.fileHelper.cancelUploadGcode?.()).catch(() => undefined)
      // A job that still runs is why this one was refused; it is followed on.
      if (upload.hasBegun) {
        this.destroyProcessingEvent()
        ext.hasUploadGcode = false
        this.triggerMonitoring = false
        this.updateStepName(PROCESSING_STEP_NAMES.PREVIEW)
      }
      // Callers compare the message, so it is carried over as text, with the original error as its
      // cause.
      throw new Error(messageOf(error), { cause: error })
    } finally {
      upload.isSettled = true
      state.uploadChecking = false
      // When sendJob returned early because the page was left, there is neither a sent job nor a
      // reason, and nothing is reported.
      if (processingModeData && (upload.isSent || reason))
        ext.appContext.sensorsTrack('uploadGCode', {
          ...processingModeData,
          processingParams,
          gCodeSize: ext.gcodeSize,
          status: reason ? 'fail' : 'success',
          message: reason,
        })
      if (ip) this.ignorePing(false, ip)
    }
    // Runs after the try block, so a failure here reaches the caller without undoing the sent job.
    if (upload.isSent) await ext.afterWriteFile?.(true, false)
  }

  /** What happens between the passed checks and the machine's having the job. */
  private async sendJob(
    send: () => Promise<unknown>,
    afterUpload: () => unknown,
    upload: { hasBegun: boolean; isSettled: boolean; isSent: boolean },
  ): Promise<void> {
    const ext = this.ext as any
    const { state } = this
    upload.hasBegun = true
    // Read now, because the end of this method clears the flag. A repeat keeps its task id; a new
    // job starts without one.
    const isRepeat = !!ext.againProcess
    state.canUpdatePage = true
    this.handleSpecialProcessStatus()
    this.resetProcessStatus()
    if (!isRepeat) this.taskId = ''
    await this.getProcessStartPoint()
    this.updateBackToOriginState()
    state.currentProcessStatus = 'Sending'
    state.uploadChecking = false

    const source = ext.taskManager.tempTask
    if (this.taskId) source.id = this.taskId
    if (!(await ext.fileHelper.exists(source.gcodePath)) && !ext.isScreenPrintLayerProcess)
      throw new Error('the program of the job is missing')
    const newTaskId = await (ext.id === 'NL3' ? ext.genTaskId() : ext.genTaskIdApp(this.taskId))
    const target = ext.taskManager.getTask(ext.deviceInfo.snCode)
    const files = new TaskFiles(ext, {
      taskId: this.taskId,
      usesPreviewGCode: this.usePreviewGCode(),
      isReliefProcess: state.isReliefProcess,
    })
    await files.copyWalkBorderGCode(target)
    await files.copyPreviewGCode(target)
    await files.copyHeadAndTailCode(target)
    if (isRepeat) await files.copyTarAndPreviewSource(target)
    // The last way out before the step turns to UPLOAD: the page was left, or the upload has ended
    // during the copying.
    if (this.isRouterBack || upload.isSettled) return

    state.isDeviceInProcessing = false
    this.updateStepName(PROCESSING_STEP_NAMES.UPLOAD)
    this.triggerMonitoring = true
    await send()
    // Checked again after each long wait, so that an upload which has already failed sets no times
    // and no task id.
    if (upload.isSettled) return
    await afterUpload()
    void files.copyReliefPreview(target)
    // A repeat has copied these before sending; a new job does so afterwards.
    if (!isRepeat) await files.copyTarAndPreviewSource(target)
    if (upload.isSettled) return
    this.taskId = newTaskId || target.id
    ext.deviceInfo = { taskId: this.taskId }
    ext.hasUploadGcode = true
    // Set once the task id is in place; the report and the afterWriteFile call in uploadGCode
    // depend on it.
    upload.isSent = true
    this.setIsRepeatProcess(false)
    this.setCanvasSnapshotImg()
  }

  async cancelUploadGCode(): Promise<void> {
    const ext = this.ext as any
    if (!this.state.shouldBackToOrigin) this.isCancelUpload = true
    try {
      // A machine that already has the job needs a real cancel. Otherwise the transfer is stopped,
      // and the job's cancel follows from a timer, after the step is back at PREVIEW. If the
      // transfer does not stop in time, that timer is not set.
      if (this.isDeviceInJob) await this.cancelProcess()
      else {
        await raceWithTimeout(Promise.resolve(ext.cancelUploadGCode()), ANSWER_LIMIT)
        setTimeout(() => void this.cancelProcess(), 10)
      }
    } catch (error) {
      ext.logError('the upload was not cancelled in time', error)
    } finally {
      this.updateStepName(PROCESSING_STEP_NAMES.PREVIEW)
    }
  }

  /**
   * Runs one of the model's guarded actions and waits a moment for the machine. Tells whether it was done; nothing when
   * a check has refused it and said why.
   */
  private async perform(action: string, before: () => void = () => undefined): Promise<boolean | undefined> {
    const ext = this.ext as any
    let isRefused = false
    try {
      await raceWithTimeout(
        ext[action](
          (run: () => unknown) => {
            // Runs only when the action is let through, so a refused cancel shows no loading
            // state.
            before()
            return run()
          },
          (check: string) => {
            isRefused = true
            ext.logInfo(action, 'refused', check)
          },
        ),
        ANSWER_LIMIT,
      )
      // Undefined for a refusal lets callers tell it from false, the missing answer or failure.
      return isRefused ? undefined : true
    } catch (error) {
      ext.logError(action, 'got no answer', error)
      return false
    }
  }

  async cancelProcess(): Promise<void> {
    const { state, ext } = this
    const isConfirmed = await this.perform('cancelProcessing', () => (state.cancelProcessingLoading = true))
    state.cancelProcessingLoading = false
    // An error is shown only while the machine is still in the job; without one there is nothing
    // left to confirm.
    if (!isConfirmed && this.isDeviceInJob) ext.message.error('device.process.cancel_not_confirmed')
    // The machine's own cancel event may have set this status already; the check avoids handling
    // the cancel twice.
    if (state.currentProcessStatus !== PROCESSING_EVENT.CANCEL_PROCESS)
      this.handleDeviceEvents(PROCESSING_EVENT.CANCEL_PROCESS)
  }

  async pauseProcess(): Promise<void> {
    const { state, ext } = this
    state.pauseProcessingLoading = true
    const isPaused = await this.perform('pauseProcessing')
    state.pauseProcessingLoading = false
    // Compared with false on purpose: a refusal gives undefined and has already been explained.
    if (isPaused === false) ext.message.error('device.process.request_status_fail')
  }

  /** The user goes on at the machine: here only the checks run. */
  async restartProcess(): Promise<void> {
    await (this.ext as any).restartProcessing(() => this.updateReadyPopState(true))
  }

  async repeatProcess(): Promise<void> {
    const { state, ext } = this
    // Sends nothing yet: it sets the flag by which the next sendJob keeps the task id and copies
    // the files first.
    this.setIsRepeatProcess(true)
    this.resetProcessStatus()
    void this.getProcessStartPoint()
    // An unknown time of -1 is not written to the task.
    if (state.totalTime !== -1) ext.taskDeviceInfo = { totalTime: state.totalTime }
  }

  /**
   * The screens read the state, while sendJob reads `againProcess` on the extension, so both have
   * to change together.
   */
  setIsRepeatProcess(isRepeat: boolean): void {
    const { ext, state } = this
    state.isRepeatProcess = isRepeat
    ext.againProcess = isRepeat
    ext.againProcessStartPoint = state.processStartPoint || ''
  }

  updateReliefProcess(isReliefProcess: boolean): void {
    this.state.isReliefProcess = isReliefProcess
    this.ext.taskDeviceInfo = { isReliefProcess }
  }

  handleSpecialProcessStatus(): void {
    this.isIgnoreFinishProcessState = true
    this.isIgnoreCancelProcessState = true
  }

  ignorePing(isIgnored: boolean, ip: string): void {
    this.ext.deviceContext.ignorePing?.(isIgnored, ip)
  }

  setCanUpdatePage(canUpdate: boolean): void {
    this.state.canUpdatePage = canUpdate
  }

  setRouterBack(isBack: boolean): void {
    this.isRouterBack = isBack
  }

  /** Opens the job screens; models put their checks in front of the extension's own call. */
  async intoProcessing(): Promise<void> {
    this.ext.updateReactiveData('processing.visible', true)
  }

  resetState(): void {
    // Assigning into the same object keeps the watchers of the view model attached. It comes
    // before `instanceId` is cleared, because they write at once under the id the job has then.
    Object.assign(this.state, initialJobState())
    Object.assign(this, {
      instanceId: '',
      taskId: '',
      hasGenerateTotalTime: -1,
      hasCountTotalTime: false,
      timer: undefined,
      hasReStartTimer: false,
      hasCalculateGCode: false,
      canvasSnapshotImg: '',
      pauseTimeUse: undefined,
      triggerMonitoring: false,
      isIgnoreFinishProcessState: false,
      isIgnoreCancelProcessState: false,
      isRouterBack: false,
      isCancelUpload: false,
      uploadPercent: 0,
    })
  }

  destroy(): void {
    this.destroyProcessingEvent()
    // The timer has to be reset before resetState drops the reference to it.
    this.timer?.reset()
    this.resetState()
  }
}
