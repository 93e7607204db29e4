// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LocalizationManager } from './localization-manager'

const createHost = () => ({
  dataRoot: () => '/data',
  exists: vi.fn(async () => true),
  writeData: vi.fn(async (_path: string, _text: string) => undefined),
  updateLanguageType: vi.fn(async () => undefined),
})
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
  const manager = new LocalizationManager(createHost())
  await manager.setup()
  expect([manager.local, manager.t('common.msg.ok')]).toEqual([expected, ok])
})

test('another language is shown at once, with the texts of the machine, and the host hears of it', async () => {
  vi.useFakeTimers()
  language.mockReturnValue('en-US')
  const host = createHost()
  const manager = new LocalizationManager(host)
  await manager.setup()
  manager.updateExtLocalFile({ en: { device: { burner: 'Burner', lamp: 'Lamp' } } })
  manager.updateExtLocalFile({ en: { device: { burner: 'Laser' } }, zh: { device: { burner: '激光器' } } })
  expect(['device.burner', 'device.lamp'].map((key) => manager.t(key))).toEqual(['Laser', 'Lamp'])

  expect(await manager.updateLocal('xx')).toBeUndefined()
  expect(manager.t('common.msg.ok')).toBe('OK')
  expect(await manager.updateLocal('zh-CN')).toBe('zh-CN')
  expect([manager.t('common.msg.ok'), manager.t('device.burner')]).toEqual(['确定', '激光器'])
  expect(document.documentElement.lang).toBe('zh-CN')
  await vi.waitFor(() => expect(host.updateLanguageType).toHaveBeenLastCalledWith('zh-CN'))
  const [path, text] = host.writeData.mock.lastCall!
  expect([path, JSON.parse(text).app_v2_1.cancel]).toEqual(['/data/language/language.json', '取消'])
})
