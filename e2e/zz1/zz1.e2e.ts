/*
 * Takes a new user from the first screen to a finished job on the plain ZZ1, then through a
 * cancelled job and a design that is too large. Taps go to the page, while `press` works the
 * machine's own panel, so both sides are driven as a person would. The scenes share one app and
 * one project and depend on their order.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawShapes } from '../editor'
import { pressAt, stateOf } from '../harness'
import { startWithZz1 } from './app'
import { startZz1 } from './machine'

let app: Awaited<ReturnType<typeof startWithZz1>>
beforeAll(async () => {
  app = await startWithZz1(startZz1)
})
afterAll(() => app?.close())

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first()
const tap = (name: string | RegExp) => button(name).tap()
const told = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor()
const tapSheet = (name: string) => app.page.locator('.common-modal').getByRole('button', { name, exact: true }).tap()
const stateNow = async () => (await stateOf(app.atMachine)).state
/**
 * Presses on the machine's panel and, if `then` is given, waits until the page shows that text,
 * which proves that the news has arrived there.
 */
async function press(action: object, then?: string) {
  // Its button does nothing before it has a job.
  await expect.poll(stateNow).not.toBe('idle')
  await pressAt(app.atMachine, action)
  if (then) await told(then)
}

test('a model that nobody knew is found, frames, burns, is paused and cancelled, and keeps to its bed', async () => {
  const { page } = app
  await tap('Agree and continue')
  await tap('Connect machine')
  await page.getByRole('dialog').getByRole('button', { name: 'ZZ1' }).tap()
  await tap('Done')
  // The safety training can wait.
  await tap('Cancel')
  await tap('Create your first project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.waitForURL(/#\/editor/)
  await tap('Shapes')
  await page.locator('.shapes-popup__panel button').first().tap()
  // The next step needs a shape on the canvas; a selection shows that the tap has added one.
  await page.waitForFunction(() => dCanvasManager.selection.count)

  await tap('Process')
  await tapSheet('Process')
  await tap('Start anyway')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  await tap('Framing')
  await tap('Stop framing')
  await tap('Send to machine')
  await press({ action: 'start' }, 'Processing')
  await tap('Pause')
  await told('Paused')
  // The same button that starts a job also resumes a paused one.
  await press({ action: 'start' }, 'Processing')
  // At this speed the rest of the job is over almost at once.
  await press({ action: 'speed', factor: 1e6 }, 'Job complete')
  const { complaints, revision } = await stateOf(app.atMachine)
  expect(complaints).toEqual([])
  expect(revision).toBeGreaterThan(0)

  // Back to normal speed, or the second job would be finished before it could be cancelled.
  await pressAt(app.atMachine, { action: 'speed', factor: 1 })
  await tap('Process again')
  await tap('Send to machine')
  await press({ action: 'start' }, 'Processing')
  await tap('Cancel')
  await tap('Stop')
  await page.waitForURL(/#\/editor/)
  // The page has already moved on, while the machine may still need a moment to become idle.
  await expect.poll(stateNow).toBe('idle')

  // 350 wide on a bed of 300, so it can't fit wherever it is placed.
  await drawShapes(page, { id: 'long', x: 10, y: 10, width: 350, height: 10 })
  await tap('Process')
  await tapSheet('Process')
  await told('The design reaches beyond the working area. Move it inside or make it smaller.')
  expect(app.errors).toEqual([])
})
