import { afterAll, beforeAll, expect, test } from 'vitest'
import { pressAt, startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['TK2'], speed: 20 })
})
afterAll(() => app?.close())

const tap = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first().tap()
const tapSheet = (name: string) => app.page.locator('.common-modal').getByRole('button', { name, exact: true }).tap()
const told = (text: string) => app.page.getByText(text).first().waitFor()

/** Switches the machine, and waits until the application has noticed. */
async function power(on: boolean, isNoticed = true): Promise<void> {
  await pressAt(app.machines[0], { action: 'power', on })
  if (isNoticed) await app.page.waitForFunction((is) => DE.deviceManager.connected === is, on)
}

test('a machine that is off is told at every step, and the way goes on when it is back', async () => {
  const { page } = app
  await power(false, false)
  await tap('Agree and continue')
  await tap('Connect machine')
  await told('No machine found')
  await power(true, false)
  await tap('Refresh')
  await page.getByRole('dialog').getByRole('button', { name: 'TK2' }).tap()
  await tap('Done')
  // The safety training can wait.
  await tap('Cancel')

  await tap('Create your first project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.waitForURL(/#\/editor/)
  await tap('Shapes')
  await page.locator('.shapes-popup__panel button').first().tap()
  await page.waitForFunction(() => dCanvasManager.selection.count)

  // Messages go by themselves.
  await Promise.all([told('Connection lost'), power(false)])
  await tap('Process')
  await Promise.all([told('Connect a machine first.'), tapSheet('Framing')])
  // The job can be looked at all the same.
  await tapSheet('Process')
  await tap('Start anyway')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  await Promise.all([told('Connect a machine first.'), tap('Send to machine')])

  await power(true)
  await tap('Send to machine')
  await told('Ready to start')
  await power(false)
  await told('The machine may still be working.')
  await power(true)
  expect(app.errors).toEqual([])
})
