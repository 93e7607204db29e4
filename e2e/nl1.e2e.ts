/*
 * Runs jobs on an NL1 and compares the marks on its bed with the drawn shapes. The first test
 * takes one shape through thickness, framing and blade cutting. The second changes between laser
 * and blade on the same page, where the shape's place on the canvas shifts but its place on the
 * material must not. In both, readBed gives the cells of a box and compareLines holds them against
 * an outline.
 */
import { describe, expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { drawShapes, setPageParameter, setParameters } from './editor'
import { machineRoad } from './machine-road'

const road = machineRoad('NL1', 10)
const { tap, tapSheet, told, press, machine, shot } = road

/** Where the blade cuts what lies at 60 mm: its area begins 35 mm beside the bed's edge. */
const OUTLINE = [95, 40, 125, 40, 125, 60, 95, 60, 95, 40]

test('a shape is framed by the laser and cut by the blade where it lies', async () => {
  const { page } = road.app
  await press({ action: 'load', value: 'sheet' })
  await road.openEditor()
  await told('Refreshed')
  // The beam would be out of focus.
  await tap('Process')
  await told('Measure or enter the thickness of the material first.')
  await page.getByRole('button', { name: /^Thickness/ }).waitFor()
  await shot('thickness')
  // Raised material has less room under the head: the thickness is asked for anew.
  await road.type('Thickness', '12')
  // Changing the support drops the 12 just typed, which is what the next message is about.
  await road.choose('Support under material', 'Triangular prisms')
  await told('No longer possible. Please enter again: Thickness')
  await shot('raised')
  await road.closeSheet()
  await setPageParameter(page, 'mode', 'KNIFE_CUT')
  await drawShapes(page, { id: 'shape', x: 60, y: 40, width: 30, height: 20 })
  await setParameters(page, 'shape', { cutPressure: 150 })
  await shot('editor')

  await tap('Process')
  await tapSheet('Framing')
  await machine('activity').toBe('framing')
  await machine('outline').toEqual([OUTLINE])
  await shot('framing')
  await page.getByRole('button', { name: 'Stop', exact: true }).tap()
  // The job may follow only when framing has come to rest. The sheet is still open, so its button
  // is tapped directly.
  await machine('state').toBe('idle')
  await tapSheet('Process')
  await road.sendJob()
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  // Tenths of a millimetre: 85 to 135 mm across and 30 to 70 mm down, which leaves 10 mm around
  // the outline for stray cuts to show.
  const box = { left: 850, top: 300, right: 1350, bottom: 700 }
  const cut = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  expect(compareLines(cut, [OUTLINE])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

describe('with one piece for two tools', () => {
  // Hides the outer road of the same name and starts an app of its own, at twice the speed.
  const road = machineRoad('NL1', 20)
  const { tap, tapSheet, told, press, untilReady, shot, choose, closeSheet } = road
  // From 50 to 170 mm across. A shape at 100 mm that were wrongly burnt 35 mm to either side would
  // cover 65 to 95 or 135 to 165 mm and still be seen.
  const box = { left: 500, top: 300, right: 1700, bottom: 700 }

  /** Chooses modes one after the other: the wheel of phones shows only those beside the present one. */
  const enterMode = async (...way: string[]) => {
    // Phones open the form by a button; on pads it is reached directly, and closeSheet does
    // nothing.
    if (road.screen === 'phone') await tap('Settings')
    for (const mode of way) await choose('Mode', mode)
    await closeSheet()
  }
  const toBlade = () => enterMode('Laser flat (open base)', 'Blade cutting')
  const toLaser = () => enterMode('Laser cylinder', 'Laser flat (baseplate)')

  /** Works the page on a bare sheet. Answers how well the marks lie on a shape whose left edge is there. */
  async function workAt(left: number) {
    const { page } = road.app
    // A new sheet each time, so the marks of an earlier run cannot count for this one.
    await press({ action: 'load', value: 'sheet' })
    await tap('Process')
    await tapSheet('Process')
    await page.waitForURL(/#\/process/)
    await tap(/^(Send to machine|Start)$/)
    await untilReady()
    await press({ action: 'start' })
    await told('Job complete')
    // The bed is read before the finished job is left.
    const marks = { box, cells: (await readBed(road.app.machines[0])).read(box) }
    await tap(/^(Done|Confirm)$/)
    return compareLines(marks, [[left, 40, left + 30, 40, left + 30, 60, left, 60, left, 40]])
  }

  test('what was engraved is cut out where it lies, and the other way round', async () => {
    const { page } = road.app
    // Without an element, Math.round gets undefined and gives NaN. toBe compares with Object.is,
    // so NaN can be expected like a number.
    const place = () => page.evaluate(() => Math.round(dCanvasManager.pages.canvas!.elements.find()[0]?.x))
    // Set before the editor opens: workAt, unlike sendJob, taps no tip away in the preview.
    await page.evaluate(() => localStorage.setItem('process-preview-first-tip', '1'))
    await road.openEditor()
    await setPageParameter(page, 'thickness', 3)
    await road.draw([100, 40, 30, 20])
    const isThere = { stray: 0, missing: 0 }
    expect(await workAt(100)).toEqual(isThere)
    await toBlade()
    await setParameters(page, 'shape', { cutPressure: 150 })
    await shot('blade')
    expect(await workAt(100)).toEqual(isThere)

    // Older steps belong to the other place: they wait until the mode is back.
    const undo = page.getByRole('button', { name: 'Undo' })
    expect(await undo.isEnabled()).toBe(false)
    await toLaser()
    expect(await undo.isEnabled()).toBe(true)
    await undo.tap()
    await expect.poll(place).toBe(NaN)
    await tap('Redo')
    await expect.poll(place).toBe(100)
    await toBlade()
    // Under the blade the shape's left edge is at 100 - 35 = 65 mm, and 50 is halfway down its
    // height of 40 to 60 mm. The tap selects it for deleting.
    await road.tapOnPage(65, 50)
    await tap('Delete')
    await expect.poll(place).toBe(NaN)
    await undo.tap()
    await expect.poll(place).toBe(65)
    await tap('Redo')
    // Takes back the repeated deletion, as the jobs below need the shape.
    await undo.tap()
    expect(await workAt(100)).toEqual(isThere)
    await toLaser()
    expect(await workAt(100)).toEqual(isThere)
    expect(road.app.errors).toEqual([])
  })
})
