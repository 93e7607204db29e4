import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('HW2')
const { tap, told, press, machine, shot, draw } = road

/** On the first of the tags that lie there (mm). */
const [x, y] = [155, 52]
const SIDE = 16

test('a shape that is put on a thing in the photo is burnt on that thing', { timeout: 180_000 }, async () => {
  await press({ action: 'load', value: 'tags' })
  await press({ action: 'top', value: 9 })
  await road.openEditor()
  await shot('editor')
  await told('Refreshed')
  await shot('photo')
  await draw([x, y, SIDE, SIDE])
  await road.app.page.evaluate("DE.deviceManager.machine.host.editor.changePage('thickness', 9)")
  await shot('straight')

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
