import type { Point } from '@/geometry/points'
import { fitCurve } from './fit-curve'
import type { RgbaImage } from './resize'

type Line = Point[]

/** Lines whose ends lie within so many pixels may be one. */
const JOIN_REACH = 10

export function fixTransparentPixels(image: RgbaImage): RgbaImage {
  const { data } = image
  for (let p = 0; p < data.length; p += 4) if (!data[p + 3]) data.fill(255, p, p + 4)
  return image
}

/** The lines down the middle of dark strokes, as path text in pixels. */
export function traceCentreLine({ data, width, height }: RgbaImage, threshold = 220): string {
  const grid = new Int16Array(width * height)
  for (let i = 0, p = 0; i < grid.length; i++, p += 4)
    grid[i] = 0.3 * data[p] + 0.6 * data[p + 1] + 0.1 * data[p + 2] < threshold ? 1 : 0
  thinLines(grid, width, height)
  const lines = findComponents(grid, width, height).flatMap((pixels) => linesOf(pixels, width, height))
  return joinLines(lines.filter((line) => line.length))
    .flatMap((line) => fitCurve(line.length < 64 ? line : line.filter((_, i) => i % 2 === 0), 2))
    .map(([start, first, second, end]) => {
      const numbers = [first, second, end].map(({ x, y }) => `${x} ${y}`)
      return `M     ${start.x} ${start.y} C ${numbers.join(' ')}`
    })
    .join(' ')
}

/** Offsets of the neighbours, clockwise from north. */
const neighboursAround = (width: number) => [-width, 1 - width, 1, width + 1, width, width - 1, -1, -width - 1]

function thinLines(grid: Int16Array, width: number, height: number): void {
  const around = neighboursAround(width)
  for (let isFirst = true; ; isFirst = !isFirst) {
    const marked: number[] = []
    for (let y = 1; y < height - 1; y++)
      for (let x = 1; x < width - 1; x++) {
        const i = y * width + x
        if (!grid[i]) continue
        let count = 0
        let steps = 0
        for (let k = 0; k < 8; k++) {
          const here = grid[i + around[k]]
          count += here
          if (!here && grid[i + around[(k + 1) % 8]]) steps++
        }
        if (count < 2 || count > 6 || steps !== 1) continue
        const [north, east, south, west] = [0, 2, 4, 6].map((k) => grid[i + around[k]])
        const clears = isFirst
          ? !(north && east && south) && !(east && south && west)
          : !(north && east && west) && !(north && south && west)
        if (clears) marked.push(i)
      }
    for (const i of marked) grid[i] = 0
    if (!isFirst && !marked.length) return
  }
}

/** Connected pixels of the interior, each list in scan order of its first pixel. */
function findComponents(grid: Int16Array, width: number, height: number): number[][] {
  const around = neighboursAround(width)
  const seen = new Uint8Array(grid.length)
  const isInner = (i: number) => i % width > 0 && i % width < width - 1 && i >= width && i < width * (height - 1)
  const lists: number[][] = []
  for (let start = 0; start < grid.length; start++) {
    if (!grid[start] || seen[start] || !isInner(start)) continue
    const list = [start]
    seen[start] = 1
    for (let k = 0; k < list.length; k++)
      for (const offset of around) {
        const next = list[k] + offset
        if (!grid[next] || seen[next] || !isInner(next)) continue
        seen[next] = 1
        list.push(next)
      }
    lists.push(list.sort((a, b) => a - b))
  }
  return lists
}

const END = 2

function linesOf(pixels: number[], width: number, height: number): Line[] {
  const grid = new Map(pixels.map((i) => [i, 1]))
  const value = (i: number) => grid.get(i) ?? 0
  // North-west first, clockwise.
  const cycle = [-width - 1, -width, 1 - width, 1, width + 1, width, width - 1, -1]
  /** Neighbours among which a walk looks for its next pixel, straight ways first. */
  const order = [-1, 1, -width, width, -width - 1, width + 1, 1 - width, width - 1]
  /** A pixel within a line: the start of one that has no ends. */
  let inner = -1

  /** Marks the ends of lines, and takes the pixels away at which several lines meet. */
  const markEnds = () => {
    const ends: number[] = []
    for (const i of pixels) {
      if (value(i) !== 1) continue
      let steps = 0
      for (let k = 0; k < 8; k++) if (!value(i + cycle[(k + 7) % 8]) && value(i + cycle[k])) steps++
      if (steps <= 1) {
        grid.set(i, END)
        ends.push(i)
      } else if (steps >= 3) for (const offset of [0, ...cycle]) grid.set(i + offset, 0)
      else inner = i
    }
    return ends
  }

  const walk = (start: number): Line => {
    const line: Line = []
    for (let i: number | undefined = start; i !== undefined;) {
      const kind = value(i)
      grid.set(i, 0)
      if (kind) line.push({ x: i % width, y: Math.floor(i / width) })
      if (!kind || (kind === END && line.length > 1)) break
      const from: number = i
      i = order.map((offset) => from + offset).find((next) => next >= 0 && next < width * height && value(next))
    }
    return line
  }

  const lines: Line[] = []
  let ends = markEnds()
  if (!ends.length && inner >= 0 && value(inner)) {
    grid.set(inner, END)
    ends = [inner]
  }
  // Where a meeting was taken away there are new ends.
  ends.push(...markEnds())
  while (ends.length) {
    lines.push(...ends.map(walk))
    ends = markEnds()
  }
  return lines
}

/** Joins lines whose ends meet in one direction. */
function joinLines(lines: Line[]): Line[] {
  const directionAtStart = (line: Line) => angleBetween(line[0], line[Math.min(2, line.length - 1)])
  const directionAtEnd = (line: Line) => angleBetween(line[line.length - 1], line[Math.max(0, line.length - 3)])
  for (let i = 0; i < lines.length - 1; i++) {
    const line = lines[i]
    if (!line.length) continue
    let best = 0
    let join: (() => void) | undefined
    for (let j = i + 1; j < lines.length; j++) {
      const other = lines[j]
      if (!other.length) continue
      const pairs: [Point, Point, () => number, () => Line][] = [
        [
          line[0],
          other[0],
          () => directionAtStart(line) - directionAtStart(other),
          () => [...line.toReversed(), ...other],
        ],
        [line[0], other.at(-1)!, () => directionAtStart(line) - directionAtEnd(other), () => [...other, ...line]],
        [line.at(-1)!, other[0], () => directionAtEnd(line) - directionAtStart(other), () => [...line, ...other]],
        [
          line.at(-1)!,
          other.at(-1)!,
          () => directionAtEnd(line) - directionAtEnd(other),
          () => [...line, ...other.toReversed()],
        ],
      ]
      for (const [p, q, turn, joined] of pairs) {
        const distance = Math.hypot(p.x - q.x, p.y - q.y)
        if (!(distance > 0 && distance < JOIN_REACH)) continue
        const choose = () => {
          lines[j] = joined()
        }
        if (line.length < 2 || other.length < 2) {
          best = Math.PI
          join = choose
          break
        }
        const difference = Math.abs(turn()) % (2 * Math.PI)
        const angle = Math.min(difference, 2 * Math.PI - difference)
        if (angle > best && angle > 0.6 * Math.PI) {
          best = angle
          join = choose
        }
      }
    }
    if (!join) continue
    join()
    lines[i] = []
  }
  return lines.filter((line) => line.length)
}

const angleBetween = (from: Point, to: Point) => Math.atan2(to.y - from.y, to.x - from.x)
