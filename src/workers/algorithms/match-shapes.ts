import type { Point } from '@/geometry/points'

const RAYS = 360
/** Turns that fit as well as each other, but for the picture's noise: the shape looks the same so often. */
const SAME_FIT = 0.003
const INK_DIFFERENCE = 48

/** A connected shape of a picture. */
export interface Blob {
  cx: number
  cy: number
  area: number
  /** [left, top, right, bottom] */
  box: [number, number, number, number]
  /** Distance from the centre to the outline, for each degree. */
  profile: Float32Array
}

interface LikeShape {
  shape: Blob
  /** Degrees against the shape that was looked for. */
  angle: number
}

/** The shape at a point; of several around it the smallest. */
export function shapeAt(shapes: readonly Blob[], x: number, y: number): Blob | undefined {
  return shapes
    .filter(({ cx, cy, profile }) => Math.hypot(x - cx, y - cy) <= profile[rayOf(x - cx, y - cy)])
    .reduce<Blob | undefined>((best, shape) => (best && best.area <= shape.area ? best : shape), undefined)
}

/** All other shapes whose outlines, turned as they may be, differ by no more than this share of their size. */
export function findLikeShapes(shapes: readonly Blob[], wanted: Blob, mostDifference: number): LikeShape[] {
  const found: LikeShape[] = []
  for (const shape of shapes) {
    if (shape === wanted || Math.abs(shape.area / wanted.area - 1) > 2.5 * mostDifference) continue
    const { difference, angle } = compareOutlines(wanted.profile, shape.profile)
    if (difference < mostDifference) found.push({ shape, angle })
  }
  return found
}

/** The place on a like shape that this point has on the wanted one. */
export function samePlaceOn({ shape, angle }: LikeShape, wanted: Blob, { x, y }: Point): Point {
  const turn = (angle * Math.PI) / 180
  const dx = x - wanted.cx
  const dy = y - wanted.cy
  return {
    x: shape.cx + dx * Math.cos(turn) - dy * Math.sin(turn),
    y: shape.cy + dy * Math.cos(turn) + dx * Math.sin(turn),
  }
}

/**
 * The connected shapes of a picture that stand out from its background. Stretches of rows are joined, not pixels:
 * pictures of a bed have millions of them.
 */
export function findBlobs(
  pixels: ArrayLike<number>,
  width: number,
  height: number,
  smallest = Math.max(16, (width * height) / 20_000),
): Blob[] {
  const channels = pixels.length / (width * height)
  const [red, green, blue] = backgroundColour(pixels, width, height)
  const isInk = (pixel: number) => {
    const i = pixel * channels
    return (
      Math.abs(pixels[i] - red) > INK_DIFFERENCE ||
      Math.abs(pixels[i + 1] - green) > INK_DIFFERENCE ||
      Math.abs(pixels[i + 2] - blue) > INK_DIFFERENCE
    )
  }
  /** First pixel of each stretch and the one after its last. */
  const runs: number[] = []
  /** A stretch above or before that belongs to the same shape, at last the shape's first. */
  const parents: number[] = []
  const firstOf = (run: number) => {
    while (parents[run] !== run) run = parents[run] = parents[parents[run]]
    return run
  }
  let above = 0
  for (let row = 0, pixel = 0; row < height; row++) {
    const rowStart = parents.length
    const end = pixel + width
    while (pixel < end) {
      if (!isInk(pixel)) {
        pixel++
        continue
      }
      const start = pixel
      while (pixel < end && isInk(pixel)) pixel++
      const run = parents.length
      runs.push(start, pixel)
      parents.push(run)
      while (above < rowStart && runs[2 * above + 1] + width <= start) above++
      for (let i = above; i < rowStart && runs[2 * i] + width < pixel; i++) {
        const a = firstOf(i)
        const b = firstOf(run)
        parents[Math.max(a, b)] = Math.min(a, b)
      }
    }
    above = rowStart
  }
  const areas = new Int32Array(parents.length)
  for (let run = 0; run < parents.length; run++) areas[firstOf(run)] += runs[2 * run + 1] - runs[2 * run]
  const shapes = new Map<number, number[]>()
  for (let run = 0; run < parents.length; run++) {
    const first = firstOf(run)
    if (areas[first] < smallest) continue
    if (run === first) shapes.set(run, [])
    shapes.get(first)!.push(runs[2 * run], runs[2 * run + 1])
  }
  return [...shapes.values()].map((runs) => describeBlob(runs, width))
}

