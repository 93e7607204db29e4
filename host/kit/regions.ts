import type { GreyPicture } from './scan-frame'

/** A part of a picture that lies apart from all others. */
interface Region {
  left: number
  top: number
  right: number
  bottom: number
  /** The part alone, white where others reach into its box. */
  picture(): GreyPicture
}

/** Splits a picture into parts between which at least `gap` pixels are empty. */
export function splitRegions({ pixels, width, height }: GreyPicture, powers: Uint16Array, gap: number): Region[] {
  // Pixels nearer than a cell lie in one cell or in neighbours.
  const size = Math.max(1, Math.ceil(gap))
  const columns = Math.ceil(width / size)
  const cells = new Int32Array(columns * Math.ceil(height / size))
  for (let y = 0, i = 0; y < height; y++) {
    const row = Math.floor(y / size) * columns
    for (let x = 0; x < width; x++, i++) if (powers[pixels[i]]) cells[row + Math.floor(x / size)] = -1
  }
  const regions: Region[] = []
  const waiting: number[] = []
  for (let start = 0; start < cells.length; start++) {
    if (cells[start] !== -1) continue
    const label = regions.length + 1
    const box = { left: columns, top: Infinity, right: 0, bottom: 0 }
    cells[start] = label
    waiting.push(start)
    for (let cell = waiting.pop(); cell !== undefined; cell = waiting.pop()) {
      const column = cell % columns
      const row = Math.floor(cell / columns)
      box.left = Math.min(box.left, column)
      box.right = Math.max(box.right, column + 1)
      box.top = Math.min(box.top, row)
      box.bottom = Math.max(box.bottom, row + 1)
      for (let r = row - 1; r <= row + 1; r++)
        for (let c = Math.max(column - 1, 0); c <= Math.min(column + 1, columns - 1); c++) {
          const next = r * columns + c
          if (cells[next] !== -1) continue
          cells[next] = label
          waiting.push(next)
        }
    }
    const left = box.left * size
    const top = box.top * size
    const right = Math.min(box.right * size, width)
    const bottom = Math.min(box.bottom * size, height)
    const picture = () => {
      const part = new Uint8Array((right - left) * (bottom - top)).fill(255)
      for (let y = top, i = 0; y < bottom; y++)
        for (let x = left; x < right; x++, i++)
          if (cells[Math.floor(y / size) * columns + Math.floor(x / size)] === label) part[i] = pixels[y * width + x]
      return { pixels: part, width: right - left, height: bottom - top }
    }
    regions.push({ left, top, right, bottom, picture })
  }
  return regions
}

/** Takes the regions in the order of the shortest ways; each is left at the side where its last line lies. */
export function* nearestRegions(regions: readonly Region[], upwards: boolean, height: number): Generator<Region> {
  const waiting = new Set(regions)
  let x = 0
  let y = upwards ? height : 0
  while (waiting.size) {
    let next: Region | undefined
    let shortest = Infinity
    for (const region of waiting) {
      const way = Math.hypot(region.left - x, (upwards ? region.bottom : region.top) - y)
      if (way >= shortest) continue
      next = region
      shortest = way
    }
    waiting.delete(next!)
    yield next!
    x = next!.left
    y = upwards ? next!.top : next!.bottom
  }
}
