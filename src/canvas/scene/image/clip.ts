import { clipImageByPath, drawPathOnCanvas, type FillRule, type PathData } from '@/geometry'
import { canvas_debug } from '../config'
import { previewGraphics } from '../debug/preview'
import { createCanvas, type ImageSource } from './convert'

/** The visible part of a picture, in its pixels. */
export interface ClipPath {
  path: PathData
  fillRule?: FillRule
}

export function clipPicture(source: ImageSource, { path, fillRule }: ClipPath): HTMLCanvasElement {
  const clipped = clipImageByPath(source, path, { createCanvas, fillRule })
  if (canvas_debug.previewCanvasClip) previewGraphics(clipped)
  return clipped
}

export const readPixels = (canvas: HTMLCanvasElement): ImageData =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)

/**
 * The outermost visible pixels of each row, as a flat point list: they span the same box as all visible ones, however
 * the picture is turned. A pixel counts at its corner.
 */
export function findContentEdges({ data, width, height }: ImageData): number[] {
  const edges: number[] = []
  for (let y = 0; y < height; y++) {
    const start = 4 * y * width + 3
    let left = 0
    while (left < width && data[start + 4 * left] === 0) left++
    if (left === width) continue
    let right = width - 1
    while (data[start + 4 * right] === 0) right--
    edges.push(left, y, right, y)
  }
  return edges
}

/** Whether a pixel is to be seen; only this one is drawn. */
export function isPixelVisible(source: ImageSource, x: number, y: number, clip?: ClipPath): boolean {
  // The graphics processor would let the page wait for the answer.
  const context = createCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  if (!context) return false
  context.translate(-x, -y)
  if (clip) {
    drawPathOnCanvas(context, clip.path)
    context.clip(clip.fillRule)
  }
  context.drawImage(source, 0, 0)
  return context.getImageData(0, 0, 1, 1).data[3] !== 0
}
