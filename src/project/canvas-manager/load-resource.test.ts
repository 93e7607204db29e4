/*
 * Checks the sizes in millimetres that loadResource gives for BMP files when the host fails to
 * prepare them. The mocked host rejects every picture, so the loader falls back to decoding the
 * file itself, and the mocked decoder reports 600 by 400 pixels.
 */
import { expect, test, vi } from 'vitest'
import { loadResource } from './load-resource'

vi.mock('@/app/files/file-helper', () => ({
  fileHelper: { saveFileWithFetch: async () => ({ filePath: 'scan.bmp' }) },
}))
vi.mock('@/app/services/de-api', () => ({
  DeApi: { imageOptimize: () => Promise.reject(new Error('no such format')) },
}))
vi.mock('@/canvas/scene/image/load', () => ({
  loadImg: async () => ({ naturalWidth: 600, naturalHeight: 400 }),
  drawWhatCame: (picture: object) => picture,
}))

// loadResource begins with an instanceof check, which needs this global to exist.
vi.stubGlobal('HTMLImageElement', class {})

/** As much of a BMP file as tells its density, in pixels a metre. */
function scan(headerLength: number, across: number, down: number): File {
  const head = new DataView(new ArrayBuffer(54))
  // Written without the little-endian flag, so the signature's two letters keep their order in the
  // file.
  head.setUint16(0, 0x424d)
  head.setUint32(14, headerLength, true)
  head.setInt32(38, across, true)
  head.setInt32(42, down, true)
  return new File([head], 'scan.bmp')
}

test.each([
  ['its own density', scan(40, 12000, 8000), 50, 50],
  ['no density', scan(40, 0, 0), 158.75, 105.83],
  ['pixels an inch in the wrong unit', scan(40, 72, 72), 158.75, 105.83],
  ['an older header', scan(12, 12000, 8000), 158.75, 105.83],
])('a scan with %s has its size', async (_, file, width, height) => {
  const { data } = await loadResource(file)
  expect([data.width, data.height]).toEqual([expect.closeTo(width, 2), expect.closeTo(height, 2)])
})
