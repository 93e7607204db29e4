import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app?.close())

test('the served page reaches the host as a native page does', async () => {
  const answers = await app.page.evaluate(async () => {
    const native = (globalThis as any).LinkNative
    const saved = await fetch('/savefile?type=fullpath&path=notes/a%26b.txt&isAppend=false', {
      method: 'POST',
      body: 'hello',
    })
    const { filePath } = await saved.json()
    const read = await fetch(`http://${native.getAppMainPath()}//${encodeURI(filePath)}`)
    return { root: native.getAPPHomePath(), filePath, text: await read.text() }
  })
  expect(answers).toEqual({ root: app.dataFolder, filePath: `${app.dataFolder}/notes/a&b.txt`, text: 'hello' })
  expect(app.errors).toEqual([])
})
