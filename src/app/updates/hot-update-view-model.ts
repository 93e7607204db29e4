/*
 * Turns the events of the update dialog into calls of appHotFixManager and mirrors their course in
 * the state. A check fills in the result and decides about the popup; a start runs through
 * download and check to success or failed, with a percentage for each of the two phases. The
 * manager keeps the check result that the download relies on, so a start needs an earlier
 * successful check.
 */
import { sensorsTrack } from '../analytics/sensors-track'
import type { UpdateCheckResult } from '../cloud/versions'
import { appLogger } from '../log/app-logger'
import { services } from '../services'
import { BaseViewModel } from '../view-model'

class CheckHotUpdateEvent {
  static readonly eventName = 'CheckHotUpdateEvent'
  constructor(
    readonly platformFormVersion: string,
    readonly webVersion: string,
  ) {}
}
export class StartHotUpdateEvent {
  static readonly eventName = 'StartHotUpdateEvent'
}
export class CancelHotUpdateEvent {
  static readonly eventName = 'CancelHotUpdateEvent'
}
export class RebootAppEvent {
  static readonly eventName = 'RebootAppEvent'
}

export type HotUpdateStep =
  'changeLog' | 'changeLogForce' | 'appVersionLow' | 'download' | 'check' | 'success' | 'failed'

interface HotUpdateState {
  isShowPopup: boolean
  currentStep: HotUpdateStep
  /** Fractions. */
  downloadPercent: number
  checkingPercent: number
  checkResult: UpdateCheckResult | null | false
  isForceUpdate: boolean
}

/** Leads the user through an update of the application's own page. */
export class HotUpdateViewModel extends BaseViewModel<
  HotUpdateState,
  { checkShouldUpdateResult: { isNeed: boolean } }
> {
  protected createState(): HotUpdateState {
    // Starts from the manager's last result, so a view model created after a check shows the popup
    // without a new request.
    const { checkResult } = services.appHotFixManager
    return {
      isShowPopup: checkResult?.shouldUpdate ?? false,
      currentStep: 'changeLog',
      downloadPercent: 0,
      checkingPercent: 0,
      checkResult,
      isForceUpdate: checkResult?.forceUpdate ?? false,
    }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(CheckHotUpdateEvent, this.checkShouldUpdate)
    this.registerEventHandler(StartHotUpdateEvent, this.update)
    this.registerEventHandler(CancelHotUpdateEvent, this.cancelUpdate)
    this.registerEventHandler(RebootAppEvent, () => services.appHotFixManager.reboot())
  }

  private async checkShouldUpdate({ platformFormVersion, webVersion }: CheckHotUpdateEvent): Promise<void> {
    try {
      const checkResult = await services.appHotFixManager.checkUpdate(platformFormVersion, webVersion)
      if (checkResult) {
        const { shouldUpdate, forceUpdate } = checkResult
        this.updateState({ isShowPopup: shouldUpdate, isForceUpdate: forceUpdate })
        // Sent for a negative answer too. The inner record is new each time, so observers also
        // hear a repeated equal answer.
        this.sendEffect({ checkShouldUpdateResult: { isNeed: shouldUpdate } })
      }
      // Null and false are stored as well, but they leave the popup as it was.
      this.updateState({ checkResult })
    } catch (error) {
      // Not rethrown: after a failed check the state stays unchanged.
      appLogger.error('check web source update error ======> ', error)
    }
  }

  private async update(): Promise<void> {
    const manager = services.appHotFixManager
    // Read once before any waiting, so the click and the outcome are tracked with the same
    // version.
    const hotfixVersion = manager.checkResult?.latestVersion ?? ''
    const report = (result: string) => sensorsTrack('operationResult', { name: 'hotfix', result, hotfixVersion })
    // Both percentages go back to 0, so a second attempt does not begin with the bar of the first.
    const begin = (currentStep: HotUpdateStep) =>
      this.updateState({ currentStep, downloadPercent: 0, checkingPercent: 0 })

    sensorsTrack('buttonClick', { elementId: 'instantUpdate', hotfixVersion })
    try {
      begin('download')
      const file = await manager.update((downloadPercent) => this.updateState({ downloadPercent }))
      // The download answers undefined when the result holds no address; throwing leads to
      // 'failed' instead of a check without a file.
      if (!file) throw new Error('nothing was downloaded')
      begin('check')
      await manager.checkWithProgress(file, (checkingPercent) => this.updateState({ checkingPercent }))
      report('success')
      this.updateState({ currentStep: 'success' })
    } catch (error) {
      report('fail')
      appLogger.error('update error ======> ', error)
      // A download that ends with the message 'cancel' returns to the change log, the step that
      // cancelUpdate sets, rather than showing a failure.
      this.updateState({ currentStep: (error as Error).message === 'cancel' ? 'changeLog' : 'failed' })
    }
  }

  private cancelUpdate(): void {
    this.updateState({ currentStep: 'changeLog' })
    services.appHotFixManager.cancelUpdate()
  }
}
