/*
 * Turns the events of the job screens into calls on one machine's job and copies that job's
 * reactive state back to where the screens read it. The add event has to come first: it stores the
 * extension with its job and starts the watchers behind the mirrored keys, and until then calls on
 * the job are skipped. A calculation supplies the program paths and the time, and an upload hands
 * that time on to the job once the files are over. The mirrored values sit in records keyed by
 * instance id. On destroy the watchers stop, and the job is torn down unless it asks to be kept.
 */
import { effectScope, watch, type EffectScope } from 'vue'
import { BaseViewModel } from '@/app/view-model/base-view-model'
import type { DeviceExt } from '../core/device-ext'
import type { BaseProcessing } from './base-processing'
import * as events from './job-events'
import { PROCESSING_STEP_NAMES, type JobState } from './job-state'

/** From the controller's fields to the keys that the screens read, each a record by instance id. */
const MIRRORED: Partial<Record<keyof JobState, string>> = {
  pauseProcessingLoading: 'pauseProcessingLoadingState',
  cancelProcessingLoading: 'cancelProcessingLoadingState',
  totalTime: 'totalTimeState',
  timeUse: 'timeUseState',
  realTimeUse: 'realTimeUseState',
  showReadyPop: 'showReadyPopState',
  stepName: 'stepNameState',
  pressHeatingVisible: 'pressHeatingVisibleState',
  isDeviceInProcessing: 'isDeviceInProcessingState',
  isProcessingPaused: 'isProcessingPausedState',
  isProcessingFinished: 'isProcessingFinishedState',
  isProcessingCanceled: 'isProcessingCanceledState',
  currentProcessStatus: 'currentProcessState',
  isShowEstimateTime: 'isShowEstimateTime',
  isShowCountTime: 'isShowCountTime',
  isConnected: 'isConnected',
  canUpdatePage: 'canUpdatePage',
  isRepeatProcess: 'isRepeatProcess',
  processStartPoint: 'processStartPoint',
  shouldBackToOrigin: 'shouldBackToOrigin',
  uploadChecking: 'uploadChecking',
  processingMode: 'processingMode',
  isReliefProcess: 'isReliefProcess',
  totalTaskTime: 'totalTaskTime',
}

/**
 * One match anywhere refuses the name. The dot and white space count too, so `part1` passes while
 * `part.1` and `part 1` do not.
 */
