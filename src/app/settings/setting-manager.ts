import { withTimeout } from '@/common/timing'
import { ref, shallowRef } from 'vue'
import { getCloudLinks } from '../cloud/config'
import { getDomain } from '../cloud/domains'
import { checkResourceVersion, type UpdateCheckResult } from '../cloud/versions'
import { appLogger } from '../log/app-logger'
import { getCurrentUnitConfig, getUnitConfig, setStoredUnit, type UnitType } from '@/common/units'
import { DebugModeMockKey, readDebugData, writeDebugData, type DebugData } from './debug-settings'
import { LaterRemindInfo } from './later-remind'

export type CurveQuality = 'best' | 'high' | 'medium'

/** Treatment of an imported image that is larger than the view of a pad. */
export const ImageFit = { ASK_ANYTIME: 'ask', AUTO_YES: 'yes', AUTO_NO: 'no' } as const
export type ImageFit = (typeof ImageFit)[keyof typeof ImageFit]

export interface SoftUpdateResult extends Partial<UpdateCheckResult> {
  shouldUpdate: boolean
  /** The check failed or took too long. */
  isRequestedError: boolean
}

interface SettingParts {
  /** Keeps JSON values under upper-case keys. */
  storage: { get<T>(key: string, fallback: T): T; set(key: string, value: unknown): void }
  localization: {
    local: string
    supportLangs: { label: string; lang: string }[]
    updateLocal(code: string): Promise<unknown>
  }
  updateMessages(): Promise<unknown>
  host: {
    version: string
    getAppVersion(): Promise<string>
    appContentId(): Promise<string>
    openBrowser(address: string): Promise<unknown>
  }
  showNewSoftDialog(): unknown
  /** Tells the canvas whether vectors show their fill. */
  setVectorFill(isShown: boolean): void
}

const KEYS = {
  quality: 'SETTING_QUALITY',
  snapping: 'SETTING_SNAPPING',
  accurateHitArea: 'ACCURATE_HIT_AREA',
  vectorFill: 'SETTING_VECTOR_FILL',
  operationPrompt: 'SETTING_OPERATION_PROMPT',
  autoUpdateExt: 'SETTING_AUTO_UPDATE_EXT',
  language: 'LANG_KEY',
  imageFit: 'SETTING_IMAGE_FIT',
  dxfParser: 'SETTING_DXF_PARSER',
  dxfPrecision: 'SETTING_DXF_PRECISION',
} as const

const CHECK_TIME = 5000

function readJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '')
  } catch {
    return undefined
  }
}

function readFlag(key: string, fallback: boolean): boolean {
  const value = readJson(key)
  return typeof value === 'boolean' ? value : fallback
}

function readNumber(key: string, fallback: number): number {
  const value = readJson(key)
  return typeof value === 'number' ? value : fallback
}

const writeSetting = (key: string, value: boolean | number | string) => localStorage.setItem(key, String(value))

/** The user's settings as reactive values, each written back when it changes. */
export class SettingManager {
  readonly unit = ref(getCurrentUnitConfig())
  readonly quality
  readonly enable_snapping = ref(readFlag(KEYS.snapping, true))
  readonly accurate_hit_area = ref(readFlag(KEYS.accurateHitArea, false))
  readonly display_vector_fill = ref(readFlag(KEYS.vectorFill, true))
  readonly operation_prompt = ref(readFlag(KEYS.operationPrompt, true))
  readonly autoUpdateDeviceExt = ref(readFlag(KEYS.autoUpdateExt, true))
  readonly langKey
  readonly image_fit = ref((localStorage.getItem(KEYS.imageFit) as ImageFit | null) || ImageFit.AUTO_YES)
  readonly isParseDxfPrecise = ref(localStorage.getItem(KEYS.dxfParser) === 'new')
  /** Largest gap between the ends of lines that a construction drawing joins (mm). */
  readonly parseDxfData = ref(readNumber(KEYS.dxfPrecision, 0.01))
  readonly debugMode = ref(readDebugData())

  readonly app_version = ref('')
  readonly lastCheckUpdateResult = shallowRef<SoftUpdateResult>()
  readonly isShowSoftUpdateDialog = ref(false)
  readonly isNeedCheckHotFix = ref(false)

  constructor(private readonly parts: SettingParts) {
    this.quality = ref(parts.storage.get<CurveQuality>(KEYS.quality, 'high') || 'high')
    // A later change shows at the next start.
    parts.setVectorFill(this.display_vector_fill.value)
    this.langKey = ref(parts.localization.local)
    parts.host
      .getAppVersion()
      .then((version) => {
        this.app_version.value = version
      })
      .catch((error) => appLogger.warn('no application version', error))
  }

