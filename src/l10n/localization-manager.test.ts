// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LocalizationManager } from './localization-manager'

const createHost = (files: Record<string, unknown> = {}) => ({
  dataRoot: () => '/data',
  exists: vi.fn(async (path: string) => !path.includes('l10n') || path in files),
  readJson: async (path: string) => files[path],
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
  ['zh-HK', null, 'zh-hant', '確定'],
  ['de-AT', null, 'de', 'OK'],
  ['nl-BE', null, 'nl', 'OK'],
  ['en-US', 'zh-CN', 'zh-CN', '确定'],
])('a system in %s with the choice %s speaks %s', async (system, chosen, expected, ok) => {
  language.mockReturnValue(system)
  if (chosen) localStorage.setItem('LANG_KEY', chosen)
  const manager = new LocalizationManager(createHost())
  await manager.setup()
  expect(manager.local).toEqual(expected)
  expect(manager.t('common.msg.ok')).toEqual(ok)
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
  expect(manager.t('common.msg.ok')).toBe('确定')
  expect(manager.t('device.burner')).toBe('激光器')
  expect(document.documentElement.lang).toBe('zh-CN')
  manager.updateExtLocalFile({ de: { device: { lamp: 'Leuchte' } } })
  for (const code of ['en-US', 'de', 'zh-CN']) await manager.updateLocal(code)
  await manager.updateLocal('de')
  expect(manager.t('device.lamp')).toBe('Leuchte')
  await manager.updateLocal('zh-CN')
  await vi.waitFor(() => expect(host.updateLanguageType).toHaveBeenLastCalledWith('zh-CN'))
  const [path, text] = host.writeData.mock.lastCall!
  expect(path).toBe('/data/language/language.json')
  expect(JSON.parse(text).app_v2_1.cancel).toBe('取消')
})

test('newer texts of the data folder stand in for the shipped ones, unless they would harm a screen', async () => {
  language.mockReturnValue('en-US')
  const files: Record<string, unknown> = { '/data/l10n/package.json': { version: '1.0.1' } }
  const manager = new LocalizationManager(createHost(files))
  await manager.setup()
  files['/data/l10n/en-US.json'] = {
    common: { msg: { ok: 'Fine', cancel: 'a { b', confirm: ['x'] }, menu: 'no texts below it' },
    setting: { copyright: '{previousYear} to {year}', unit: '{owner}' },
  }
  files['/data/l10n/zh-CN.json'] = { common: { msg: { ok: '好' } } }
  const before = { cancel: manager.t('common.msg.cancel'), unit: manager.t('setting.unit') }
  await manager.useNewerTables()
  expect(manager.t('common.msg.ok')).toBe('OK')

  files['/data/l10n/package.json'] = { version: '99.0.0' }
  manager.updateExtLocalFile({ en: { common: { msg: { save: 'Keep' } } } })
  await manager.useNewerTables()
  expect(manager.version).toBe('99.0.0')
  expect(manager.t('common.msg.ok')).toBe('Fine')
  expect(manager.t('common.msg.save')).toBe('Keep')
  expect(manager.t('setting.copyright', { previousYear: 1, year: 2 })).toBe('1 to 2')
  expect({ cancel: manager.t('common.msg.cancel'), unit: manager.t('setting.unit') }).toEqual(before)
  await manager.updateLocal('zh-CN')
  expect(manager.t('common.msg.ok')).toBe('好')
})

test('texts of a machine that comes while newer ones are being read are shown, too', async () => {
  language.mockReturnValue('en-US')
  const files: Record<string, unknown> = {
    '/data/l10n/package.json': { version: '99.0.0' },
    '/data/l10n/en-US.json': {},
  }
  const manager = new LocalizationManager({
    ...createHost(files),
    async readJson(path) {
      if (path.endsWith('en-US.json')) manager.updateExtLocalFile({ en: { device: { lamp: 'Lamp' } } })
      return files[path]
    },
  })
  await manager.setup()
  await manager.useNewerTables()
  expect(manager.t('device.lamp')).toBe('Lamp')
})
