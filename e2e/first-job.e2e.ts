import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App

beforeAll(async () => {
  app = await startApp({ machines: ['TK2'], speed: 20 })
})

afterAll(() => app?.close())

test('a first job by hand', async () => {
  const { page } = app
  const shot = (name: string) => page.screenshot({ path: `/tmp/shots/job-${name}.png` })
  await page.getByRole('button', { name: 'Agree and continue' }).tap()
  await page.waitForURL(/#\/main\/home/)
  await page.waitForTimeout(1500)
  await shot('1-home')
  await page.getByRole('button', { name: 'New project' }).first().tap()
  await page.waitForTimeout(600)
  await shot('2-sheet')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.waitForTimeout(1000)
  await shot('3-model')
  await page.getByRole('button', { name: 'TK2' }).tap()
  await page.waitForTimeout(1500)
  await shot('4-chosen')
  await page.getByRole('button', { name: 'New project' }).first().tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.waitForURL(/#\/editor/)
  await page.waitForTimeout(2500)
  await shot('5-editor')
  console.log(app.errors)
  expect(app.errors).toEqual([])
})
