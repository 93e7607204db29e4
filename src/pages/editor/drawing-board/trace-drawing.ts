import type { Rect } from '@/geometry'
import type { RgbaImage } from '@/workers/algorithms/resize'
import { WorkerManager } from '@/workers/framework/worker-manager'

/** Traced in pixels of the screen, the ends of lines would have corners. */
export const TRACED_PER_PIXEL = 2
const MM_PER_TRACED = 25.4 / 96 / TRACED_PER_PIXEL
/** Thinner ink is neither seen nor traced. */
const OPAQUE = 128
/** Traced pixels; the dot of the thinnest pen has 50. */
const LARGEST_SPECK = 32

export function hasInk({ data }: RgbaImage): boolean {
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] >= OPAQUE) return true
  return false
}

/** What of a picture is drawn on; nothing when it is blank. */
export function inkedBox({ data, width, height }: RgbaImage): Rect | undefined {
  let left = width
  let top = height
  let right = -1
  let bottom = -1
  for (let y = 0, alpha = 3; y < height; y++)
    for (let x = 0; x < width; x++, alpha += 4) {
      if (data[alpha] < OPAQUE) continue
      if (x < left) left = x
      if (x > right) right = x
      if (y < top) top = y
      bottom = y
    }
  return right < 0 ? undefined : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 }
}

function cutSheet(sheet: HTMLCanvasElement, { x, y, width, height }: Rect, scale: number): RgbaImage {
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(width * scale)
  canvas.height = Math.ceil(height * scale)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.drawImage(sheet, x, y, width, height, 0, 0, width * scale, height * scale)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}

/**
 * The outlines of a part of the sheet as a document, as large as they are on the screen. A unit is a millimetre, which
 * the document doesn't say: what was drawn by hand has no real size.
 */
export async function traceDrawing(sheet: HTMLCanvasElement, box: Rect, ratio: number): Promise<string> {
  const image = cutSheet(sheet, box, TRACED_PER_PIXEL / ratio)
  const options = { aberrationThreshold: 100, turdsize: LARGEST_SPECK, alphamax: 1, layeredByColor: false }
  const path = await WorkerManager.potraceWorker.convertToSvgPath(image, options)
  if (typeof path !== 'string' || !path.includes('M')) throw new Error('the drawing was not traced')
  const [width, height] = [image.width, image.height].map((length) => (length * MM_PER_TRACED).toFixed(3))
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">` +
    `<path fill-rule="evenodd" transform="scale(${MM_PER_TRACED})" d="${path.trim()}"/></svg>`
  )
}
