/**
 * Error shares as [rows down, pixels right, weight]. The image is one run of bytes: shares wrap at the ends of rows.
 */
interface Diffusion {
  divisor: number
  shares: [number, number, number][]
  /** Whole shares only. */
  truncates: boolean
}

const DIFFUSIONS: Record<string, Diffusion> = {
  Floyd: {
    divisor: 16,
    truncates: false,
    shares: [
      [0, 1, 7],
      [1, -1, 3],
      [1, 0, 5],
      [1, 1, 1],
    ],
  },
  Atkinson: {
    divisor: 8,
    truncates: true,
    shares: [
      [0, 1, 1],
      [0, 2, 1],
      [1, -1, 1],
      [1, 0, 1],
      [1, 1, 1],
      [2, 0, 1],
    ],
  },
  Jarvis: { divisor: 48, truncates: false, shares: threeRows([7, 5], [3, 5, 7, 5, 3], [1, 3, 5, 3, 1]) },
  Stucki: { divisor: 42, truncates: true, shares: threeRows([8, 4], [2, 4, 8, 4, 2], [1, 2, 4, 2, 1]) },
  Sierra: { divisor: 32, truncates: true, shares: threeRows([5, 3], [2, 4, 5, 4, 2], [0, 2, 3, 2, 0]) },
}

const BAYER = [
  [96, 40, 48, 104, 140, 188, 196, 148],
  [32, 0, 8, 56, 180, 236, 244, 204],
  [88, 24, 16, 64, 172, 228, 252, 212],
  [120, 80, 72, 112, 132, 164, 220, 156],
  [136, 184, 192, 144, 100, 44, 52, 108],
  [176, 232, 240, 200, 36, 4, 12, 60],
  [168, 224, 248, 208, 92, 28, 20, 68],
  [128, 160, 216, 152, 124, 84, 76, 116],
]

export const DITHER_MODES: readonly string[] = [...Object.keys(DIFFUSIONS), 'Bayer', 'random']

function threeRows(...rows: number[][]): [number, number, number][] {
  return rows.flatMap((weights, down) =>
    weights
      .map((weight, i): [number, number, number] => [down, down ? i - 2 : i + 1, weight])
      .filter(([, , weight]) => weight),
  )
}

/** Turns grey values into black (0) and white (255) in place. An unknown mode leaves them grey. */
export function ditherPicture(grey: Uint8ClampedArray, width: number, mode: string, threshold = 127): void {
  const diffusion = DIFFUSIONS[mode]
  if (diffusion) diffuseErrors(grey, width, diffusion, threshold)
  else if (mode === 'Bayer') {
    for (let i = 0, x = 0, y = 0; i < grey.length; i++) {
      grey[i] = (grey[i] + BAYER[y & 7][x & 7]) >> 1 < threshold ? 0 : 255
      if (++x === width) {
        x = 0
        y++
      }
    }
  } else if (mode === 'random') {
    // A fixed seed: the same picture always burns the same.
    let state = 0x2545f491
    for (let i = 0; i < grey.length; i++) {
      state ^= state << 13
      state ^= state >>> 17
      state ^= state << 5
      grey[i] = grey[i] <= (((state >>> 0) / 2 ** 32) * 255 * threshold) / 127 ? 0 : 255
    }
  }
}

function diffuseErrors(
  grey: Uint8ClampedArray,
  width: number,
  { divisor, shares, truncates }: Diffusion,
  threshold: number,
): void {
  const offsets = shares.map(([down, right]) => down * width + right)
  const weights = shares.map(([, , weight]) => weight)
  for (let i = 0; i < grey.length; i++) {
    const old = grey[i]
    const value = old < threshold ? 0 : 255
    grey[i] = value
    const error = old - value
    if (!error) continue
    for (let k = 0; k < offsets.length; k++) {
      const share = (error * weights[k]) / divisor
      const target = i + offsets[k]
      // A clamped array drops what lies beyond its end, rounds halves to even and keeps 0 to 255.
      grey[target] += truncates ? Math.trunc(share) : share
    }
  }
}

/** The value that a dot stands for. */
export const FULL_DOT = 4096

/** Floyd's way for pictures that are too large for memory: values in, dots out, row by row. */
export class RowDither {
  /** Errors that the row above leaves to each place, with one more before the first. */
  private readonly errors: Int32Array

  constructor(private readonly width: number) {
    this.errors = new Int32Array(width + 1)
  }

  next(values: Uint16Array, dots: Uint8Array): void {
    const { errors, width } = this
    let ahead = 0
    let under = 0
    for (let x = 0; x < width; x++) {
      const value = values[x] + errors[x + 1] + ahead
      const dot = value >= FULL_DOT / 2 ? 1 : 0
      dots[x] = dot
      const error = value - dot * FULL_DOT
      const behind = (error * 3) >> 4
      const below = (error * 5) >> 4
      ahead = (error * 7) >> 4
      errors[x] += behind
      errors[x + 1] = under + below
      // Rounding must not make the picture paler.
      under = error - ahead - behind - below
    }
  }
}