  updateUnit(unit: UnitType): void {
    this.unit.value = { ...this.unit.value, ...getUnitConfig(unit) }
    setStoredUnit(unit)
  }

  updateQuality(quality: CurveQuality): void {
    this.parts.storage.set(KEYS.quality, quality)
    this.quality.value = quality
  }

  async updateLangKey(code: string): Promise<void> {
    if (code === this.langKey.value || !(await this.parts.localization.updateLocal(code))) return
    writeSetting(KEYS.language, code)
    this.langKey.value = code
  }
  getSupportLangList(): { name: string; value: string }[] {
    return this.parts.localization.supportLangs.map(({ label, lang }) => ({ name: label, value: lang }))
  }
  /** Brings newer message tables, when there are any. */
  async updateLangeFile(): Promise<void> {
    try {
      await this.parts.updateMessages()
    } catch (error) {
      appLogger.error('message tables were not updated', error)
    }
  }

  updateEnableSnapping(isOn: boolean): void {
    writeSetting(KEYS.snapping, isOn)
    this.enable_snapping.value = isOn
  }

  updateAccurateHitArea(isOn: boolean): void {
    writeSetting(KEYS.accurateHitArea, isOn)
    this.accurate_hit_area.value = isOn
  }

  updateDisplayVectorFill(isOn: boolean): void {
    writeSetting(KEYS.vectorFill, isOn)
    this.display_vector_fill.value = isOn
  }

  updateOperationPrompt(isOn: boolean): void {
    writeSetting(KEYS.operationPrompt, isOn)
    this.operation_prompt.value = isOn
  }

  updateAutoUpdateDeviceExt(isOn: boolean): void {
    writeSetting(KEYS.autoUpdateExt, isOn)
    this.autoUpdateDeviceExt.value = isOn
  }

  updateImageFit(fit: ImageFit): void {
    writeSetting(KEYS.imageFit, fit)
    this.image_fit.value = fit
  }

  updatePreciseParseDxf(isPrecise: boolean): void {
    writeSetting(KEYS.dxfParser, isPrecise ? 'new' : 'old')
    this.isParseDxfPrecise.value = isPrecise
  }

  updateParseDxfData(precision: number): void {
    writeSetting(KEYS.dxfPrecision, precision)
    this.parseDxfData.value = precision
  }

  updateDebugData(data: Partial<DebugData>): void {
    writeDebugData(data)
    this.debugMode.value = readDebugData()
  }

  openTermsUrl() {
    return this.open(getCloudLinks().terms)
  }
  openPrivacyUrl() {
    return this.open(getCloudLinks().privacy)
  }
  openSafetyUrl() {
    return this.open(getCloudLinks().safety)
  }
  openHelpCenterUrl() {
    return this.open(getCloudLinks().helpCenter)
  }
  openProjectUrl() {
    return this.open(getDomain().domain.projects)
  }
  openShopUrl() {
    return this.open(getCloudLinks().shop)
  }
  private async open(address: string) {
    if (address) await this.parts.host.openBrowser(address)
    else appLogger.warn('this page has no address here')
  }

  /** Looks for a newer application; a failure or a long silence is kept as a result of its own. */
  async checkSoftUpdate(): Promise<void> {
    const { host } = this.parts
    try {
      const [contentId, version] = await Promise.all([host.appContentId(), host.getAppVersion()])
      this.app_version.value = version
      const mockKey = DebugModeMockKey.MOCK_APP_VERSION_KEY
      const result = await withTimeout(() => checkResourceVersion(version, contentId, { mockKey }), CHECK_TIME)
      this.lastCheckUpdateResult.value = result ? { ...result, isRequestedError: false } : undefined
    } catch (error) {
      appLogger.warn('application update check failed:', String(error))
      this.lastCheckUpdateResult.value = { isRequestedError: true, shouldUpdate: false }
    }
  }

  /**
   * Offers the newer application that the last check found and tells whether it is due. Only when there is none may the
   * page's own resources look for an update. Who asks himself hears of it also when he wanted to be reminded later.
   */
  showUpdateDialog({ isAsked = false, showsDialog = true } = {}): boolean | undefined {
    try {
      const result = this.lastCheckUpdateResult.value
      if (!result?.shouldUpdate) {
        this.isNeedCheckHotFix.value = true
        return
      }
      if (!isAsked && LaterRemindInfo.check({ version: result.latestVersion })) {
        this.isShowSoftUpdateDialog.value = false
        return false
      }
      if (showsDialog) this.parts.showNewSoftDialog()
      else if (!isAsked) this.isNeedCheckHotFix.value = true
      this.isShowSoftUpdateDialog.value = true
      return true
    } catch (error) {
      appLogger.error('update dialog', error)
      this.isShowSoftUpdateDialog.value = !isAsked
      return !isAsked
    }
  }
}
