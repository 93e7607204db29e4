import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startHost } from './host'
import { openSettings } from './settings'
import { startTestHost, type TestHost } from './test-host'

let host: TestHost
beforeAll(async () => void (host = await startTestHost()))
afterAll(() => host.stop())

test('a second host leaves the data of the first alone', async () => {
  const { root, main } = host.folders
  const start = () =>
    startHost({ port: 0, dataFolder: root, pageFolder: main, packagesFolder: join(host.folder, 'exts'), shim: '' })
  await expect(start()).rejects.toThrow(host.url)
  // What is left of a host that was killed stops nobody, whoever answers there now.
  const other = await startTestHost()
  for (const address of ['http://127.0.0.1:1/', other.url]) {
    writeFileSync(join(root, 'running-at'), address)
    await (await start()).close()
  }
  await other.stop()
})

test('settings keep what people change by hand, and a file that cannot be read', () => {
  const file = join(host.folder, 'settings.json')
  const log = vi.fn()
  const settings = openSettings(file, log)
  settings.set('language', 'en')
  writeFileSync(file, '{"cloud": "https://a"}')
  settings.set('language', 'de')
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ cloud: 'https://a', language: 'de' })
  writeFileSync(file, '{"cloud": "https://a",}')
  expect(openSettings(file, log).get('cloud', '')).toBe('')
  expect(readFileSync(file + '.bad', 'utf8')).toContain('https://a')
  expect(log).toHaveBeenCalledOnce()
})
