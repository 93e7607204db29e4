import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { BedCamera } from '../../../machines/cameras/bed-camera'
import { Marks } from '../../../machines/motion/marks'
import { correctBedPhoto } from './correct'
import { measureSpot } from './light-spot'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-cameras-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('lines on the bed come out straight and in their place, also on a thick plate', async () => {
  const camera = new BedCamera({ photo: { width: 1296, height: 972 }, view: { x: 20, y: 10, width: 200, height: 150 } })
  const marks = new Marks()
  const lines = [15, 100, 185]
  for (const x of lines)
    for (let side = -450; side < 500; side += 100) {
      const place = (20 + x) * 1000 + side
      marks.of('beam').burnLine(place, 10_000, place, 160_000, 1000)
    }
  const photo = join(folder, 'photo.jpg')
  const target = join(folder, 'corrected.png')

  /** How far the lines are off, at worst (mm). */
  async function error(thickness: number) {
    writeFileSync(photo, await camera.photo(marks, thickness))
    const size = { width: 800, height: 600 }
    await correctBedPhoto({ photo, target, grid: camera.gridFile(), thickness, size })
    const { data } = await sharp(target).greyscale().raw().toBuffer({ resolveWithObject: true })
    const channels = data.length / size.width / size.height
    const errors = lines.flatMap((line) =>
      [20, 150, 300, 450, 580].map((row) => {
        const near = Array.from({ length: 48 }, (_, i) => line * 4 - 24 + i)
        const dark = near.filter((x) => data[(row * size.width + x) * channels] < 120)
        return Math.abs(dark.reduce((sum, x) => sum + x + 0.5, 0) / dark.length / 4 - line)
      }),
    )
    return Math.max(...errors)
  }

  expect(await error(3)).toBeLessThan(0.3)
  expect(await error(15)).toBeLessThan(0.3)
})

test('the infrared spot tells height and place; a dark photo, a bright one and a reflection tell nothing', async () => {
  const camera = new BedCamera({ photo: { width: 1296, height: 972 }, view: { x: 0, y: 0, width: 400, height: 300 } })
  const photo = join(folder, 'spot.jpg')
  const triples = camera.spots(-40, 30)
  const lines = triples.map((triple) => triple.join(' ')).join('\n')
  for (const height of [-33, 0, 12.5]) {
    writeFileSync(photo, await camera.spotPhoto(height))
    const z = expect.closeTo(height, 0)
    expect(await measureSpot({ photo, spots: lines, grid: camera.gridFile() })).toEqual({
      z,
      y: expect.closeTo(150, 0),
    })
    expect(await measureSpot({ photo, spots: JSON.stringify(triples) })).toEqual({ z })
  }
  const elsewhere = JSON.stringify(triples.map(([height, x, y]) => [height, x, y + 200]))
  expect(await measureSpot({ photo, spots: elsewhere })).toBeUndefined()
  writeFileSync(photo, await camera.spotPhoto())
  expect(await measureSpot({ photo, spots: lines })).toBeUndefined()
  writeFileSync(photo, await camera.photo(new Marks()))
  expect(await measureSpot({ photo, spots: lines })).toBeUndefined()
})
