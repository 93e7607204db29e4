import { afterEach, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
afterEach(() => app?.close())

test('a newcomer is led through the editor once', async () => {
  app = await startApp({ isNewcomer: true })
  const { page } = app
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).first().tap()
  await tap('Agree and continue')
  await tap('New project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await tap('TK2')

  const guide = page.locator('.editor-guide')
  for (const step of ['1/4', '2/4', '3/4', '4/4']) {
    await guide.getByText(step).waitFor()
    // The dark around the text leads on too.
    if (step === '2/4') await guide.tap({ position: { x: 20, y: 200 } })
    else await guide.getByRole('button').tap()
  }
  await guide.waitFor({ state: 'detached' })
  await page.getByText('Framing settings').waitFor({ state: 'hidden' })
  await tap('Text')
  await expect.poll(() => page.evaluate(() => dCanvasManager.pages.canvas!.selection.displays.length)).toBe(1)

  await page.reload()
  await page.getByRole('button', { name: 'New project' }).first().waitFor()
  expect(await page.evaluate(() => localStorage.getItem('new-guide-record'))).toBe('edit-guide-complete')
  expect(app.errors).toEqual([])
})
