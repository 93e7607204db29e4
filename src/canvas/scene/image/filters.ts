import { boxBlur, gaussianBlur, unsharpMask } from './blur'

/** RGBA, row by row. Stored values are rounded and kept within 0 to 255 by the array itself. */
export interface Pixels {
  data: Uint8ClampedArray
  width: number
  height: number
}

/**
 * Changes the pixels in place. `scale` says by how much the picture is smaller than the one that is meant, `mean` how
 * light the whole is of which these pixels are a band.
 */
export type PixelStep<Value> = (pixels: Pixels, value: Value, scale?: number, mean?: number) => void

/** Greys with whole weights: with broken ones, most greys would come out one darker. */
function toLevels({ data }: Pixels, red: number, green: number, blue: number): Uint8Array {
  const total = 1000
  const levels = new Uint8Array(data.length / 4)
  for (let i = 0, at = 0; i < levels.length; i++, at += 4) {
    levels[i] = (red * data[at] + green * data[at + 1] + blue * data[at + 2]) / total
  }
  return levels
}

const toGrayLevels = (pixels: Pixels): Uint8Array => toLevels(pixels, 299, 587, 114)

function writeGray({ data }: Pixels, levels: ArrayLike<number>, map?: Uint8ClampedArray): void {
  for (let i = 0, at = 0; i < levels.length; i++, at += 4) {
    data[at] = data[at + 1] = data[at + 2] = map ? map[levels[i]] : levels[i]
  }
}

/** Table with the new value for each of the 256. */
function createMap(change: (value: number) => number): Uint8ClampedArray {
  const map = new Uint8ClampedArray(256)
  for (let value = 0; value < 256; value++) map[value] = change(value)
  return map
}

function mapColors({ data }: Pixels, map: Uint8ClampedArray): void {
  for (let at = 0; at < data.length; at += 4) {
    data[at] = map[data[at]]
    data[at + 1] = map[data[at + 1]]
    data[at + 2] = map[data[at + 2]]
  }
}

/** Grey, stretched so that the range becomes black to white. */
export const applyGrayRange: PixelStep<readonly [number, number]> = (pixels, range) => {
  const low = Math.min(...range)
  const high = Math.max(...range)
  const map = createMap((gray) => (high === low ? low : Math.trunc(((gray - low) * 255) / (high - low))))
  writeGray(pixels, toGrayLevels(pixels), map)
}

export const invertColors: PixelStep<unknown> = (pixels) =>
  mapColors(
    pixels,
    createMap((value) => 255 - value),
  )

export const applyBrightness: PixelStep<number> = (pixels, value) => {
  const more = Math.trunc(4 * value)
  mapColors(
    pixels,
    createMap((old) => old + more),
  )
}

/** Mean grey of all bands of a picture. */
export function measureMean(bands: readonly Pixels[]): number {
  let sum = 0
  let length = 0
  for (const { data } of bands) {
    // A hundredth in whole numbers, exact for all that three bytes can make: twice as fast as a division.
    for (let at = 0; at < data.length; at += 4)
      sum += ((30 * data[at] + 59 * data[at + 1] + 11 * data[at + 2]) * 5243) >>> 19
    length += data.length
  }
  return (4 * sum) / (length || 1)
}

/** First around the picture's own mean, then around the middle. */
export const applyContrast: PixelStep<number> = (pixels, value, _scale, mean = measureMean([pixels])) => {
  const own = value >= 0 ? 1 / (1 - value / 255) - 1 : value / 255
  const factor = (259 * (value + 255)) / (255 * (259 - value))
  mapColors(
    pixels,
    createMap((old) => factor * (old + (old - mean) * own - 128) + 128),
  )
}

