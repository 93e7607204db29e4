import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('HW2')
const { screen, tap, tapOnPage, told, press, machine, shot, draw } = road

/** A place on the first of the tags that lie there (mm). */
const x = 155
const y = 52
const SIDE = 16

test('a shape that is put on a thing in the photo is burnt on that thing', async () => {
  const { page } = road.app
  // On phones the machine can only be told to measure in the middle of its bed.
  await press({ action: 'load', value: screen === 'pad' ? 'tags' : 'sheet' })
  await press({ action: 'top', value: 9 })
  await road.openEditor()
  await told('Refreshed')
  await shot('photo')
  await draw([x, y, SIDE, SIDE])
  await tap('Settings')
  await shot('settings')
  if (screen === 'pad') {
    await tap('Precise measuring')
    await told('Tap the point on the canvas where the machine should measure.')
    await shot('marking')
    await tapOnPage(330, 55)
  } else await tap('Quick measuring')
  await told('Measured')
  await page.waitForFunction(() => Math.round(DE.deviceManager.machine!.app.editor.page.form.thickness ?? 0) === 9)
  if (screen === 'pad') {
    await tap('Take close-up photo')
    await told('Tap the spot on the canvas that the camera should take close up.')
    await tapOnPage(x + SIDE, y + SIDE)
    await told('Refreshed')
  } else await page.locator('.common-modal').getByRole('button', { name: 'Close' }).tap()
  await shot('measured')

  await tap('Process')
  await road.sendJob()
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  const box = { left: 1300, top: 300, right: 1900, bottom: 900 }
  const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  const outline = [x, y, x + SIDE, y, x + SIDE, y + SIDE, x, y + SIDE, x, y]
  expect(compareLines(burnt, [outline])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})
