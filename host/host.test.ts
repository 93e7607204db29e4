import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startHost } from './host'
import { withoutSecrets } from './log'
import { openSettings } from './settings'
import { startTestHost, type TestHost } from './test-host'

let host: TestHost
beforeAll(async () => {
  host = await startTestHost()
})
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

test('of two hosts that start at once on one folder one is refused, and a start that fails leaves it free', async () => {
  const options = {
    dataFolder: join(host.folder, 'shared'),
    pageFolder: host.folders.main,
    packagesFolder: '',
    shim: '',
  }
  await expect(startHost({ ...options, port: 99_999 })).rejects.toThrow('port')
  const started = await Promise.allSettled([0, 0].map((port) => startHost({ ...options, port })))
  const running = started.flatMap((each) => (each.status === 'fulfilled' ? [each.value] : []))
  expect(running).toHaveLength(1)
  await running[0].close()
})

test('settings keep what people change by hand, and a file that cannot be read', () => {
  const file = join(host.folder, 'settings.json')
  const log = vi.fn()
  const settings = openSettings(file, log)
  settings.set('language', 'en')
  writeFileSync(file, '\uFEFF{"cloud": "https://a"}')
  settings.set('language', 'de')
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ cloud: 'https://a', language: 'de' })
  for (const damaged of ['{"cloud": "https://a",}', 'null']) {
    writeFileSync(file, damaged)
    expect(openSettings(file, log).get('cloud', '')).toBe('')
    expect(readFileSync(file + '.bad', 'utf8')).toBe(damaged)
  }
  expect(log).toHaveBeenCalledTimes(2)
})

test.each([
  ['{"password":"a b, \\"c","name":"Box"}', '{"password":"***","name":"Box"}'],
  [JSON.stringify({ body: '{"pwd":"a b, c","n":1}' }), String.raw`{"body":"{\"pwd\":\"***\",\"n\":1}"}`],
  ['password: a b, c', 'password: ***'],
  ['/login?token=a%20b&page=2', '/login?token=***&page=2'],
  ['authorization: Bearer a.b, host: c', 'authorization: ***, host: c'],
  ['sent with Bearer a.b-c= to c', 'sent with Bearer *** to c'],
  ['{"password":"cut o', '{"password":***'],
])('the log hides what is secret in %s', (text, shown) => expect(withoutSecrets(text)).toBe(shown))
