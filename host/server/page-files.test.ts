import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestHost, type TestHost } from '../test-host'

let host: TestHost
beforeAll(async () => {
  host = await startTestHost()
})
afterAll(() => host.stop())

test('an update of the page lies over the built one until a newer one is built', async () => {
  const built = join(host.folder, 'page')
  const updates = join(host.folders.root, 'main')
  mkdirSync(updates)
  writeFileSync(join(built, 'part.js'), 'built')
  writeFileSync(join(updates, 'index.html'), '<head></head>the updated page')
  const setBuildTime = (seconds: number) => utimesSync(join(built, 'index.html'), seconds, seconds)

  setBuildTime(Date.now() / 1000 - 60)
  expect((await host.ask('/')).text).toContain('the updated page')
  expect((await host.ask('/part.js')).text).toBe('built')
  setBuildTime(Date.now() / 1000 + 60)
  expect((await host.ask('/')).text).toContain('the page')
})
