import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('HW3')
const { screen, tap, told, press, machine, shot, draw } = road

test('a job is burnt in focus, on the piece that the photo showed under it', { timeout: 180_000 }, async () => {
  const { app } = road
  await press({ action: 'load', value: 'tags' })
  await press({ action: 'top', value: 9 })
  await road.openEditor()
  await told('Refreshed')
  await draw([150, 52, 20, 14])
  await tap('Settings')
  await shot('settings')
  await tap('Quick measuring')
  await told('Measured')
  await shot('measured')
  if (screen === 'phone') await app.page.locator('.common-modal').getByRole('button', { name: 'Close' }).tap()
  await shot('straight')

  await tap('Process')
  await road.sendJob()
  await press({ action: 'key', on: false })
  await shot('without-key')
  await press({ action: 'key', on: true })
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  const box = { left: 1000, top: 200, right: 2400, bottom: 1200 }
  const burnt = { box, cells: (await readBed(app.machines[0])).read(box) }
  const outline = [150, 52, 170, 52, 170, 66, 150, 66, 150, 52]
  expect(compareLines(burnt, [outline])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(app.errors).toEqual([])
})
