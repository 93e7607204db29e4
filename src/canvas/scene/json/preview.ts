/*
 * Draws records into a new square canvas: the bounds of all records are fitted into it and
 * centred, and each record's own matrix is applied beneath that view. Pictures are drawn as
 * images, other records as stroked paths. A picture is awaited inside the loop, so that records
 * are painted in their order and later ones lie on top.
 */
import { boundsToRectangle, drawPathOnCanvas, fitSize, type Rect } from '@/geometry'
import { DISPLAY_TYPE, type DisplayJSON } from '../display/types'
import { loadImg } from '../image/load'
import { calcJSONGroupBounds, displayJSONToPathData } from './outline'
import { getJSONMatrix } from './place'

const SIZE = 600

/** A quick look at records: pictures, and outlines one pixel wide. */
export async function drawJSONonCanvas(records: readonly DisplayJSON[]): Promise<HTMLCanvasElement> {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = SIZE
  const context = canvas.getContext('2d')!
  const view: Rect = boundsToRectangle(calcJSONGroupBounds(records))
  const fitted = fitSize(view, { width: SIZE, height: SIZE })
  // A quotient of 0 / 0 is NaN and falls through to the next one: first to the height, then to 1.
  const scale = fitted.width / view.width || fitted.height / view.height || 1
  const left = (SIZE - fitted.width) / 2 - view.x * scale
  const top = (SIZE - fitted.height) / 2 - view.y * scale
  for (const record of records) {
    const { a, b, c, d, tx, ty } = getJSONMatrix(record)
    // Set anew for each record, as a picture leaves its own matrix on the context.
    context.setTransform(scale, 0, 0, scale, left, top)
    if (record.type === DISPLAY_TYPE.BITMAP) {
      const image = await loadImg(record.base64 ?? '')
      context.transform(a, b, c, d, tx, ty)
      context.drawImage(image, 0, 0, record.originWidth ?? image.width, record.originHeight ?? image.height)
      continue
    }
    // The record's matrix goes into the path's points, so only the view scales the pen: at scale 3
    // a width of 1/3 gives one pixel.
    context.lineWidth = 1 / scale
    context.beginPath()
    drawPathOnCanvas(context, displayJSONToPathData(record).transform({ a, b, c, d, tx, ty }))
    context.stroke()
  }
  return canvas
}
