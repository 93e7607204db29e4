import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { drawShapes, setPageParameter, setParameters } from './editor'
import { machineRoad } from './machine-road'

const road = machineRoad('NL1', 10)
const { tap, tapSheet, told, press, machine, shot } = road

/** Where the blade cuts what lies at 60 mm: its area begins 35 mm beside the bed's edge. */
const OUTLINE = [95, 40, 125, 40, 125, 60, 95, 60, 95, 40]

test('a shape is framed by the laser and cut by the blade where it lies', { timeout: 180_000 }, async () => {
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
  await machine('state').toBe('idle')
  await tapSheet('Process')
  await road.sendJob()
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  const box = { left: 850, top: 300, right: 1350, bottom: 700 }
  const cut = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  expect(compareLines(cut, [OUTLINE])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})
