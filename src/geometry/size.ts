export interface Size {
  width: number
  height: number
}

export interface FitSizeOptions {
  width?: number
  height?: number
  /** Anything but "contain" covers the box. */
  fitMode?: string
  minWidth?: number
  minHeight?: number
  maxWidth?: number
  maxHeight?: number
}

const isGiven = (value: number | undefined): value is number => Number.isFinite(value)

const fitRatio = ({ width: w, height: h }: Size, box: Size, fitMode = 'contain'): number =>
  fitMode === 'contain'
    ? Math.min(box.width / w, box.height / h)
    : Math.max(w === 0 ? 0 : box.width / w, h === 0 ? 0 : box.height / h)

function fitToBox(size: Size, width: number | undefined, height: number | undefined, fitMode = 'contain'): Size {
  const { width: w, height: h } = size
  if (!isGiven(width)) {
    if (!isGiven(height)) return { width: w, height: h }
    return h === 0 ? { width: w, height: 0 } : { width: (w / h) * height, height }
  }
  if (!isGiven(height)) return w === 0 ? { width: 0, height: h } : { width, height: (h / w) * width }
  const ratio = fitRatio(size, { width, height }, fitMode)
  return { width: w * ratio, height: h * ratio }
}

const orderLimits = (min = NaN, max = NaN): [number, number] => (min > max ? [max, min] : [min, max])

function clampSize(size: Size, limits: FitSizeOptions): Size {
  const [minWidth, maxWidth] = orderLimits(limits.minWidth, limits.maxWidth)
  const [minHeight, maxHeight] = orderLimits(limits.minHeight, limits.maxHeight)
  let result = size
  if (result.width < minWidth || result.height < minHeight) result = fitToBox(result, minWidth, minHeight, 'cover')
  if (result.width > maxWidth || result.height > maxHeight) result = fitToBox(result, maxWidth, maxHeight)
  return result
}

/** Fits a size into a box, then keeps it within the limits; the maximum wins over the minimum. */
export function fitSize(size: Size, options: FitSizeOptions = {}): Size {
  const fitted = fitToBox(size, options.width, options.height, options.fitMode)
  const { minWidth, minHeight, maxWidth, maxHeight } = options
  return [minWidth, minHeight, maxWidth, maxHeight].some(isGiven) ? clampSize(fitted, options) : fitted
}

/** The whole factor by which a picture must be drawn larger to fill the target. */
export const calcFitScale = (size: Size, target: Size): number => Math.ceil(fitRatio(size, target))

/** Fits into the maximum without ever enlarging. */
export function fitSizeWithin(width: number, height: number, maxWidth: number, maxHeight: number): Size {
  const fitted = fitSize({ width, height }, { width: maxWidth, height: maxHeight })
  return { width: Math.min(fitted.width, width), height: Math.min(fitted.height, height) }
}

export function alignOffset(align: string, length: number, span: number): number {
  if (align === 'right') return length - span
  return align === 'center' ? (length - span) / 2 : 0
}
