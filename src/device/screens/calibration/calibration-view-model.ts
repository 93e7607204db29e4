import { watch } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { mayUseCamera } from '@/app/services/may-use-camera'
import { BaseViewModel } from '@/app/view-model'
import { driverOf, Refused, type MarkBurner, type Status } from '@/extension-framework'
import { saveCalibration } from '../camera/photo-settings'

export class ClearBedEvent {
  static readonly eventName = 'ClearBedEvent'
}
export class BurnMarksEvent {
  static readonly eventName = 'BurnMarksEvent'
}
export class FilmMarksEvent {
  static readonly eventName = 'FilmMarksEvent'
}
export class ShowStepEvent {
  static readonly eventName = 'ShowStepEvent'
  constructor(readonly step: CalibrationStep) {}
}
export class ShowButtonTipEvent {
  static readonly eventName = 'ShowButtonTipEvent'
  constructor(readonly isShown: boolean) {}
}

/** The head leaves the bed, marks are burnt, the machine finishes them, and the phone films them. */
export type CalibrationStep = 'clear' | 'burn' | 'finish' | 'film'

interface State {
  step: CalibrationStep
  isBusy: boolean
  isBedClear: boolean
  /** The machine has the marks, or is about to get them, and has not ended them yet. */
  hasJob: boolean
  /** The user is asked to press the button on the machine. */
  asksForButton: boolean
}

interface Effects {
  /** The page has no more to do. */
  end: object
}

/** Millimetres on the bed: where the head is out of the way, and where the height is measured. */
const ASIDE = { x: 2, y: 45 }
const MIDDLE = { x: 150, y: 150 }

const FILM = { DONE: 0, CANCELLED: 1, RESTART: 2 }

/** Calibrates the phone's camera by marks that the machine burns. */
export class CalibrationViewModel extends BaseViewModel<State, Effects> {
  private readonly machine = services.deviceManager.machine!
  private readonly leaving = new AbortController()
  /** The height at which the marks are burnt. */
  private height = 0

  protected createState(): State {
    return { step: 'clear', isBusy: false, isBedClear: false, hasJob: false, asksForButton: false }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(ClearBedEvent, () => this.whileBusy('device.process.request_status_fail', this.clearBed))
    this.registerEventHandler(BurnMarksEvent, () => this.whileBusy('device.process.gcode_upload_fail', this.burnMarks))
    this.registerEventHandler(FilmMarksEvent, () => this.whileBusy('device.status.take_picture_fail', this.filmMarks))
    this.registerEventHandler(ShowStepEvent, ({ step }) => this.updateState({ step }))
    this.registerEventHandler(ShowButtonTipEvent, ({ isShown }) => this.updateState({ asksForButton: isShown }))
  }

  protected override initWatch(): void {
    // Two words may follow each other at once, and both count.
    watch(
      () => services.deviceManager.machine?.info.status,
      (status) => this.follow(status),
      { flush: 'sync' },
    )
  }

  override onDestroy(): void {
    super.onDestroy()
    this.leaving.abort()
    const { machine } = this
    if (!this.uiState.hasJob || !machine.driver) return
    machine.driver.stop().catch((error) => appLogger.warn('the marks were not cancelled', error))
  }

  private async whileBusy(failure: string, task: (burner: MarkBurner) => Promise<void>): Promise<void> {
    if (this.uiState.isBusy) return
    this.updateState({ isBusy: true })
    try {
      await task.call(this, driverOf(this.machine).markBurner!)
    } catch (error) {
      if (error instanceof Refused || this.leaving.signal.aborted) return
      appLogger.error('calibration of the camera', error)
      services.modal.showToast({ icon: 'error', msg: failure, duration: 3000 })
    } finally {
      this.updateState({ isBusy: false })
    }
  }

  private async clearBed(burner: MarkBurner): Promise<void> {
    this.updateState({ isBedClear: false })
    await burner.moveTo(ASIDE)
    this.updateState({ isBedClear: true })
  }

  private async burnMarks(burner: MarkBurner): Promise<void> {
    const { signal } = this.leaving
    const power = await burner.readPower()
    await burner.moveTo(MIDDLE)
    const height = await burner.measure()
    signal.throwIfAborted()
    const { x: offsetX, y: offsetY } = burner.offsetAt(height)
    const job = await DeApi.fileHelper.configureCorrectGcodeManifest({ power, focalLen: height, offsetX, offsetY })
    const { relateOriginalDataFoler: inputDir, relateGcodePath: outputFile, manifestName } = job
    const { code, msg } = await DeApi.wasmKit.genGCode({ inputDir, outputFile, manifestName })
    if (code) throw new Error(`the marks have no program: ${code} ${msg}`)
    signal.throwIfAborted()
    this.height = height
    this.updateState({ hasJob: true })
    try {
      await burner.send(outputFile, { signal, onProgress: () => undefined })
    } catch (error) {
      this.updateState({ hasJob: false })
      throw error
    }
    // A quick user has pressed it before the machine's answer was here.
    const { hasJob, step } = this.uiState
    this.updateState({ asksForButton: hasJob && step === 'burn' })
  }

  private follow(status?: Status): void {
    const { hasJob, step } = this.uiState
    if (!hasJob) return
    if (status === PROCESSING_EVENT.START_PROCESS && step === 'burn')
      this.updateState({ step: 'finish', asksForButton: false })
    if (status === PROCESSING_EVENT.FINISH_PROCESS) this.updateState({ hasJob: false })
    if (status !== PROCESSING_EVENT.CANCEL_PROCESS) return
    this.updateState({ step: 'burn', hasJob: false, asksForButton: false })
    services.modal.showToast({ icon: 'warning', msg: 'device.process.task_canceled', duration: 3000 })
  }

  private async filmMarks(): Promise<void> {
    if (!(await mayUseCamera())) return
    const { snCode } = this.machine.info
    const { code, ...marks } = await DeApi.openNative.startVideoRecordAndCorrect(snCode)
    if (code === FILM.RESTART)
      services.modal.showToast({
        icon: 'warning',
        msg: 'editor.camera_location_calibration.film_again',
        duration: 3000,
      })
    if (code === FILM.DONE) {
      sensorsTrack('photoAlignment', { name: 'calibrationValues' })
      saveCalibration(snCode, { ...marks, correctFocalLen: this.height })
      const msg = 'editor.camera_location_calibration.calibration_succeeded'
      services.modal.showToast({ icon: 'success', msg, duration: 3000 })
    }
    if (code === FILM.DONE || code === FILM.CANCELLED) this.sendEffect({ end: {} })
  }
}