/** Changes the saturation in the hue-saturation-lightness model, where colours spread around their lightness. */
export const applySaturation: PixelStep<number> = ({ data }, value) => {
  const growth = (value + 50) / 50
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at]
    const green = data[at + 1]
    const blue = data[at + 2]
    const max = Math.max(red, green, blue)
    const min = Math.min(red, green, blue)
    if (max === min) continue
    const lightness = (max + min) / 2
    // No colour can be more than fully saturated.
    const factor = Math.min(growth, (2 * Math.min(lightness, 255 - lightness)) / (max - min))
    data[at] = lightness + (red - lightness) * factor
    data[at + 1] = lightness + (green - lightness) * factor
    data[at + 2] = lightness + (blue - lightness) * factor
  }
}

const NEUTRAL_SHARPNESS = 50

/** Blurs or sharpens the lightness alone; hue and saturation stay. */
export const applySharpness: PixelStep<number> = (pixels, value, scale) => {
  const { data, width, height } = pixels
  const levels = new Uint8Array(data.length / 4)
  for (let i = 0, at = 0; i < levels.length; i++, at += 4) {
    const red = data[at]
    const green = data[at + 1]
    const blue = data[at + 2]
    levels[i] = (Math.max(red, green, blue) + Math.min(red, green, blue)) >> 1
  }
  let changed: ArrayLike<number> = levels
  if (value < NEUTRAL_SHARPNESS) {
    const radius = (NEUTRAL_SHARPNESS - value) / 2
    gaussianBlur(levels, width, height, radius, Math.sqrt(radius), scale)
  } else changed = unsharpMask(levels, width, height, value - NEUTRAL_SHARPNESS, 60, scale)
  for (let i = 0, at = 0; i < levels.length; i++, at += 4) {
    const red = data[at]
    const green = data[at + 1]
    const blue = data[at + 2]
    const lightness = (Math.max(red, green, blue) + Math.min(red, green, blue)) / 2
    const room = Math.min(lightness, 255 - lightness)
    const now = changed[i]
    const factor = room === 0 ? 0 : Math.min(now, 255 - now) / room
    data[at] = now + (red - lightness) * factor
    data[at + 1] = now + (green - lightness) * factor
    data[at + 2] = now + (blue - lightness) * factor
  }
}

export const applyThreshold: PixelStep<unknown> = (pixels, value) => {
  const threshold = typeof value === 'number' ? value : 127
  writeGray(
    pixels,
    toGrayLevels(pixels),
    createMap((gray) => (gray < threshold ? 0 : 255)),
  )
}

/** A pencil drawing: the grey picture, brightened by its blurred negative. */
export const sketchEffect: PixelStep<{ sigma?: unknown } | undefined> = (pixels, options, scale) => {
  const sigma = typeof options?.sigma === 'number' ? options.sigma : 10
  const levels = toLevels(pixels, 300, 600, 100)
  const negative = levels.map((gray) => 255 - gray)
  gaussianBlur(negative, pixels.width, pixels.height, 8, sigma, scale)
  for (let i = 0; i < levels.length; i++) {
    levels[i] = Math.min(255, levels[i] + (levels[i] * negative[i]) / (256 - negative[i]))
  }
  writeGray(pixels, levels)
}

export const comicEffect: PixelStep<string | undefined> = (pixels, variant = 'comic1', scale = 1) => {
  const levels = toLevels(pixels, 299, 578, 114)
  if (variant === 'comic1') drawInkLines(pixels, levels, scale)
  else if (variant === 'comic2') drawHatching(pixels, levels)
  else if (variant === 'comic3') drawShadows(pixels, levels)
}

function drawInkLines(pixels: Pixels, levels: Uint8Array, scale: number): void {
  const { width, height } = pixels
  const soft = boxBlur(levels, width, height, Math.max(1, Math.round(2 * scale)))
  const sharp = unsharpMask(levels, width, height, 10, 20, scale)
  for (let i = 0; i < levels.length; i++) levels[i] = 127 + sharp[i] - soft[i] > 120 ? 255 : 0
  writeGray(pixels, levels)
}

const overlayLevels = (base: number, over: number): number =>
  Math.trunc(base < 127 ? (2 * base * over) / 255 : 255 - (2 * (255 - base) * (255 - over)) / 255)

