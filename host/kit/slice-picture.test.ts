/*
 * Checks that the layers cut from a depth picture, read back and added up, burn each pixel as
 * often as its grey asks.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { loadGrey } from './scan-frame'
import { slicePicture } from './slice-picture'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-slices-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('each pixel is burnt in as many layers as it is deep', async () => {
  const greys = [0, 64, 128, 191, 254, 255, 0, 0, 255, 0, 128]
  // The first black pixel of the second half cannot be seen.
  const pixels = greys.flatMap((grey, i) => [grey, grey, grey, i === 6 ? 0 : 255])
  const picture = join(folder, 'depths.png')
  // Eleven pixels do not fill whole bytes at one bit each, so the second row shows whether rows
  // begin on a fresh byte.
  await sharp(Uint8Array.from([...pixels, ...pixels]), { raw: { width: greys.length, height: 2, channels: 4 } })
    .png()
    .toFile(picture)
  const layers = join(folder, 'layers')
  await slicePicture({ picture, folder: layers, id: 'r', count: 4 })
  expect(readdirSync(layers)).toEqual([1, 2, 3, 4].map((layer) => `r-${layer}.png`))
  const burnt = new Array<number>(2 * greys.length).fill(0)
  for (const name of readdirSync(layers)) {
    const { pixels, width } = await loadGrey(join(layers, name))
    expect(width).toBe(greys.length)
    pixels.forEach((grey, i) => {
      burnt[i] += Number(grey === 0)
    })
  }
  // Grey 64 gives (255 - 64) * 4 = 764, which reaches 255 and 510 but not 765, so two layers burn
  // it.
  const depths = [4, 2, 1, 1, 0, 0, 0, 4, 0, 4, 1]
  expect(burnt).toEqual([...depths, ...depths])
})
