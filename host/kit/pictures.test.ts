/*
 * Sends four pixels through the raw route and through the picture file route and compares the
 * greys. The steps share files in a temporary folder, and the alpha file of the first is needed by
 * the second, so their order counts.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { convertPicture, greyToPng, rawToGrey, resizeGrey } from './pictures'
import { loadGrey } from './scan-frame'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-pictures-'))
afterAll(() => rmSync(folder, { recursive: true }))
const file = (name: string) => join(folder, name)

/** Red, a faint shadow, black without any opacity, white. */
const COLOURS = [255, 0, 0, 255, 0, 0, 0, 60, 0, 0, 0, 0, 255, 255, 255, 255]
const pixels = Uint8Array.from({ length: 16 }, (_, i) => COLOURS[i])

test('raw pixels and picture files give the same greys; what is transparent stays unburnt', async () => {
  writeFileSync(file('raw'), pixels)
  const grey = rawToGrey(file('raw'), file('alpha'))
  // The shadow has opacity 60 over white: 255 - 60 = 195.
  expect([...readFileSync(grey)]).toEqual([76, 195, 255, 255])
  expect([...readFileSync(file('alpha'))]).toEqual([255, 60, 0, 255])
  // With all pixels black, only the one with alpha 0 may come back white; alpha 60 stays black.
  writeFileSync(grey, new Uint8Array(4))
  const png = await greyToPng(await resizeGrey(grey, 4, 1, 4, 1), 4, 1, file('alpha'))
  expect([...(await loadGrey(png)).pixels]).toEqual([0, 0, 255, 0])

  await sharp(pixels, { raw: { width: 4, height: 1, channels: 4 } })
    .png()
    .toFile(file('a.png'))
  const request = { src: file('a.png'), dst: file('b.png'), width: 4, height: 1 }
  await convertPicture(request)
  // A precision of -0.5 allows a difference of about 1.58, so rounding may be off by one.
  const close = [76, 195, 255, 255].map((value) => expect.closeTo(value, -0.5))
  expect([...(await loadGrey(request.dst)).pixels]).toEqual(close)
  await convertPicture({ ...request, mode: 'Atkinson', threshold: 127 })
  // 76 lies below the threshold of 127 and turns black, 195 above it turns white.
  expect([...(await loadGrey(request.dst)).pixels]).toEqual([0, 255, 255, 255])
})
