import type { Container } from 'pixi.js'
import { boundsToRectangle, chainMatrices, createMatrix, matrixOfTransform, type Rect } from '@/geometry'
import { boundsUnder, type PixelOptions } from '../../renderer'
import { canvas_debug } from '../config'
import { appendDebugPreview } from '../debug/preview'
import { imageDataToCanvas } from '../image/convert'

/** Draws an object alone and reads its pixels. */
export type PixelReader = (object: Container, options: PixelOptions) => ImageData

export interface RenderImageOptions {
  scale?: number
  padding?: number
  /** The part wanted, in pixels from the corner of the padded picture. */
  region?: Rect
  /** The length of the longer side, in pixels. */
  maxSize?: number
}

interface RenderedImage {
  imageData: ImageData
  /** Scale of the picture; 1 is the size that was asked for. */
  imageDataScale: number
}

/** The picture of one display, hidden or not. */
export function renderDisplayImageData(
  read: PixelReader,
  display: Container,
  { scale = 1, padding = 0, region, maxSize = Infinity }: RenderImageOptions = {},
): RenderedImage {
  const matrix = chainMatrices(matrixOfTransform(display), createMatrix(scale, 0, 0, scale))
  const box = boundsToRectangle(boundsUnder(display, matrix))
  if (box.width < 0.5 || box.height < 0.5) return { imageData: new ImageData(1, 1), imageDataScale: 1 }

  let frame = growRect(box, padding)
  if (region) frame = { ...region, x: frame.x + region.x, y: frame.y + region.y }
  const shorter = Math.min(frame.width, frame.height)
  const longer = Math.max(frame.width, frame.height)
  const imageDataScale = Math.min(Math.max(1, 1 / shorter), maxSize / longer)
  const imageData = read(display, { region: wholePixels(frame, imageDataScale), matrix, resolution: imageDataScale })
  if (canvas_debug.previewImage) appendDebugPreview(imageDataToCanvas(imageData))
  return { imageData, imageDataScale }
}

const growRect = ({ x, y, width, height }: Rect, by: number): Rect => ({
  x: x - by,
  y: y - by,
  width: width + 2 * by,
  height: height + 2 * by,
})

/** The last row and column may be covered in part; rounding errors are no reason for another one. */
function wholePixels(frame: Rect, scale: number): Rect {
  const roundUp = (length: number) => Math.max(1, Math.ceil(length * scale - 0.001)) / scale
  return { ...frame, width: roundUp(frame.width), height: roundUp(frame.height) }
}
