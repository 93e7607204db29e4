/*
 * Follows a first start through consent, language, stored files and a second tab. Both tests use
 * one app and browser context, and the second relies on the consent given in the first. Reloads
 * stand between writing and reading, so what is found has really been kept.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app?.close())

test('the first start asks for consent; language and files are there after a reload', async () => {
  const { page, errors } = app
  const agree = page.getByRole('button', { name: 'Agree and continue' })
  await agree.waitFor()
  // A reload is no consent.
  await page.goto(app.url)
  // The button is there again after the page was opened anew; only this tap counts as consent.
  await agree.tap()
  await page.waitForURL(/#\/main\/home\?stack-key=\w{8}$/)
  await page.getByRole('link', { name: 'Projects' }).tap()
  await page.getByRole('heading', { name: 'Projects' }).waitFor()

  // The page goes on without its cookies.
  await app.context.clearCookies()
  await page.evaluate(async () => {
    await DE.settingManager.updateLangKey('zh-CN')
    // The blank and the ampersand in the name show that paths survive their way to the storage and
    // back.
    await DeApi.fileHelper.writeJSON('notes/a & b.json', { text: 'kept' })
  })
  const chinese = page.getByRole('heading', { name: '项目' })
  // The new language has to be on screen before the reload, or the reload could cut the change
  // short.
  await chinese.waitFor()
  await page.reload()
  await chinese.waitFor()
  const file = await page.evaluate(() => DeApi.fileHelper.readJSON('notes/a & b.json'))
  expect(file).toEqual({ text: 'kept' })

  // The consent is asked for once.
  await page.goto(app.url)
  await page.waitForURL(/#\/main\/home\?stack-key=\w{8}$/)
  expect(errors).toEqual([])
})

test('only one tab works at a time: the user chooses which', async () => {
  // A link inside #app shows that the application itself runs in this tab and not the question
  // about tabs.
  const home = (tab: App['page']) => tab.locator('#app').getByRole('link').first().waitFor()
  const second = await app.context.newPage()
  await second.goto(app.url)
  await second.getByRole('button', { name: 'Use it here' }).tap()
  await home(second)
  await app.page.getByRole('button', { name: 'Use it here' }).waitFor()
  await second.close()
  // With the other tab closed, a reload is enough to work here again, without a tap on the button.
  await app.page.reload()
  await home(app.page)
  expect(app.errors).toEqual([])
})