/** The most frequent colour along the picture's edge. */
function backgroundColour(pixels: ArrayLike<number>, width: number, height: number): number[] {
  const channels = pixels.length / (width * height)
  const colourOf = (pixel: number) => [0, 1, 2].map((channel) => pixels[channels * pixel + channel])
  const counts = new Map<number, { count: number; pixel: number }>()
  const look = (pixel: number) => {
    const [red, green, blue] = colourOf(pixel)
    const key = ((red >> 5) << 6) | ((green >> 5) << 3) | (blue >> 5)
    const entry = counts.get(key) ?? { count: 0, pixel }
    entry.count++
    counts.set(key, entry)
  }
  for (let x = 0; x < width; x++) [x, (height - 1) * width + x].forEach(look)
  for (let y = 0; y < height; y++) [y * width, (y + 1) * width - 1].forEach(look)
  return colourOf([...counts.values()].reduce((best, entry) => (entry.count > best.count ? entry : best)).pixel)
}

const rayOf = (dx: number, dy: number) => Math.floor(((Math.atan2(dy, dx) / Math.PI + 1) * RAYS) / 2) % RAYS

/** The direction of the middle of each ray. */
const DIRECTIONS = Array.from({ length: RAYS }, (_, ray) => {
  const angle = ((2 * (ray + 0.5)) / RAYS - 1) * Math.PI
  return { x: Math.cos(angle), y: Math.sin(angle) }
})

/** Distance from the centre at which a ray leaves a stretch of a row of pixels; 0 when it passes by. */
function distanceThrough({ left, right, top }: { left: number; right: number; top: number }, { x, y }: Point): number {
  const [enterX, leaveX] = x > 0 ? [left / x, right / x] : [right / x, left / x]
  const [enterY, leaveY] = y > 0 ? [top / y, (top + 1) / y] : [(top + 1) / y, top / y]
  const leaves = Math.min(leaveX, leaveY)
  return leaves > Math.max(enterX, enterY) ? leaves : 0
}

function describeBlob(runs: number[], width: number): Blob {
  const box: Blob['box'] = [Infinity, Math.floor(runs[0] / width), 0, 0]
  let area = 0
  let cx = 0
  let cy = 0
  for (let i = 0; i < runs.length; i += 2) {
    const row = Math.floor(runs[i] / width)
    const left = runs[i] - row * width
    const right = runs[i + 1] - row * width
    area += right - left
    cx += ((right - left) * (left + right)) / 2
    cy += (right - left) * (row + 0.5)
    box[0] = Math.min(box[0], left)
    box[2] = Math.max(box[2], right)
    box[3] = row + 1
  }
  cx /= area
  cy /= area
  const profile = new Float32Array(RAYS)
  for (let i = 0; i < runs.length; i += 2) {
    const row = Math.floor(runs[i] / width)
    const stretch = { left: runs[i] - row * width - cx, right: runs[i + 1] - row * width - cx, top: row - cy }
    for (let ray = 0; ray < RAYS; ray++)
      profile[ray] = Math.max(profile[ray], distanceThrough(stretch, DIRECTIONS[ray]))
  }
  return { cx, cy, area, box, profile }
}

/** Difference of two outlines against their size, in the turn in which they fit best. */
export function compareOutlines(wanted: Float32Array, other: Float32Array): { difference: number; angle: number } {
  const size = wanted.reduce((sum, value) => sum + value, 0)
  const differences = Array.from({ length: RAYS }, (_, turn) => {
    let sum = 0
    for (let ray = 0; ray < RAYS; ray++) {
      const across = ray + turn
      sum += Math.abs(wanted[ray] - other[across < RAYS ? across : across - RAYS])
    }
    return sum / size
  })
  const difference = Math.min(...differences)
  const isBestNear = (turn: number) =>
    !turn ||
    (differences[turn] <= differences[(turn + 1) % RAYS] && differences[turn] <= differences[(turn + RAYS - 1) % RAYS])
  const signed = (turn: number) => (turn > RAYS / 2 ? turn - RAYS : turn)
  const [angle] = differences
    .flatMap((value, turn) => (value <= difference + SAME_FIT && isBestNear(turn) ? signed(turn) : []))
    .sort((a, b) => Math.abs(a) - Math.abs(b))
  return { difference, angle }
}
