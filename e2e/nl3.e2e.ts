import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { setPageParameter } from './editor'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('NL3', 10)
const { tap, tapSheet, told, press, machine, untilReady, shot } = road

const WRONG = [
  'Close the cover first.',
  'Not in place: Baseplate/Riser. Fit it and try again.',
  "The exhaust fan isn't connected. Connect it, so that the smoke can get out.",
  'Wrong head. This task needs: Laser head.',
]

const OUTLINE = [60, 40, 90, 40, 90, 60, 60, 60, 60, 40]

test('areas that were marked on the material outlast a look at a mode without them', async () => {
  const { page } = road.app
  await road.openEditor()
  const corners = [
    { x: 150, y: 50 },
    { x: 220, y: 90 },
  ]
  const markedShapes = [{ type: 'RECT' as const, points: corners }]
  await page.evaluate((fields) => DE.processingValues.keepWithPage(fields), { markedShapes })
  await tap('Settings')
  await road.choose('Mode', 'Laser cylinder')
  await road.choose('Mode', 'Laser flat (baseplate)')
  expect(await page.evaluate(() => DE.processingValues.page.customData)).toMatchObject({ markedShapes })
  await road.closeSheet()
})

test('a shape is framed by the red cross and burnt by the laser where it lies', async () => {
  const { page } = road.app
  await road.draw([60, 40, 30, 20])
  await shot('editor')
  await setPageParameter(page, 'focalLen', 30)

  await tap('Process')
  await tapSheet('Framing')
  await machine('activity').toBe('framing')
  await machine('outline').toEqual([OUTLINE])
  await shot('framing')
  await page.getByRole('button', { name: 'Stop', exact: true }).tap()
  await machine('state').toBe('idle')
  await tapSheet('Process')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  const setParts = async (isOn: boolean) => {
    for (const action of ['lid', 'board', 'fan']) await press({ action, value: isOn })
    await press({ action: 'active', value: isOn ? 'laser20' : 'printer' })
  }
  await setParts(false)
  await tap('Start')
  for (const text of WRONG) await told(text)
  await shot('wrong')
  await machine('state').toBe('idle')
  await setParts(true)
  await tap('Check again')
  await untilReady()
  await shot('ready')
  await press({ action: 'start' })
  await machine('state').toBe('working')
  await shot('working')
  await told('Job complete')
  await shot('finished')
  const box = { left: 500, top: 300, right: 1000, bottom: 700 }
  const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  expect(compareLines(burnt, [OUTLINE])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

test('a pen that the user has described is there after a restart', { timeout: 60_000 }, async () => {
  const { page } = road.app
  await page.evaluate(() => {
    location.hash = '#/brush-manage'
  })
  const ownPens = page.getByRole('tab', { name: 'Custom pens' })
  await ownPens.tap()
  await page.getByRole('switch', { name: 'Custom pens' }).tap()
  await tap('Confirm')
  await tap('Custom pens')
  await page.getByRole('textbox', { name: 'Name' }).fill('Silver')
  await page.getByRole('radio', { name: 'Gray' }).tap()
  await shot('pen')
  await tap('Save')
  await told('Silver 0.1 mm')
  await page.reload()
  await ownPens.tap()
  await told('Silver 0.1 mm')
  await shot('pens')
  expect(road.app.errors).toEqual([])
})
