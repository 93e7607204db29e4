import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app?.close())

test('the first start asks for consent; language and files are there after a reload', async () => {
  const { page, errors } = app
  await page.getByRole('button', { name: 'Agree and continue' }).tap()
  await page.waitForURL(/#\/main\/home\?stack-key=\w{8}$/)

  await page.evaluate(async () => {
    const { DE, DeApi } = globalThis as any
    await DE.settingManager.updateLangKey('zh-CN')
    await DeApi.fileHelper.writeJSON('notes/a & b.json', { text: 'kept' })
  })
  await page.reload()
  await page.waitForURL(/#\/main\/home/)
  await page.waitForFunction('globalThis.DE?.settingManager')
  const found = await page.evaluate(async () => ({
    language: document.documentElement.lang,
    file: await (globalThis as any).DeApi.fileHelper.read2JSON('notes/a & b.json'),
  }))
  expect(found).toEqual({ language: 'zh-CN', file: { text: 'kept' } })
  expect(errors).toEqual([])
})