const FORBIDDEN_IN_NAMES = /[/\\:*?"'<>|&!();`.\s]/
const FORTY_WATTS = 40

type CheckStatus = '' | 'loading' | 'success' | 'fail'

/**
 * Built anew on each call, so that view models share no records. The last line gives each screen
 * key of MIRRORED its own empty record, which lets a screen index it by instance id before a first
 * value has arrived.
 */
const initialState = () => ({
  curMultiTaskTime: 0,
  isCalculateGCode: false,
  gCodePath: '' as string | string[],
  preViewPath: '',
  /** Why there is no program; the job cannot be sent then. */
  isCalculateFailed: false,
  calculateEstimatedTime: false,
  uploadPercentage: 0,
  isUploadingGCode: false,
  cancelUploadLoading: false,
  nl1HasChecked: false,
  nl1NeedCheckAgain: false,
  nl1ProcessCheckBottomStatus: '' as CheckStatus,
  nl1ProcessCheckHeaderStatus: '' as CheckStatus,
  tkAirAssistTipShow: false,
  deviceSupType: '001',
  processingImage: '',
  takeProcessingPhotoLoading: false,
  saveProcessingPhotoLoading: false,
  backupProcessingFileLoading: false,
  isShowSaveProcessingPhotoPopup: false,
  movingLaserHeadStatus: false,
  ...Object.fromEntries(Object.values(MIRRORED).map((key) => [key, {} as Record<string, any>])),
})
/**
 * `Object.fromEntries` loses the mirrored key names, so the Record half is what lets them be read.
 * A misspelled key is therefore not caught by the compiler.
 */
export type MultiProcessState = ReturnType<typeof initialState> & Record<string, any>

/** Stands between the job screens and the job of one machine. */
export class MultiProcessViewModel extends BaseViewModel<MultiProcessState> {
  ext: (DeviceExt & Record<string, any>) | undefined
  /**
   * Set together with `ext` in addProcess; showTask and reportJob rely on both being there.
   */
  multiProcess: BaseProcessing | undefined
  /**
   * Groups the watchers of the current job, so that one stop() ends them together.
   */
  private mirror: EffectScope | undefined

  protected createState(): MultiProcessState {
    return initialState()
  }

  protected setEventHandler(): void {
    const on = this.registerEventHandler.bind(this) as (type: any, handler: (event: any) => unknown) => void
    // Looks the job up when the event arrives. At registration there is none yet, so binding it
    // here would freeze `undefined`.
    const job = (run: (job: BaseProcessing) => unknown) => () => this.multiProcess && run(this.multiProcess)
    on(events.AddProcessEvent, this.addProcess)
    on(events.CalculateGCodeEvent, this.calculateGCode)
    on(events.UploadGCodeEvent, this.uploadGCode)
    on(events.CancelUploadGCodeEvent, this.cancelUploadGCode)
    on(events.CancelProcessEvent, this.cancelProcess)
    on(
      events.PauseProcessEvent,
      job((process) => process.pauseProcess()),
    )
    on(
      events.RestartProcessEvent,
      job((process) => process.restartProcess()),
    )
    // Clears the figure of the last upload once the job has been reset for another run.
    on(events.RepeatProcessEvent, async () => {
      await this.multiProcess?.repeatProcess()
      this.updateState({ uploadPercentage: 0 })
    })
    on(events.UpdateReadyPopStateEvent, ({ visible }) => this.multiProcess?.updateReadyPopState(visible))
    on(events.UpdateStepNameEvent, ({ stepName }) => this.multiProcess?.updateStepName(stepName))
    on(
      events.RemoveProcessEvent,
      job((process) => process.destroy()),
    )
    on(
      events.ResetProcessStateEvent,
      job((process) => process.resetProcessStatus()),
    )
    on(events.CheckBeforeProcessOnNL1Event, this.checkBeforeProcessOnNL1)
    on(events.CheckBeforeRestartProcessOnNL1Event, this.checkBeforeRestartProcessOnNL1)
    on(events.SaveProcessingPhotoEvent, this.saveProcessingPhoto)
    on(events.CloseSaveProcessingPhotoPopupEvent, this.closeSaveProcessingPhotoPopup)
    on(events.BackupProcessingFileEvent, this.backupProcessingFile)
    on(events.MovingLaserHeadStatusEvent, ({ movingLaserHeadStatus }) => this.updateState({ movingLaserHeadStatus }))
    // A running calculation sets the path itself when it is done, so a switch of the view leaves
    // it alone meanwhile.
    on(events.SetGcodePathByIsShowCurrentEvent, ({ isShowCurrent }) => {
      const { ext } = this
      if (!this.uiState.isCalculateGCode && ext?.getGcodePath)
        this.updateState({ gCodePath: ext.getGcodePath(ext, isShowCurrent) })
    })
    // -1, the unknown time, stands in when there is no extension or it cannot tell the time.
    on(events.UpdateCurTaskTimeEvent, () =>
      this.updateState({ curMultiTaskTime: this.ext?.getCurTaskTime?.(this.ext) ?? -1 }),
    )
  }

  /**
   * Read from the job each time, so it turns empty once the job is destroyed. Methods that wait
   * take a copy first, which keeps their late updates in the right record.
   */
  private get instanceId(): string {
    return this.multiProcess?.instanceId ?? ''
  }

  /**
   * On NL3 the calculated time is that of a single task and has its own key; elsewhere it is the
   * total of the job. Both keys are mirrored as well, so the job's own fields write to them too.
   */
  private get timeKey(): string {
    return this.ext?.id === 'NL3' ? 'totalTaskTime' : 'totalTimeState'
  }

  /**
   * The instance id has to be on the job before the watchers start, because their first run
   * already writes under it. A task id means the page was opened for an existing job.
   */
  private addProcess({ ext, taskId }: events.AddProcessEvent): void {
    const process: BaseProcessing = ext.processing
    this.ext = ext
    this.multiProcess = process
    process.instanceId = ext.instanceId
    process.setCanUpdatePage(!!taskId)
    process.setRouterBack(false)
    // Number() lets a power of 40 and of '40' both match; a missing power becomes 0 and shows no
    // tip.
    const hasAirAssistTip = (ext.id === 'TK2' || ext.id === 'TK3') && Number(ext.deviceInfo.power ?? 0) === FORTY_WATTS
    this.updateState({ tkAirAssistTipShow: hasAirAssistTip })
    // Without this the watchers of the job added before would go on writing into the same state.
    this.mirror?.stop()
    // A detached scope is not ended along with a component's scope that happens to be active now;
    // only stop() ends it.
    this.mirror = effectScope(true)
    this.mirror.run(() => {
      // `immediate` copies the present values at once, and `sync` passes on each change before the
      // job's next statement runs. Falsy values arrive as undefined: a `timeUse` of 0 or a flag of
      // false becomes undefined, while a `totalTime` of -1 stays -1.
      for (const [field, key] of Object.entries(MIRRORED))
        watch(
          () => process.state[field as keyof JobState] || undefined,
          (value) => this.updateState({ [key]: { [process.instanceId]: value } }),
          { immediate: true, flush: 'sync' },
        )
    })
  }

  /**
   * With a task id nothing is calculated and that job's files are shown. Otherwise the time is
   * first set to unknown, then the programs are published, and last the time, so the preview does
   * not wait for the estimate.
   */
  private async calculateGCode({ taskId }: events.CalculateGCodeEvent): Promise<void> {
    const { ext, multiProcess } = this
    if (!ext || !multiProcess) return
    if (taskId) {
      this.showTask(taskId)
      return
    }
    // Copied before the first wait, so that all updates of this run go to one record and one key.
    const { instanceId, timeKey } = this
    this.updateState({
      isCalculateGCode: true,
      isCalculateFailed: false,
      calculateEstimatedTime: true,
      [timeKey]: { [instanceId]: -1 },
    })
    try {
      const result = await multiProcess.calculateGCode()
      // The job returns nothing when it has no data source; throwing sends that case down the same
      // path as a failed calculation.
      if (!result) throw new Error('no processing data')
      const { code, preViewPath, processingMode } = result
      // The relief flag needs both the mode and a preview path. uploadGCode later reads it from
      // here and hands it to the job.
      this.updateState({
        gCodePath: code,
        preViewPath,
        isCalculateGCode: false,
        isReliefProcess: { [instanceId]: processingMode === 'RELIEF_PROCESS' && !!preViewPath },
      })
      // Not awaited, so measuring the files does not hold up the estimate.
      void this.reportJob(code)
      const seconds = await multiProcess.estimatedTime()
      localStorage.setItem('process_estimated_time', String(seconds))
      this.updateState({ [timeKey]: { [instanceId]: seconds } })
      ext.getMultiTaskTime?.(ext)
    } catch (error) {
      ext.logError('the job could not be calculated', error)
      // When only the estimate fails, the programs exist and `hasCalculateGCode` is true, so the
      // job still counts as sendable.
      this.updateState({ isCalculateFailed: !multiProcess.hasCalculateGCode })
    } finally {
      this.updateState({ isCalculateGCode: false, calculateEstimatedTime: false })
    }
  }

  /** A page that was opened for a job that is on its way shows that job's files. */
  private showTask(taskId: string): void {
    const { ext, multiProcess } = this
    multiProcess!.callProcessPage(taskId)
    const task = ext!.taskManager.tempTask
    task.id = taskId
    // An extension with its own rule for paths decides alone. Otherwise the job says whether the
    // separate preview program is shown. Spreading `false` adds no key, so without relief
    // `preViewPath` keeps its value.
    if (ext!.getGcodePath) this.updateState({ gCodePath: ext!.getGcodePath(ext, false), isCalculateGCode: false })
    else
      this.updateState({
        gCodePath: multiProcess!.usePreviewGCode() ? task.nl1PreviewGCodePath : task.gcodePath,
        ...(multiProcess!.state.isReliefProcess && { preViewPath: task.previewPath }),
      })
  }

  private async reportJob(code: string | string[]): Promise<void> {
    const { appContext, deviceInfo, dataParser, dataSource, fileHelper } = this.ext!
    appContext.sensorsTrack('startProcess', {
      result: 'success',
      extId: deviceInfo.instanceId,
      layerCount: appContext.utils.getImportLayerCount?.(dataSource.canvasManager.exportCanvasJSON?.(false)),
      ...dataParser?.processingModeData,
      processingParams: dataParser?.processingParams,
    })
    // flat() treats one path and a list of layer paths alike. Files that are not there add
    // nothing, and a sum of 0 sends no second report.
    let gcodeSize = 0
    for (const path of [code].flat())
      if (await fileHelper.exists(path)) gcodeSize += await fileHelper.getFileSize(path, true)
    if (gcodeSize > 0) appContext.sensorsTrack('generateGCode', { gcodeSize })
  }

  private async uploadGCode(): Promise<void> {
    const { ext, multiProcess, instanceId } = this
    if (!ext || !multiProcess) return
    this.updateState({ uploadPercentage: 0, isUploadingGCode: true })
    // Turns a fraction into a percentage with two decimals: 0.12344 gives 1234 after rounding and
    // then 12.34. Anything above 1 is capped at 100.
    const showProgress = (fraction: number) =>
      this.updateState({ uploadPercentage: Math.min(Math.round(fraction * 10_000) / 100, 100) })
    // Run by the job after the files are over, and it reads the time only then, so an estimate
    // that came in during the upload still counts. An unknown time of -1 is truthy and is passed
    // on; a missing one is skipped.
    const tellTimes = () => {
      const total = this.uiState[this.timeKey]?.[instanceId]
      if (total && ext.id === 'NL3') multiProcess.updateTotalTime(ext.getCurTaskTime?.(ext) ?? -1, total)
      else if (total) multiProcess.updateTotalTime(total)
      multiProcess.updateReliefProcess(!!this.uiState.isReliefProcess?.[instanceId])
    }
    try {
      await multiProcess.uploadGCode(showProgress, tellTimes)
    } catch (error: any) {
      ext.logError('the job was not sent', error)
      // `checkError` is the message the job throws when a check has refused it; that case is
      // logged but raises no upload error on the screen.
      if (!ext.isShowingFlammability && error?.message !== 'checkError') this.sendEffect({ uploadGcodeError: {} })
    } finally {
      this.updateState({ isUploadingGCode: false })
    }
  }

  private async cancelUploadGCode(): Promise<void> {
    this.updateState({ cancelUploadLoading: true })
    await this.multiProcess?.cancelUploadGCode()
    this.updateState({ cancelUploadLoading: false })
  }

  /**
   * During an upload the transfer is what gets cancelled, and the success effect is not sent from
   * here.
   */
  private async cancelProcess(): Promise<void> {
    if (this.uiState.isUploadingGCode) return this.cancelUploadGCode()
    await this.multiProcess?.cancelProcess()
    this.sendEffect({ cancelProcessingSuccess: {} })
  }

  // Checks of the base plate and the head

  private async checkPart(part: 'Bottom' | 'Header'): Promise<boolean> {
    const { ext } = this
    const isBottom = part === 'Bottom'
    const check = isBottom ? ext?.checkProcessBottomBoard : ext?.checkProcessHead
    // A machine without this check passes, with no effect sent and no status changed.
    if (!ext || !check) return true
    // The method was taken off the extension above, so call() has to give it its `this` back.
    const { isSuccess, msg, toast } = await check.call(ext, ext.dataSource)
    this.sendEffect(
      isBottom
        ? {
            checkProcessBottomInfo: {
              isSuccess,
              msg,
              toast,
              title: 'mobile.device.base_plate_exception',
              type: 'baseBoard',
            },
          }
        : { checkProcessHeadInfo: { isSuccess, msg, toast } },
    )
    // The key is put together from the part: 'Bottom' gives `nl1ProcessCheckBottomStatus`.
    // Renaming these state keys means changing this line.
    this.updateState({ [`nl1ProcessCheck${part}Status`]: isSuccess ? 'success' : 'fail' })
    return isSuccess
  }

  /**
   * The head is checked only after the base plate has passed. Both flags end up as the opposite of
   * the result, so a failure leaves them true and asks for another check.
   */
  private async checkBeforeProcessOnNL1(): Promise<boolean> {
    const { ext } = this
    if (ext?.id !== 'NL3') return true
    this.updateState({ nl1HasChecked: true, nl1NeedCheckAgain: false, nl1ProcessCheckBottomStatus: 'loading' })
    const info = ext.getProcessModeInfo?.(ext.processingMode)
    if (info) this.sendEffect({ processModeInfo: { headName: info.headName } })
    let passes = await this.checkPart('Bottom')
    if (passes) {
      this.updateState({ nl1ProcessCheckHeaderStatus: 'loading' })
      passes = await this.checkPart('Header')
    }
    this.updateState({ nl1HasChecked: !passes, nl1NeedCheckAgain: !passes })
    return passes
  }

  private async checkBeforeRestartProcessOnNL1(): Promise<boolean> {
    if (this.ext?.id !== 'NL3') return true
    const bottom = await this.checkPart('Bottom')
    // The head check stands first so that it runs even when the base plate has failed; with
    // `bottom` in front, && would skip it.
    return (await this.checkPart('Header')) && bottom
  }

  // Photo and copy of the job on the machine

  private closeSaveProcessingPhotoPopup(): void {
    // An object URL keeps its image in memory until it is revoked. Emptying the state afterwards
    // keeps a second call from revoking it again.
    if (this.uiState.processingImage) URL.revokeObjectURL(this.uiState.processingImage)
    this.updateState({ isShowSaveProcessingPhotoPopup: false, processingImage: '' })
  }

  private async saveProcessingPhoto(): Promise<void> {
    const { ext } = this
    if (!ext) return
    const { appContext, deviceInfo, deviceContext, fileHelper } = ext
    // An app that offers no permission request yields undefined here, which counts as a refusal.
    if (!(await appContext.requestPhotoPermission?.())) {
      appContext.toast('相册权限未开启')
      return
    }
    // Taken from the device's work file status, not from `processingImage` in the screens' state,
    // which closing the popup empties.
    const photo = deviceInfo.workFileStatus?.processingImage
    this.closeSaveProcessingPhotoPopup()
    this.updateState({ saveProcessingPhotoLoading: true })
    try {
      const path = `${deviceContext.appDataPath}/processingImage.jpg`
      // The album takes the picture by its path, so the file has to be written first.
      await fileHelper.write(path, photo)
      await fileHelper.saveImageToAlbum(path)
      ext.message.success('device.qx402.take_photo_success')
    } catch (error) {
      ext.logError('the photo was not saved', error)
      ext.message.error('device.qx402.take_photo_fail')
    } finally {
      this.updateState({ saveProcessingPhotoLoading: false })
    }
  }

  private async backupProcessingFile({ fileName }: events.BackupProcessingFileEvent): Promise<void> {
    const { ext } = this
    if (!ext) return
    ext.appContext.sensorsTrack('buttonClick', { elementId: 'backFileConfirm' })
    // An empty name is refused here too, before the loading flag or the machine's backup status
    // changes.
    if (!fileName || FORBIDDEN_IN_NAMES.test(fileName)) {
      setTimeout(() => ext.message.warning('device.qx402.format_error'), 100)
      return
    }
    this.updateState({ backupProcessingFileLoading: true })
    ext.updateWorkFileStatus?.({ backup: true })
    try {
      await ext.apis!.backupFiles({ data: { filename: fileName, filetype: 'qf' } })
      ext.message.success(events.BACKUP_FILE_RESULT[0])
      this.sendEffect({ closeBackupProcessingFilePopup: {} })
    } catch (error: any) {
      // Only a numeric code that did not come from axios is taken as the machine's answer and used
      // as an index. Other errors use entry 4, and so does a code without an entry, such as 99.
      const isFromMachine = !error?.isAxiosError && typeof error?.code === 'number'
      ext.message.warning(events.BACKUP_FILE_RESULT[isFromMachine ? error.code : 4] ?? events.BACKUP_FILE_RESULT[4])
    } finally {
      this.updateState({ backupProcessingFileLoading: false })
      ext.updateWorkFileStatus?.({ backup: false })
    }
  }

  /**
   * The watchers stop first, so the reset in destroy() no longer reaches the screens' state.
   */
  override onDestroy(): void {
    super.onDestroy()
    this.mirror?.stop()
    const process = this.multiProcess
    if (!process) return
    // A kept job that was left at the preview carries this flag, and sendJob then returns before
    // sending. addProcess clears it when the page comes back.
    if (process.state.stepName === PROCESSING_STEP_NAMES.PREVIEW) process.setRouterBack(true)
    process.setIsRepeatProcess(false)
    if (process.shouldReserveProcess()) return
    this.ext?.logInfo('MultiProcessViewModel Destroy removeProcess')
    process.destroy()
  }
}
