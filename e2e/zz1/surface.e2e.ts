/*
 * Measures a hill on the simulated bed through the surface wizard, then burns a job that has to
 * follow it. `openSurfacePage` brings the app to the settings page, `startMeasuring` marks two
 * corners and starts the run, and the test uses that twice: once to break off, once to finish.
 * What counts in the end is the machine's own list of complaints.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { placeOf, pressAt, stateOf } from '../harness'
import { openSurfacePage } from './with-surface'

let app: Awaited<ReturnType<typeof openSurfacePage>>
beforeAll(async () => {
  app = await openSurfacePage()
})
afterAll(() => app?.close())

const button = (name: string) => app.page.getByRole('button', { name, exact: true })
const tap = (name: string) => button(name).first().tap()
const tapSheet = (name: string) => app.page.locator('.common-modal').getByRole('button', { name, exact: true }).tap()
/**
 * Bound to the wizard, because the sheet behind it has buttons of the same name, such as 'Close'.
 */
const tapWizard = (name: string) => app.page.locator('.surface-wizard').getByRole('button', { name, exact: true }).tap()
const told = (text: string | RegExp) => app.page.getByText(text).first().waitFor()
const place = async () => (await stateOf(app.atMachine)).position

/** Brings the head to the corners of a square of ten centimetres over the hill, and marks them. */
async function startMeasuring() {
  const { page } = app
  await tap('Measure')
  // The moves add up: the first corner lies one move right and down from the start, the second two
  // further, so three in all.
  for (const [corner, moves] of [1, 2].entries()) {
    for (const direction of ['right', 'bottom'])
      for (let move = 0; move < moves; move++) {
        const before = await place()
        await tap(`Move the laser head: ${direction}`)
        // Waits until the head has really moved; otherwise the next tap could start from the old
        // place, or 'Mark' could take it.
        await expect.poll(place).not.toEqual(before)
      }
    await button('Mark').nth(corner).tap()
    await page.locator('.corner.marked').nth(corner).waitFor()
  }
  await tapWizard('Next')
  await tapWizard('Start measuring')
}

test('a hill is measured, one of its points again, and then the beam follows it', async () => {
  const { page } = app
  // Whoever leaves halfway gets the head back, and no surface.
  await startMeasuring()
  // Matches a single-digit count out of 100, so the run has begun but is far from its end when it
  // is closed.
  await told(/[1-9] \/ 100/)
  await tapWizard('Close')
  await expect.poll(place).toEqual({ x: 0, y: 0 })
  await expect.poll(() => button('Preview').isDisabled()).toBe(true)

  await startMeasuring()
  await told('Adjust the surface')
  const view = page.locator('.surface-wizard__picture')
  // The picture can be tapped only once its status message has gone.
  await view.getByRole('status').waitFor({ state: 'detached' })
  const { middle } = await placeOf(view)
  await page.touchscreen.tap(middle.x, middle.y)
  await tapWizard('Measure again')
  // Only the tapped point is measured again, hence a total of 1 and not 100.
  await told('0 / 1')
  await told('Adjust the surface')
  await tapWizard('Done')
  await expect.poll(() => button('Preview').isEnabled()).toBe(true)
  await tapSheet('Close')

  await tap('Process')
  await tapSheet('Process')
  await tap('Start anyway')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  await tap('Send to machine')
  await expect.poll(async () => (await stateOf(app.atMachine)).state).toBe('ready')
  // Sped up before the start, so that the whole job runs at this pace.
  await pressAt(app.atMachine, { action: 'speed', factor: 1e6 })
  await pressAt(app.atMachine, { action: 'start' })
  await told('Job complete')
  const { complaints, revision } = await stateOf(app.atMachine)
  // The machine complains when it burns out of focus, so an empty list shows that the beam
  // followed the hill.
  expect(complaints).toEqual([])
  expect(revision).toBeGreaterThan(0)
  expect(app.errors).toEqual([])
})
