/*
 * Creates canvases and moves pictures between image elements, pixel data, canvases and data URLs,
 * within the size the device can hold. The limit is the smaller of the application's own and the
 * largest WebGL texture, which is cached after the first question. Drawing goes through one canvas
 * factory, which settles rounding and the smallest size.
 */
import { fitSizeWithin, type Size } from '@/geometry'

/** An application may allow less than its device does. */
export const BitmapLimits: { maxSize?: number } = {}

export type ImageSource = HTMLImageElement | HTMLCanvasElement

export const getImageSourceSize = (source: ImageSource): Size =>
  source instanceof HTMLImageElement
    ? { width: source.naturalWidth, height: source.naturalHeight }
    : { width: source.width, height: source.height }

let maxTextureSize: number | undefined

/** The largest texture. It is asked for once: every question takes one of the few drawing contexts of a page. */
function getMaxTextureSize(): number {
  if (maxTextureSize !== undefined) return maxTextureSize
  const canvas = document.createElement('canvas')
  const gl = canvas.getContext('webgl2') ?? canvas.getContext('webgl')
  // Without WebGL the limit becomes Infinity, so only the application's own limit counts.
  maxTextureSize = gl?.getParameter(gl.MAX_TEXTURE_SIZE) || Infinity
  // Gives the context back at once instead of waiting for garbage collection.
  gl?.getExtension('WEBGL_lose_context')?.loseContext()
  return maxTextureSize!
}

export const getBitmapMaxSize = (): number => Math.min(BitmapLimits.maxSize || Infinity, getMaxTextureSize())

export function createCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  // Sides are whole and never 0, since reading pixels from an empty canvas throws: 0.3 becomes 1.
  canvas.width = Math.max(1, Math.round(width))
  canvas.height = Math.max(1, Math.round(height))
  return canvas
}

export function imageDataToCanvas(picture: ImageData): HTMLCanvasElement {
  const canvas = createCanvas(picture.width, picture.height)
  canvas.getContext('2d')?.putImageData(picture, 0, 0)
  return canvas
}

export function drawImageOnCanvas(source: ImageSource, { width, height }: Size = getImageSourceSize(source)) {
  const canvas = createCanvas(width, height)
  canvas.getContext('2d')?.drawImage(source, 0, 0, canvas.width, canvas.height)
  return canvas
}

export const imageToDataURL = (source: ImageSource): string =>
  (source instanceof HTMLCanvasElement ? source : drawImageOnCanvas(source)).toDataURL('image/png', 1)

/** Shrinks a picture to what the device can hold. */
export function downscaleToMaxTexture<T extends ImageSource>(source: T): T | HTMLCanvasElement {
  const { width, height } = getImageSourceSize(source)
  const max = getBitmapMaxSize()
  if (width <= max && height <= max) return source
  const fitted = fitSizeWithin(width, height, max, max)
  // Rounded down, because rounding up in `createCanvas` could exceed the limit.
  return drawImageOnCanvas(source, { width: Math.floor(fitted.width), height: Math.floor(fitted.height) })
}
