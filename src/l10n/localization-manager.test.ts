// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LocalizationManager } from './localization-manager'

const host = {
  dataRoot: () => '/data',
  exists: vi.fn(async () => true),
  writeData: vi.fn(async () => undefined),
  updateLanguageType: vi.fn(async () => undefined),
}
const language = vi.spyOn(navigator, 'language', 'get')

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

test.each([
  ['en-GB', null, 'en-US', 'OK'],
  ['zh-Hant-TW', null, 'zh-CN', '确定'],
  ['zh-HK', null, 'zh-hant', 'OK'],
  ['de-AT', null, 'de', 'OK'],
  ['en-US', 'zh-CN', 'zh-CN', '确定'],
])('a system in %s with the choice %s speaks %s', async (system, chosen, expected, ok) => {
  language.mockReturnValue(system)
  if (chosen) localStorage.setItem('LANG_KEY', chosen)
  const manager = new LocalizationManager(host)
  await manager.setup()
  expect([manager.local, manager.t('common.msg.ok')]).toEqual([expected, ok])
})

test('another language is shown at once, with the texts of the machine, and the host hears of it', async () => {
  language.mockReturnValue('en-US')
  const manager = new LocalizationManager(host)
  await manager.setup()
  manager.extMessages = { zh: { device: { burner: '激光器' } } }

  expect(await manager.updateLocal('xx')).toBeUndefined()
  expect(manager.t('common.msg.ok')).toBe('OK')
  vi.useFakeTimers()
  expect(await manager.updateLocal('zh-CN')).toBe('zh-CN')
  expect([manager.t('common.msg.ok'), manager.t('device.burner')]).toEqual(['确定', '激光器'])
  expect(document.documentElement.lang).toBe('zh-CN')
  await vi.advanceTimersByTimeAsync(1000)
  expect(host.writeData).toHaveBeenLastCalledWith('/data/language/language.json', expect.stringContaining('材料'))
  expect(host.updateLanguageType).toHaveBeenLastCalledWith('zh-CN')
})
