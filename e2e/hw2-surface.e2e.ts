import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { setPageParameter } from './editor'
import { openTouch } from './hand'
import { placeOf } from './harness'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('HW2', 20)
const { tap, told, press, machine, shot, draw } = road

/** A place on the hill, as the page has it; its zero lies 50 mm beside that of the bed. */
const x = 175
const y = 105
const SIDE = 30

test('a hill is measured under the head, and a shape burnt on it in focus', async () => {
  const { page } = road.app
  await press({ action: 'load', value: 'hill' })
  await press({ action: 'top', value: 15 })
  await page.evaluate(() => localStorage.setItem('allModes', 'Reveal'))
  await page.reload()
  await road.openEditor()
  await setPageParameter(page, 'mode', 'CURVE_PROCESS')
  await tap('Settings')
  await tap('Measure')
  for (const [corner, moves] of [
    { right: 3, bottom: 2 },
    { right: 1, bottom: 1 },
  ].entries()) {
    for (const [direction, count] of Object.entries(moves))
      for (let move = 0; move < count; move++) {
        await tap(`Move the laser head: ${direction}`)
        await page.locator('.jog-pad button:enabled').first().waitFor()
      }
    await page.getByRole('button', { name: 'Mark', exact: true }).nth(corner).tap()
    await page.locator('.corner.marked').nth(corner).waitFor()
  }
  await shot('corners')
  const wizard = page.locator('.surface-wizard')
  await wizard.getByRole('button', { name: 'Next', exact: true }).tap()
  await tap('Start measuring')
  await page.getByText('Adjust the surface').waitFor({ timeout: 60_000 })
  await wizard.locator('.surface-wizard__picture').getByRole('status').waitFor({ state: 'detached' })
  await shot('surface')
  // Seen from above, the point in the middle of the surface lies in the middle of the picture.
  await tap('Top view')
  const { middle } = await placeOf(wizard.locator('canvas'))
  const measureAgain = page.getByRole('button', { name: 'Measure again' })
  const touch = await openTouch(page)
  await touch('touchStart', middle)
  await touch('touchStart', middle, { x: middle.x + 60, y: middle.y })
  await touch('touchEnd')
  expect(await measureAgain.isEnabled()).toBe(false)
  await page.touchscreen.tap(middle.x, middle.y)
  await expect.poll(() => measureAgain.isEnabled()).toBe(true)
  await wizard.getByRole('button', { name: 'Done', exact: true }).tap()
  if (road.screen === 'phone') await road.tapSheet('Close')

  await draw([x, y, SIDE, SIDE])
  await shot('design')
  await tap('Process')
  await road.sendJob()
  await press({ action: 'start' })
  await told('Job complete')
  const left = x + 50
  const top = y
  const box = { left: 2000, top: 900, right: 2800, bottom: 1600 }
  const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  const outline = [left, top, left + SIDE, top, left + SIDE, top + SIDE, left, top + SIDE, left, top]
  expect(compareLines(burnt, [outline])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})
