import sharp from 'sharp'
import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { placeOf } from './harness'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('HW1')
const { screen, tap, told, press, machine, shot, draw } = road

/** The places (mm) between which something bright is seen under the canvas, along a line across or down. */
async function brightSpan(at: number, isDown: boolean): Promise<number[]> {
  const { page } = road.app
  const box = await placeOf(page.locator('canvas').first())
  const places = await page.evaluate(
    ([at, isDown]) => {
      const { viewport } = dCanvasManager.pages.canvas!
      return Array.from({ length: 120 }, (_, i) => {
        const { x, y } = isDown ? viewport.toScreen(at, 140 + i) : viewport.toScreen(80 + i, at)
        return [x, y]
      })
    },
    [at, isDown] as const,
  )
  const { data, info } = await sharp(await page.screenshot())
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const scale = info.width / page.viewportSize()!.width
  const shades = places.map(
    ([x, y]) => data[Math.round((y + box.y) * scale) * info.width + Math.round((x + box.x) * scale)],
  )
  const isBright = shades.map((shade) => shade > 190)
  const start = isDown ? 140 : 80
  return [isBright.indexOf(true) + start, isBright.lastIndexOf(true) + start]
}

test('a shape that is put on a thing in the photo is burnt on that thing', async () => {
  const { page } = road.app
  await press({ action: 'thickness', value: 9 })
  await road.openEditor()
  await shot('editor')
  await told('Refreshed')
  await shot('photo')

  // The photo shows raised things in their place once their height is known.
  const [left] = await brightSpan(200, false)
  await draw([left + 20, 190, 20, 20])
  await tap('Settings')
  await shot('settings')
  await tap('Auto measure')
  await told('Measured')
  await shot('measured')
  if (screen === 'phone') await page.locator('.common-modal').getByRole('button', { name: 'Close' }).tap()
  await expect.poll(async () => (await brightSpan(200, false))[0]).toBeGreaterThan(left + 2)
  // Within two pixels of the screen: edges are soft.
  const scale = await page.evaluate(() => {
    const { viewport } = dCanvasManager.pages.canvas!
    return viewport.toScreen(1, 0).x - viewport.toScreen(0, 0).x
  })
  const near = (place: number) => expect.closeTo(place, -Math.log10(4 / scale))
  expect(await brightSpan(200, false)).toEqual([near(110), near(170)])
  expect(await brightSpan(140, true)).toEqual([near(170), near(230)])
  await shot('straight')

  await tap('Process')
  await road.sendJob()
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  const x = left + 20
  const y = 190
  const box = { left: 1000, top: 1600, right: 1800, bottom: 2400 }
  const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  const outline = [x, y, x + 20, y, x + 20, y + 20, x, y + 20, x, y]
  expect(compareLines(burnt, [outline])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})
