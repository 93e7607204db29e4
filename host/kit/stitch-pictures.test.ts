/*
 * Stitches three coloured tiles with one place left empty and reads single pixels back to see
 * which tile lies on top.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { stitchPictures } from './stitch-pictures'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-stitch-'))
afterAll(() => rmSync(folder, { recursive: true }))
const file = (name: string) => join(folder, name)

test('close-up pictures lie where the camera took them, also beside one that is missing', async () => {
  const tile = async (name: string, background: string) => {
    await sharp({ create: { width: 280, height: 200, channels: 3, background } }).toFile(file(name))
    return file(name)
  }
  const rows = [
    [await tile('a.png', '#f00'), await tile('b.png', '#0f0')],
    ['', await tile('c.png', '#00f')],
  ]
  // At 20 * 0.1 = 2 pixels per millimetre a tile is 280 by 200 and the steps are 160 and 140, so
  // neighbours overlap.
  await stitchPictures({ rows, target: file('all.png'), steps: [80, 70], ratio: 0.1 })
  const { data, info } = await sharp(file('all.png')).raw().toBuffer({ resolveWithObject: true })
  const at = (x: number, y: number) => [...data.subarray(3 * (2 * y * info.width + 2 * x)).subarray(0, 3)]
  expect(info.width).toBe(440)
  expect(info.height).toBe(340)
  expect(at(5, 5)).toEqual([255, 0, 0])
  // Pixel 170 lies within the first tile too, so green proves the later one is on top.
  expect(at(85, 5)).toEqual([0, 255, 0])
  expect(at(85, 75)).toEqual([0, 0, 255])
  expect(at(5, 110)).toEqual([0, 0, 0])
})
