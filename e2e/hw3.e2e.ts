import { expect, test } from 'vitest'
import { TAGS } from '../machines/hw/bed'
import { compareLines } from '../machines/motion/compare'
import { setPageParameter } from './editor'
import { placeOf } from './harness'
import { readBed } from './ink'
import { machineRoad } from './machine-road'
import { compareTags, TAG_DESIGN } from './tags'

const road = machineRoad('HW3', 5, 'pad')
const { tap, tapOnPage, told, answer, press, machine, shot, draw } = road

const [[X, Y]] = TAGS
const HEIGHT = 9

const isFree = (name: string) => expect.poll(() => road.app.page.getByRole('button', { name }).isEnabled()).toBe(true)

async function layTags() {
  await press({ action: 'load', value: 'tags' })
  await press({ action: 'top', value: HEIGHT })
}
async function takeCloseUp() {
  await isFree('Take close-up photo')
  await tap('Take close-up photo')
  await told('Tap the spot on the canvas that the camera should take close up.')
  await tapOnPage(X, Y)
  await isFree('Take close-up photo')
}

test('what the head measures and sees is where the overview shows it, and so is the job', async () => {
  const { app } = road
  await layTags()
  await app.page.evaluate(() => localStorage.setItem('allModes', 'Reveal'))
  await app.page.reload()
  await road.openEditor()
  await told('Refreshed')
  await tap('Precise measuring')
  await told('Tap the point on the canvas where the machine should measure.')
  await tapOnPage(X, Y)
  await told('Measured')
  await expect
    .poll(() => app.page.evaluate(() => DE.deviceManager.machine!.app.editor.page.form.thickness))
    .toBe(HEIGHT)
  await takeCloseUp()
  await shot('close-up')

  await draw(TAG_DESIGN)
  await tap('Process')
  await road.sendJob()
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  const box = { left: 1200, top: 300, right: 2100, bottom: 1000 }
  const burnt = { box, cells: (await readBed(app.machines[0])).read(box) }
  const [left, top, width, height] = TAG_DESIGN
  const right = left + width
  const bottom = top + height
  const outline = [left, top, right, top, right, bottom, left, bottom, left, top]
  expect(compareLines(burnt, [outline])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(app.errors).toEqual([])
})

test('the thickness and both ways to measure it stay on one line', async () => {
  const { page } = road.app
  await tap('Confirm')
  await page.waitForURL(/#\/editor/)
  await setPageParameter(page, 'thickness', 12.9)
  await page.getByRole('button', { name: 'Thickness 12.9' }).waitFor()
  const places = ['Precise measuring', 'Quick measuring'].map((name) => placeOf(page.getByRole('button', { name })))
  const [precise, quick] = await Promise.all(places)
  expect(quick.y).toBe(precise.y)
})

test('one batch after another is burnt without a hand at the button, until the user cancels', async () => {
  const { app } = road
  const { page } = app
  await layTags()
  await press({ action: 'speed', factor: 20 })
  await setPageParameter(page, 'mode', 'BATCH_PROCESS')
  await setPageParameter(page, 'focalLength', 25 - HEIGHT)
  await takeCloseUp()
  await page.evaluate(() => dCanvasManager.pages.canvas?.selection.setIds(['shape']))
  await tap('Batch fill')
  await tap('Use the local model')
  await tap('Select area')
  await told('Bring the frame around one of the pieces.')
  await answer('Fill')
  const end = page.getByText(/^This batch is done/)
  // The head takes its time.
  const patience = { timeout: 150_000 }
  await end.waitFor(patience)
  await shot('first-batch')
  expect(await compareTags(app.machines[0])).toEqual({ stray: 0, missing: 0 })

  await layTags()
  await tap('Continue')
  const processing = page.locator('.fill-progress [aria-current=step]', { hasText: 'Processing' })
  await processing.waitFor(patience)
  await press({ action: 'speed', factor: 1 })
  await processing.getByText(/\d\d:\d\d$/).waitFor()
  await tap('Cancel')
  await page.getByRole('dialog').getByRole('button', { name: 'Stop' }).tap()
  await page.locator('.fill-progress').waitFor({ state: 'hidden' })
  await machine('state').toBe('idle')
  expect(await page.evaluate(() => dCanvasManager.pages.canvas!.elements.find().length)).toBe(1)
  await machine('complaints').toEqual([])
  expect(app.errors).toEqual([])
}, 400_000)
