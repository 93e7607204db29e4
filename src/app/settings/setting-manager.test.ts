// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { KeyValueStorage } from '../files/storage'
import { checkResourceVersion } from '../cloud/versions'
import { LaterRemindInfo } from './later-remind'
import { SettingManager } from './setting-manager'

vi.mock('../cloud/versions', () => ({ checkResourceVersion: vi.fn() }))
const check = vi.mocked(checkResourceVersion)

const showNewSoftDialog = vi.fn()
const localization = { local: 'en-US', supportLangs: [], updateLocal: vi.fn() }
const host = {
  version: '2.1.0',
  getAppVersion: async () => '2.1.0',
  appContentId: async () => 'lmr-app',
  openBrowser: vi.fn(),
}
const start = () =>
  new SettingManager({
    storage: new KeyValueStorage(),
    localization,
    host,
    updateMessages: vi.fn(),
    showNewSoftDialog,
    setVectorFill: vi.fn(),
  })

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  localStorage.clear()
})
afterEach(() => void vi.useRealTimers())

const valuesOf = (manager: SettingManager) => ({
  unit: manager.unit.value.current,
  quality: manager.quality.value,
  snapping: manager.enable_snapping.value,
  accurate: manager.accurate_hit_area.value,
  fill: manager.display_vector_fill.value,
  prompt: manager.operation_prompt.value,
  autoUpdate: manager.autoUpdateDeviceExt.value,
  fit: manager.image_fit.value,
  preciseDxf: manager.isParseDxfPrecise.value,
  dxfPrecision: manager.parseDxfData.value,
})

test('settings begin with their defaults and outlive a restart', async () => {
  const manager = start()
  const defaults = { snapping: true, accurate: false, fill: true, prompt: true, autoUpdate: true, preciseDxf: false }
  expect(valuesOf(manager)).toEqual({ ...defaults, unit: 'mm', quality: 'high', fit: 'yes', dxfPrecision: 0.01 })

  manager.updateUnit('in')
  manager.updateQuality('best')
  manager.updateEnableSnapping(false)
  manager.updateAccurateHitArea(true)
  manager.updateDisplayVectorFill(false)
  manager.updateOperationPrompt(false)
  manager.updateAutoUpdateDeviceExt(false)
  manager.updateImageFit('ask')
  manager.updatePreciseParseDxf(true)
  manager.updateParseDxfData(0.1)
  localization.updateLocal.mockResolvedValueOnce(undefined).mockResolvedValueOnce('de')
  await manager.updateLangKey('xx')
  expect(manager.langKey.value).toBe('en-US')
  await manager.updateLangKey('de')
  expect(manager.langKey.value).toBe('de')
  expect(localStorage.LANG_KEY).toBe('de')
  manager.updateDebugData({ testEnv: '   ', mockAppVersion: '1.0' })

  const changed = valuesOf(manager)
  expect(changed).toEqual({
    unit: 'in',
    quality: 'best',
    snapping: false,
    accurate: true,
    fill: false,
    prompt: false,
    autoUpdate: false,
    fit: 'ask',
    preciseDxf: true,
    dxfPrecision: 0.1,
  })
  const restarted = start()
  expect(valuesOf(restarted)).toEqual(changed)
  expect(restarted.debugMode.value).toMatchObject({ testEnv: '', mockAppVersion: '1.0', displayIp: 'Hidden' })
  localStorage.SETTING_SNAPPING = 'null'
  expect(start().enable_snapping.value).toBe(true)
})

test('a newer application is offered, not again for three days when the user puts it off', async () => {
  const manager = start()
  const offer = async (latestVersion: string) => {
    check.mockResolvedValueOnce({ shouldUpdate: true, latestVersion } as any)
    await manager.checkSoftUpdate()
    return manager.showUpdateDialog()
  }
  expect(await offer('2.2')).toBe(true)
  expect(showNewSoftDialog).toHaveBeenCalledTimes(1)
  LaterRemindInfo.update({ version: '2.2' })
  vi.advanceTimersByTime(3 * 86_400_000)
  expect(await offer('2.2')).toBe(false)
  expect(await offer('2.3')).toBe(true)
  vi.advanceTimersByTime(1)
  expect(await offer('2.2')).toBe(true)
  expect(manager.isNeedCheckHotFix.value).toBe(false)
})

test('a service that is silent for five seconds counts as a failed check', async () => {
  const manager = start()
  check.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 6000, { shouldUpdate: true })))
  const checked = manager.checkSoftUpdate()
  await vi.advanceTimersByTimeAsync(5000)
  await checked
  await vi.advanceTimersByTimeAsync(5000)
  expect(manager.lastCheckUpdateResult.value).toEqual({ isRequestedError: true, shouldUpdate: false })
  expect(manager.showUpdateDialog()).toBeUndefined()
  expect(manager.isNeedCheckHotFix.value).toBe(true)
})
