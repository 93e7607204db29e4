export interface FoundShape {
  cx: number
  cy: number
  /** Degrees against the shape that was looked for. */
  angle: number
}

const RAYS = 360
/** Outlines that differ by more than this share of their size are other shapes. */
const MOST_DIFFERENCE = 0.08

export interface Blob {
  cx: number
  cy: number
  area: number
  /** Distance from the centre to the outline, for each degree. */
  profile: Float32Array
}

/** Finds the shapes of a picture that look like the one at (x, y), turned as they may be; that one comes first. */
export function findShapes(x: number, y: number, rgb: Uint8Array, width: number, height: number): FoundShape[] {
  const blobs = findBlobs(rgb, width, height)
  if (!blobs.length) return []
  const distance = ({ cx, cy }: Blob) => Math.hypot(cx - x, cy - y)
  const wanted = blobs.reduce((best, blob) => (distance(blob) < distance(best) ? blob : best))
  const found: FoundShape[] = [{ cx: wanted.cx, cy: wanted.cy, angle: 0 }]
  for (const blob of blobs) {
    if (blob === wanted || Math.abs(blob.area / wanted.area - 1) > 0.2) continue
    const { difference, angle } = compare(wanted.profile, blob.profile)
    if (difference < MOST_DIFFERENCE) found.push({ cx: blob.cx, cy: blob.cy, angle })
  }
  return found
}

/** The connected shapes of a picture that stand out from its background. */
export function findBlobs(rgb: Uint8Array, width: number, height: number): Blob[] {
  const background = backgroundColour(rgb, width, height)
  const isInk = (i: number) => background.some((value, channel) => Math.abs(rgb[3 * i + channel] - value) > 48)
  const labels = new Int32Array(width * height)
  const blobs: Blob[] = []
  const stack: number[] = []
  const smallest = Math.max(16, (width * height) / 20_000)
  for (let start = 0, label = 1; start < labels.length; start++) {
    if (labels[start] || !isInk(start)) continue
    const pixels: number[] = []
    labels[start] = label
    stack.push(start)
    while (stack.length) {
      const i = stack.pop()!
      pixels.push(i)
      const column = i % width
      for (const next of [column ? i - 1 : -1, column < width - 1 ? i + 1 : -1, i - width, i + width]) {
        if (next < 0 || next >= labels.length || labels[next] || !isInk(next)) continue
        labels[next] = label
        stack.push(next)
      }
    }
    label++
    if (pixels.length >= smallest) blobs.push(describe(pixels, width))
  }
  return blobs
}

/** The most frequent colour along the picture's edge. */
function backgroundColour(rgb: Uint8Array, width: number, height: number): number[] {
  const counts = new Map<number, { count: number; pixel: number }>()
  const look = (pixel: number) => {
    const key = ((rgb[3 * pixel] >> 5) << 6) | ((rgb[3 * pixel + 1] >> 5) << 3) | (rgb[3 * pixel + 2] >> 5)
    const entry = counts.get(key) ?? { count: 0, pixel }
    entry.count++
    counts.set(key, entry)
  }
  for (let x = 0; x < width; x++) [x, (height - 1) * width + x].forEach(look)
  for (let y = 0; y < height; y++) [y * width, (y + 1) * width - 1].forEach(look)
  const { pixel } = [...counts.values()].reduce((best, entry) => (entry.count > best.count ? entry : best))
  return [...rgb.subarray(3 * pixel, 3 * pixel + 3)]
}

function describe(pixels: number[], width: number): Blob {
  let cx = 0
  let cy = 0
  for (const i of pixels) {
    cx += i % width
    cy += Math.floor(i / width)
  }
  cx = cx / pixels.length + 0.5
  cy = cy / pixels.length + 0.5
  const profile = new Float32Array(RAYS)
  for (const i of pixels) {
    const dx = (i % width) + 0.5 - cx
    const dy = Math.floor(i / width) + 0.5 - cy
    const ray = Math.floor(((Math.atan2(dy, dx) / Math.PI + 1) * RAYS) / 2) % RAYS
    profile[ray] = Math.max(profile[ray], Math.hypot(dx, dy))
  }
  // Small shapes leave rays without a pixel.
  for (let ray = 0; ray < RAYS; ray++) {
    if (profile[ray]) continue
    let next = 1
    while (next < RAYS && !profile[(ray + next) % RAYS]) next++
    profile[ray] = profile[(ray + next) % RAYS]
  }
  return { cx, cy, area: pixels.length, profile }
}

function compare(wanted: Float32Array, other: Float32Array): { difference: number; angle: number } {
  const size = wanted.reduce((sum, value) => sum + value, 0)
  let difference = Infinity
  let angle = 0
  for (let turn = 0; turn < RAYS; turn++) {
    let sum = 0
    for (let ray = 0; ray < RAYS && sum < difference; ray++) sum += Math.abs(wanted[ray] - other[(ray + turn) % RAYS])
    if (sum < difference) {
      difference = sum
      angle = turn
    }
  }
  return { difference: difference / size, angle: angle > 180 ? angle - 360 : angle }
}
