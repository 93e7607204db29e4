/** One value a pixel, row by row. */
type Levels = Uint8Array | Float32Array

/** Rounding errors may not make an even area darker. */
const ROUNDING = 1e-9

function gaussianKernel(reach: number, sigma: number): Float64Array {
  const kernel = new Float64Array(reach + 1)
  let sum = 0
  for (let i = 0; i <= reach; i++) {
    kernel[i] = Math.exp((-i * i) / (2 * sigma * sigma))
    sum += i ? 2 * kernel[i] : kernel[i]
  }
  return kernel.map((weight) => weight / sum)
}

/** A factor for each pixel of a line: 1 over the weight of the taps that fall on the line. */
function edgeFactors(kernel: Float64Array, length: number): Float64Array {
  const factors = new Float64Array(length)
  const reach = kernel.length - 1
  for (let x = 0; x < length; x++) {
    let sum = 0
    for (let i = Math.max(-reach, -x); i <= Math.min(reach, length - 1 - x); i++) sum += kernel[Math.abs(i)]
    factors[x] = 1 / sum
  }
  return factors
}

/**
 * Blurs whole numbers in place, rounding down: what lies to the left and above is already blurred when it is read.
 * Stored designs were set with this look. `scale` serves reduced pictures.
 */
export function gaussianBlur(
  levels: Uint8Array,
  width: number,
  height: number,
  radius: number,
  sigma = 0,
  scale = 1,
): void {
  const full = Math.floor(radius) || 3
  const reach = Math.max(1, Math.round(full * scale))
  const kernel = gaussianKernel(reach, (sigma || full / 3) * scale)
  blurRows(levels, width, height, kernel)
  blurColumns(levels, width, height, kernel)
}

function blurRows(levels: Uint8Array, width: number, height: number, kernel: Float64Array): void {
  const reach = kernel.length - 1
  const factors = edgeFactors(kernel, width)
  const line = new Float64Array(width + 2 * reach)
  for (let y = 0; y < height; y++) {
    const start = y * width
    line.fill(0)
    for (let x = 0; x < width; x++) line[x + reach] = levels[start + x]
    for (let x = 0; x < width; x++) {
      const at = x + reach
      let sum = kernel[0] * line[at]
      for (let i = 1; i <= reach; i++) sum += kernel[i] * (line[at - i] + line[at + i])
      levels[start + x] = line[at] = Math.floor(sum * factors[x] + ROUNDING)
    }
  }
}

/** Row after row, which memory likes better than column after column; columns know nothing of each other. */
function blurColumns(levels: Uint8Array, width: number, height: number, kernel: Float64Array): void {
  const reach = kernel.length - 1
  const factors = edgeFactors(kernel, height)
  const sums = new Float64Array(width)
  for (let y = 0; y < height; y++) {
    const start = y * width
    for (let x = 0; x < width; x++) sums[x] = kernel[0] * levels[start + x]
    for (let i = 1; i <= reach; i++) {
      const weight = kernel[i]
      const above = y - i >= 0 ? start - i * width : -1
      const below = y + i < height ? start + i * width : -1
      if (above >= 0 && below >= 0) {
        for (let x = 0; x < width; x++) sums[x] += weight * (levels[above + x] + levels[below + x])
      } else if (above >= 0 || below >= 0) {
        const one = Math.max(above, below)
        for (let x = 0; x < width; x++) sums[x] += weight * levels[one + x]
      }
    }
    const factor = factors[y]
    for (let x = 0; x < width; x++) levels[start + x] = Math.floor(sums[x] * factor + ROUNDING)
  }
}

/** The values moved away from their blurred ones, by so many hundredths; they may leave 0 to 255. */
export function unsharpMask(
  levels: Uint8Array,
  width: number,
  height: number,
  radius: number,
  amount: number,
  scale = 1,
): Float32Array {
  const blurred = levels.slice()
  gaussianBlur(blurred, width, height, radius, Math.sqrt(radius), scale)
  const result = new Float32Array(levels.length)
  for (let i = 0; i < levels.length; i++) result[i] = levels[i] + (amount * (levels[i] - blurred[i])) / 100
  return result
}

/**
 * The mean of a square around each pixel. It goes down column after column and reads what it has already written;
 * beyond an edge it reads the nearest column or row.
 */
export function boxBlur(levels: Levels, width: number, height: number, radius: number): Float32Array {
  // Turned on its side, so that a column lies in one piece.
  const turned = new Float32Array(levels.length)
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) turned[x * height + y] = levels[y * width + x]
  const area = (2 * radius + 1) ** 2
  const columns = new Int32Array(2 * radius + 1)
  const right = width - 1
  const bottom = height - 1
  for (let x = 0; x < width; x++) {
    for (let d = -radius; d <= radius; d++) columns[d + radius] = Math.min(Math.max(x + d, 0), right) * height
    for (let y = 0; y < height; y++) {
      const isInside = y >= radius && y < height - radius
      let sum = 0
      for (const column of columns) {
        for (let row = y - radius; row <= y + radius; row++) {
          sum += turned[column + (isInside ? row : Math.min(Math.max(row, 0), bottom))]
        }
      }
      turned[x * height + y] = sum / area
    }
  }
  const result = new Float32Array(levels.length)
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) result[y * width + x] = turned[x * height + y]
  return result
}
