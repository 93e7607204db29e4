import { ditherPicture } from './dither'
import { rgbaToGrey } from './grey'

interface ResizeRequest {
  bitmapMode?: string
  oWidth: number
  oHeight: number
  destWidth: number
  destHeight: number
  keepAlpha?: boolean
  /** RGBA bytes. */
  source: Uint8ClampedArray
}

export interface RgbaImage {
  width: number
  height: number
  data: Uint8ClampedArray<ArrayBuffer>
}

/** The job's picture: grey or black and white, at its pixel size. */
export function resizeBitmap(request: ResizeRequest): RgbaImage {
  const { bitmapMode = 'grayscale', oWidth, oHeight, keepAlpha, source } = request
  const size = (value: number) => (value >= 1 && Number.isFinite(value) ? Math.floor(value) : 1)
  const width = size(request.destWidth)
  const height = size(request.destHeight)
  const result = new Uint8ClampedArray(width * height * 4)
  if (!source?.length) return { width, height, data: result }

  let grey: Uint8ClampedArray | Uint8Array = rgbaToGrey(source)
  let alpha = keepAlpha ? Uint8ClampedArray.from({ length: grey.length }, (_, i) => source[4 * i + 3]) : undefined
  if (oWidth !== width || oHeight !== height) {
    grey = resizeChannel(grey, oWidth, oHeight, new Uint8Array(width * height), width, height)
    alpha &&= resizeChannel(alpha, oWidth, oHeight, new Uint8ClampedArray(width * height), width, height)
  }
  const values = new Uint8ClampedArray(grey)
  if (bitmapMode.toLowerCase() !== 'grayscale' && bitmapMode !== 'random') ditherPicture(values, width, bitmapMode)
  for (let i = 0, p = 0; i < values.length; i++, p += 4) {
    result[p] = result[p + 1] = result[p + 2] = values[i]
    result[p + 3] = alpha ? alpha[i] : 255
  }
  return { width, height, data: result }
}

/** Four shares of white may add up to a hair less; cut to a whole number that would be 254, which is burnt. */
const ROUNDING_ERROR = 1e-9

/** Bilinear; the kind of the target array decides how values are rounded. */
function resizeChannel<T extends Uint8Array | Uint8ClampedArray>(
  source: ArrayLike<number>,
  width: number,
  height: number,
  target: T,
  toWidth: number,
  toHeight: number,
): T {
  const nudge = target instanceof Uint8Array ? ROUNDING_ERROR : 0
  for (let y = 0, i = 0; y < toHeight; y++) {
    const sourceY = (y * height) / toHeight
    const y0 = Math.floor(sourceY)
    const fy = sourceY - y0
    for (let x = 0; x < toWidth; x++, i++) {
      const sourceX = (x * width) / toWidth
      const x0 = Math.floor(sourceX)
      const fx = sourceX - x0
      const at = y0 * width + x0
      const right = x0 + 1 < width ? at + 1 : at
      const below = y0 + 1 < height ? at + width : at
      const across = x0 + 1 < width && y0 + 1 < height ? at + width + 1 : at
      target[i] =
        (1 - fx) * (1 - fy) * source[at] +
        fx * (1 - fy) * source[right] +
        (1 - fx) * fy * source[below] +
        fx * fy * source[across] +
        nudge
    }
  }
  return target
}
