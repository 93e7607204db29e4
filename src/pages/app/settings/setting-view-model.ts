import { watch } from 'vue'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { getDomain } from '@/app/cloud/domains'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import * as events from '@/app/settings/events'
import { BaseViewModel } from '@/app/view-model'

const RELOAD_DELAY = 500

const trackChoice = (name: string, type: string) => sensorsTrack('adjustSetting', { name, type })
const trackSwitch = (name: string, isOn: boolean) => sensorsTrack('switch', { name, type: isOn ? 'on' : 'off' })
const trackLink = (elementId: string) => sensorsTrack('buttonClick', { elementId })

function readSettings() {
  const { settingManager: manager } = services
  return {
    unit: manager.unit.value.current,
    lang: manager.langKey.value,
    quality: manager.quality.value,
    isEnableSnapping: manager.enable_snapping.value,
    isAccurateHitArea: manager.accurate_hit_area.value,
    isDisplayVectorFill: manager.display_vector_fill.value,
    isEnableOperationPrompt: manager.operation_prompt.value,
    autoCheckExtUpdate: manager.autoUpdateDeviceExt.value,
    imageFit: manager.image_fit.value,
    isParseDxfPrecise: manager.isParseDxfPrecise.value,
    parseDxfData: manager.parseDxfData.value,
    debugMode: manager.debugMode.value,
    checkUpdateResult: manager.lastCheckUpdateResult.value,
  }
}

const noTexts = { langList: [] as { name: string; value: string }[], currentAppVersion: '' }
type SettingState = ReturnType<typeof readSettings> & typeof noTexts

/** Shows the user's settings to the screens that change them, and passes the changes on. */
export class SettingViewModel extends BaseViewModel<SettingState> {
  protected createState(): SettingState {
    return { ...readSettings(), ...noTexts }
  }

  protected override initWatch(): void {
    watch(readSettings, (settings) => this.updateState(settings))
    this.readVersion().catch((error) => appLogger.warn('no application version', error))
  }

  protected setEventHandler(): void {
    this.handleChoices()
    this.handleSwitches()
    this.handleLinks()
    this.registerEventHandler(events.SetDebugModeEvent, this.changeDebugMode)
    this.registerEventHandler(events.GetAllDebugData, () =>
      this.updateState({ debugMode: services.settingManager.debugMode.value }),
    )
  }

  private handleChoices(): void {
    const { settingManager: manager } = services
    this.registerEventHandler(events.SetUnitEvent, ({ unit }) => {
      trackChoice('canvasUnit', unit)
      manager.updateUnit(unit)
    })
    this.registerEventHandler(events.SetLanguageEvent, ({ lang }) => {
      trackChoice('language', lang)
      return manager.updateLangKey(lang)
    })
    this.registerEventHandler(events.GetSupportLanguageEvent, () =>
      this.updateState({ langList: manager.getSupportLangList() }),
    )
    this.registerEventHandler(events.SetQualityEvent, ({ quality }) => {
      trackChoice('vectorQuality', quality)
      manager.updateQuality(quality)
    })
    this.registerEventHandler(events.SetImageFitEvent, ({ imageFit }) => manager.updateImageFit(imageFit))
    this.registerEventHandler(events.SetDxfValueEvent, ({ value }) => manager.updateParseDxfData(value))
  }

  private handleSwitches(): void {
    const { settingManager: manager } = services
    this.registerEventHandler(events.SetAutoSnappingEvent, ({ isAuto }) => {
      trackSwitch('autoSnapping', isAuto)
      manager.updateEnableSnapping(isAuto)
    })
    this.registerEventHandler(events.SetPreciseVectorPathEvent, ({ isPrecise }) => {
      trackSwitch('preciseSelection', isPrecise)
      manager.updateAccurateHitArea(isPrecise)
    })
    this.registerEventHandler(events.SetDisplayVectorFillEvent, ({ isDisplay }) => {
      trackSwitch('graphicFillStatus', isDisplay)
      manager.updateDisplayVectorFill(isDisplay)
    })
    this.registerEventHandler(events.SetOperationPromptEvent, ({ isPrompt }) => {
      trackSwitch('operationPrompt', isPrompt)
      manager.updateOperationPrompt(isPrompt)
    })
    this.registerEventHandler(events.SetAutoUpdateDeviceExtEvent, ({ isAuto }) => {
      trackSwitch('pluginAutoUpdate', isAuto)
      manager.updateAutoUpdateDeviceExt(isAuto)
    })
    this.registerEventHandler(events.SetIsPreciseDxfFileParseEvent, ({ isParse }) =>
      manager.updatePreciseParseDxf(isParse),
    )
  }

  private handleLinks(): void {
    const { settingManager: manager } = services
    this.registerEventHandler(events.CheckAppVersionEvent, async ({ isNeedShowDialog = true }) => {
      await manager.checkSoftUpdate()
      manager.showUpdateDialog({ isAsked: true, showsDialog: isNeedShowDialog })
    })
    this.registerEventHandler(events.OpenAppUpdateUrlEvent, ({ url }) => {
      const address = url ?? manager.lastCheckUpdateResult.value?.downloadUrl?.[0]
      return address && DeApi.updateAppVersion(address)
    })
    this.registerEventHandler(events.OpenPrivacyUrlEvent, () => manager.openPrivacyUrl())
    this.registerEventHandler(events.OpenTermsUrlEvent, () => manager.openTermsUrl())
    this.registerEventHandler(events.OpenSafetyUrlEvent, () => manager.openSafetyUrl())
    this.registerEventHandler(events.OpenProjectUrlEvent, () => {
      trackLink('QuorvelProjects')
      return manager.openProjectUrl()
    })
    this.registerEventHandler(events.OpenHelpCenterUrlEvent, () => {
      trackLink('helpCenter')
      return manager.openHelpCenterUrl()
    })
    this.registerEventHandler(events.OpenShopUrlEvent, () => {
      trackLink('shop')
      return manager.openShopUrl()
    })
  }

  private async readVersion(): Promise<void> {
    const [version, build] = await Promise.all([DeApi.getAppVersion(), DeApi.app.getAppBuildVersion()])
    this.updateState({ currentAppVersion: build && build !== version ? `${version} (${build})` : version })
  }

  /** Materials and sign-ins belong to the servers that they came from. */
  private changeDebugMode({ debugMode }: events.SetDebugModeEvent): void {
    if (debugMode.testEnv !== services.settingManager.debugMode.value.testEnv) services.userCenterManager.logout()
    localStorage.removeItem(getDomain().LOCAL_MATERIALS)
    services.settingManager.updateDebugData(debugMode)
    setTimeout(() => void DeApi.app.reloadData(), RELOAD_DELAY)
  }
}
