import { watch } from 'vue'
import { appLogger } from '../log/app-logger'
import { services } from '../services'
import { DeApi } from '../services/de-api'
import { BaseViewModel } from '../view-model'
import { LaterRemindInfo } from './later-remind'
import type { SoftUpdateResult } from './setting-manager'

export class GetUpdateResultEvent {
  static readonly eventName = 'GetUpdateResultEvent'
}
export class UpdateNowEvent {
  static readonly eventName = 'UpdateNowEvent'
}
export class LaterRemindEvent {
  static readonly eventName = 'LaterRemindEvent'
}
class ShouldShowUpdateDialogEvent {
  static readonly eventName = 'ShouldShowUpdateDialogEvent'
}
class OpenUpdateUrlEvent {
  static readonly eventName = 'OpenUpdateUrlEvent'
}

const noOffer = () => ({ newVersion: 'latest', description: '', downloadUrl: '', shouldUpdate: false })

/** State of the dialog that offers a newer application. */
export class SoftUpdateViewModel extends BaseViewModel {
  protected createState() {
    DeApi.getAppVersion()
      .then((currentVersion) => this.updateState({ currentVersion }))
      .catch((error) => appLogger.warn('no application version', error))
    return { currentVersion: '', ...noOffer(), isShouldShowDialog: false, isAlreadyShow: false }
  }

  protected setEventHandler(): void {
    const openDownload = () => DeApi.updateAppVersion(this._uiState.downloadUrl)
    this.registerEventHandler(GetUpdateResultEvent, this.getUpdateResult)
    this.registerEventHandler(UpdateNowEvent, openDownload)
    this.registerEventHandler(OpenUpdateUrlEvent, openDownload)
    this.registerEventHandler(LaterRemindEvent, () =>
      LaterRemindInfo.update({ version: services.settingManager.lastCheckUpdateResult.value?.latestVersion }),
    )
    this.registerEventHandler(ShouldShowUpdateDialogEvent, this.offerOnce)
  }

  protected override initWatch(): void {
    watch(
      services.settingManager.isShowSoftUpdateDialog,
      (isShouldShowDialog) => this.updateState({ isShouldShowDialog }),
      { immediate: true },
    )
  }

  private getUpdateResult(): SoftUpdateResult | undefined {
    const { app_version, lastCheckUpdateResult, langKey } = services.settingManager
    const result = lastCheckUpdateResult.value
    this.updateState({
      currentVersion: app_version.value,
      ...noOffer(),
      ...(result && {
        newVersion: result.latestVersion || 'latest',
        description: result.changeLog?.[langKey.value === 'zh-CN' ? 'zh' : 'en'] ?? '',
        downloadUrl: result.downloadUrl?.[0] ?? '',
        shouldUpdate: result.shouldUpdate,
      }),
    })
    return result
  }

  private async offerOnce(): Promise<void> {
    if (this._uiState.isAlreadyShow) return
    await services.settingManager.checkSoftUpdate()
    services.settingManager.showUpdateDialog()
    this.updateState({ isAlreadyShow: true })
  }
}
