import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import type { Bz1 } from '@/exts/BZ1/info'
import { asksBeforeClosing, untilStarted } from './harness'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('BZ1')
const { screen, tap, tapSheet, told, press, machine, shot } = road

const FRAME_WAITS = { label: 'Start framing', isEnabled: true }
const OUTLINE = [120, 80, 150, 80, 150, 100, 120, 100, 120, 80]

test('a shape is burnt where the cross and the light spot have framed it', async () => {
  const { page } = road.app
  await road.openEditor()
  await road.draw([120, 80, 30, 20])
  await shot('editor')
  await tap('Process')
  await told('Measure or enter the distance to the material first.')
  await shot('asked-for-distance')
  await page.getByRole('button', { name: /^Distance/ }).tap()
  for (const key of ['2', '2', /^(Confirm|OK)$/]) await tap(key)
  await shot('distance')
  if (screen === 'phone') await page.locator('.common-modal').getByRole('button', { name: 'Close' }).tap()

  await tap('Process')
  for (const pointer of [0, 1]) {
    await page.evaluate((mode) => (DE.deviceManager.machine as Bz1).driver!.locateBy(mode), pointer)
    await tapSheet('Framing')
    await machine('start').toEqual(FRAME_WAITS)
    await shot(`frame-ready-${pointer}`)
    // The frame counts from the head's place, and is sent anew when the user pushes that.
    await press({ action: 'move', x: 60, y: 40 + 10 * pointer })
    await machine('start').not.toEqual(FRAME_WAITS)
    await shot(`frame-renewed-${pointer}`)
    await machine('start').toEqual(FRAME_WAITS)
    await press({ action: 'start' })
    await machine('outline').toEqual([OUTLINE.map((place) => expect.closeTo(place, 1))])
    await shot(`framing-${pointer}`)
    expect(await asksBeforeClosing(page)).toBe(true)
    await page.getByRole('button', { name: 'Stop', exact: true }).tap()
    await machine('activity').toBe(null)
  }

  await tapSheet('Process')
  await road.sendJob()
  await press({ action: 'speed', factor: 1 })
  await press({ action: 'start' })
  await told('Processing')
  await tap('Pause')
  await told('Paused')
  await page.reload()
  await untilStarted(page)
  await page.waitForFunction(() => DE.deviceManager.deviceInfo?.status === 'PAUSE_PROCESS')
  await tap('Continue editing')
  // The page has taken up its job again.
  await page.getByRole('button', { name: 'Paused', exact: true }).waitFor()
  await shot('reloaded')
  await press({ action: 'start' })
  await press({ action: 'speed', factor: 1e6 })
  await told('Job complete')
  await shot('finished')
  const box = { left: 1100, top: 700, right: 1600, bottom: 1100 }
  const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  expect(compareLines(burnt, [OUTLINE], 0.1)).toEqual({ stray: 0, missing: 0 })

  await press({ action: 'speed', factor: 1 })
  await tap('Process again')
  await tap(screen === 'phone' ? 'Send to machine' : 'Start')
  await machine('state').toBe('ready')
  // The job counts from the place that the head had when it was sent.
  const place = { x: 250, y: 200 }
  await press({ action: 'move', ...place })
  await page.getByRole('button', { name: 'Send again' }).waitFor()
  await shot('moved')
  await tap('Send again')
  await expect.poll(() => page.evaluate(() => (DE.deviceManager.machine as Bz1).info.sentFrom)).toMatchObject(place)
  await machine('state').toBe('ready')
  await press({ action: 'start' })
  await told('Processing')
  await tap('Cancel')
  await tap('Stop')
  await machine('state').toBe('idle')
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

test('four stickers that are marked at the machine lead to photos behind the design', async () => {
  const { page } = road.app
  const takePhoto = async () => {
    await tap('Camera')
    await page.locator('.action-sheet').getByRole('button', { name: 'Camera' }).tap()
  }
  const isMeasured = () => told('Focusing…').then(() => page.getByText('Focusing…').waitFor({ state: 'detached' }))
  // A phone leaves a cancelled job by itself.
  if (screen === 'pad') await page.goBack()
  await page.waitForURL(/#\/editor/)
  await press({ action: 'speed', factor: 5 })
  await press({ action: 'move', x: 200, y: 200 })
  await takePhoto()
  await tap('Start')
  await tap('Next')
  await told('Step 2: Mark the stickers')
  await page.waitForFunction(() => (DE.deviceManager.machine as Bz1).info.state === 5)
  for (const [x, y] of [60, 330].flatMap((y) => [60, 360].map((x) => [x, y]))) await press({ action: 'move', x, y })
  for (const name of ['Undo', 'Redo']) await page.getByRole('button', { name }).last().tap()
  await tap('Done')
  await isMeasured()
  await page.waitForFunction(() => !!dCanvasManager.pages.canvas!.viewport.bgLayer.sprite)
  await shot('photo')
  await takePhoto()
  await isMeasured()
  await page.getByText('Loading…').waitFor({ state: 'detached' })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

test('a test card that waits is sent again when the head was pushed', async () => {
  const { page } = road.app
  await page.evaluate(() => {
    location.hash = '#/custom-material'
  })
  await tap('Next')
  await tap('Process')
  await machine('state').toBe('ready')
  const place = { x: 250, y: 200 }
  await press({ action: 'move', ...place })
  await page.getByRole('button', { name: 'Send again' }).waitFor()
  await shot('card-moved')
  await tap('Send again')
  await shot('card-sent-again')
  await expect.poll(() => page.evaluate(() => (DE.deviceManager.machine as Bz1).info.sentFrom)).toMatchObject(place)
  await machine('state').toBe('ready')
  await press({ action: 'start' })
  await page.getByRole('button', { name: 'Pause' }).waitFor()
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})