/** Middle tones are hatched by an unsteady hand. */
function drawHatching(pixels: Pixels, levels: Uint8Array): void {
  const { data, width, height } = pixels
  const soft = boxBlur(levels, width, height, 1)
  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i++) {
      const edge = levels[i] - soft[i]
      const red = data[4 * i]
      let level = overlayLevels(red, 127 + (Math.abs(edge) * edge) / 8 > 124 ? 255 : 0)
      if (Math.abs(red - 90) >= 60) {
        if (red <= 30) level /= 4
      } else if ((x & 3) === (y & 3)) level /= 3 * (Math.random() / 2 + 0.75)
      levels[i] = Math.max(0, Math.min(255, level))
    }
  }
  writeGray(pixels, levels)
}

/** Black are the darkest tones, as many as their share of the picture allows. */
function drawShadows(pixels: Pixels, levels: Uint8Array): void {
  const { data } = pixels
  const counts = new Uint32Array(256)
  for (let i = 0; i < levels.length; i++) counts[data[4 * i + 3] === 0 ? 255 : levels[i]]++
  let sum = 0
  const map = createMap((level) => {
    sum += counts[level]
    return Math.trunc((sum / levels.length) * 255) > 80 ? 255 : 0
  })
  writeGray(pixels, levels, map)
}

const longerSide = ({ width, height }: Pixels): number => Math.max(width, height)

/** Dots between black and white, as a screen prints them. Their size follows the picture's, whatever its pixels. */
export const dotEffect: PixelStep<unknown> = (pixels) => {
  const { width, height } = pixels
  const turn = (2 * Math.PI) / Math.max(6, longerSide(pixels) / 60)
  const wave = (length: number) => Float32Array.from({ length }, (_, at) => Math.sin(at * turn))
  const across = wave(width)
  const down = wave(height)
  const levels = toLevels(pixels, 333, 334, 333)
  const dots = new Float32Array(levels.length)
  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i++) dots[i] = 10 * levels[i] + 255 * (4 * across[x] * down[y] - 5)
  }
  writeGray(pixels, dots)
}

/** Sums of all levels above and left of each pixel: the mean of any rectangle is then four look-ups away. */
function createMeans(levels: Uint8Array, width: number, height: number) {
  const row = width + 1
  const sums = new Float64Array(row * (height + 1))
  for (let y = 0, i = 0; y < height; y++) {
    let sum = 0
    for (let x = 0, at = (y + 1) * row + 1; x < width; x++, i++, at++) sums[at] = sums[at - row] + (sum += levels[i])
  }
  return (left: number, top: number, right: number, bottom: number) => {
    const above = top * row
    const below = bottom * row
    const sum = sums[below + right] - sums[below + left] - sums[above + right] + sums[above + left]
    return sum / ((right - left) * (bottom - top))
  }
}

/**
 * Light from one corner: grey, brighter or darker where the picture changes on the way to the other. In large pictures
 * small squares are compared: the grain of single pixels would outshine the shapes.
 */
export const embossEffect: PixelStep<{ strength?: unknown } | undefined> = (pixels, options) => {
  const strength = typeof options?.strength === 'number' ? options.strength : 5
  const { width, height } = pixels
  const side = Math.max(1, Math.round(longerSide(pixels) / 400))
  const meanOf = createMeans(toLevels(pixels, 333, 334, 333), width, height)
  const relief = new Float32Array(width * height)
  for (let y = 0, i = 0; y < height; y++) {
    const top = Math.max(0, y - side)
    const bottom = Math.min(height, y + 1 + side)
    for (let x = 0; x < width; x++, i++) {
      const before = meanOf(Math.max(0, x - side), top, Math.max(1, x), Math.max(1, y))
      const after = meanOf(
        Math.min(width - 1, x + 1),
        Math.min(height - 1, y + 1),
        Math.min(width, x + 1 + side),
        bottom,
      )
      relief[i] = 127.5 + strength * (after - before)
    }
  }
  writeGray(pixels, relief)
}
