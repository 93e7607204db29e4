import { flattenPathString } from '@/geometry/path/contours'
import { combinePoints, type Point } from '@/geometry/points'
import { nestContours } from '@/workers/algorithms/nesting'
import { clipShapes, contourArea, coveredArea, isHole, offsetContours } from '@/workers/algorithms/offset-polygons'
import { pathsOf, type Contour } from '../contours'
import type { ToolElement } from '../manifest'

const CHORD_ERROR = 0.01
/** The outline of a stem is at least so many times as long as the radius that does not fit into it. */
const LONG = 7

/** Point at which a line of the hatching meets the edge of the area. */
interface End {
  edge: Edge
  /** Number of the side that it lies on, and the way to it along the edge. */
  side: number
  way: number
  point: Point
  /** Place on its line. */
  at: number
}

/** A contour of the area, and the way along it to each of its points. */
interface Edge {
  points: Point[]
  ways: number[]
  length: number
}

interface Stroke {
  ends: [End, End]
  isDrawn?: boolean
}

type HatchOptions = Pick<
  ToolElement,
  'lineRangle' | 'lineOffset' | 'lineWidth' | 'lineConnect' | 'connectFactor' | 'useBorder'
>

const pitchOf = ({ lineOffset }: HatchOptions) => (lineOffset && lineOffset > 0 ? lineOffset : 1)

/** Fills the shapes of a drawing with lines, for a tool that is as wide as twice the line width given. */
export function hatchAreas(svg: string, options: HatchOptions): Contour[] {
  const width = Math.max(options.lineWidth ?? 0, 0)
  const shapes = [...pathsOf(svg)].map(({ d, isEvenOdd }) => ({
    contours: flattenPathString(d, { tolerance: CHORD_ERROR }),
    isEvenOdd,
  }))
  const area = coveredArea(shapes.map((shape) => ({ ...shape, contours: shape.contours.map(combinePoints) })))
  const lines: number[][] = []
  const outlines: Point[][] = []
  // Many small shapes are clipped in a fraction of the time that one large one takes.
  for (const piece of piecesOf(area)) {
    const inner = width ? offsetContours(piece, { offset: -width }) : piece
    outlines.push(...thinParts(piece, inner, width))
    for (const part of piecesOf(inner)) {
      lines.push(...strokesIn(part, options))
      // Lines across a narrow stem would only leave dots.
      const radius = pitchOf(options) / 2
      outlines.push(...(options.useBorder ? part : thinParts(part, offsetContours(part, { offset: -radius }), radius)))
    }
  }
  // What has no area at all is a line.
  const bare = shapes.flatMap(({ contours }) => contours.filter((points) => contourArea(combinePoints(points)) < 1e-6))
  return [
    ...[...lines, ...bare].map((points) => ({ points, closed: false })),
    ...outlines.map((points) => ({ points: [...points, points[0]].flatMap(({ x, y }) => [x, y]), closed: true })),
  ]
}

/** Parts that a circle of this radius does not reach, given where its middle can be. Mere tips don't count. */
function thinParts(piece: Point[][], inner: Point[][], radius: number): Point[][] {
  if (!inner.length) return piece
  if (!radius) return []
  const rest = clipShapes('difference', [piece, offsetContours(inner, { offset: radius + CHORD_ERROR })])
  return rest.filter((part) => edgeOf(part).length > LONG * radius)
}

/** Outlines, each with the holes in it. */
function piecesOf(area: Point[][]): Point[][][] {
  const flat = area.map((points) => points.flatMap(({ x, y }) => [x, y]))
  const nesting = nestContours(flat, () => true)
  const pieces = new Map<number, Point[][]>()
  for (const [i, points] of area.entries()) if (!isHole(points)) pieces.set(i, [points])
  for (const [i, points] of area.entries()) if (isHole(points)) pieces.get(nesting[i].parent)?.push(points)
  return [...pieces.values()]
}

/** Lines across a piece; the first and the last lie equally far from its edges. */
function strokesIn(piece: Point[][], options: HatchOptions): number[][] {
  const { lineRangle, lineConnect, connectFactor } = options
  const pitch = pitchOf(options)
  const angle = ((lineRangle ?? 0) * Math.PI) / 180
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  const heights = piece[0].map(({ x, y }) => y * cos - x * sin)
  const top = heights.reduce((a, b) => Math.min(a, b))
  const height = heights.reduce((a, b) => Math.max(a, b)) - top
  // Rounding must not lay the first line right on an edge.
  const count = Math.max(1, Math.ceil(height / pitch - 0.01))
  const start = top + (height - (count - 1) * pitch) / 2

  const rows = Array.from({ length: count }, (): End[] => [])
  for (const points of piece) noteCrossings(edgeOf(points), { cos, sin, start, pitch }, rows)
  const strokes = rows.map((ends) => {
    ends.sort((a, b) => a.at - b.at)
    const pairs: Stroke[] = []
    for (let i = 1; i < ends.length; i += 2) pairs.push({ ends: [ends[i - 1], ends[i]] })
    return pairs
  })
  const reach = lineConnect ? (connectFactor ?? 0) : 0
  const lines: number[][] = []
  strokes.forEach((row, i) => {
    for (const stroke of row) if (!stroke.isDrawn) lines.push(chainStrokes(stroke, i, strokes, reach))
  })
  return lines
}

function edgeOf(points: Point[]): Edge {
  const ways = [0]
  points.forEach(({ x, y }, i) => {
    const next = points[(i + 1) % points.length]
    ways.push(ways[i] + Math.hypot(next.x - x, next.y - y))
  })
  return { points, ways, length: ways[points.length] }
}

interface Grid {
  cos: number
  sin: number
  start: number
  pitch: number
}

/** Notes where the lines meet an edge. */
function noteCrossings(edge: Edge, { cos, sin, start, pitch }: Grid, rows: End[][]): void {
  const { points, ways } = edge
  const rowOf = ({ x, y }: Point) => (y * cos - x * sin - start) / pitch
  points.forEach((from, side) => {
    const to = points[(side + 1) % points.length]
    const a = rowOf(from)
    const b = rowOf(to)
    const end = Math.min(Math.max(a, b), rows.length)
    for (let row = Math.max(Math.ceil(Math.min(a, b)), 0); row < end; row++) {
      const share = (row - a) / (b - a)
      const point = { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
      const way = ways[side] + (ways[side + 1] - ways[side]) * share
      rows[row].push({ edge, side, way, point, at: point.x * cos + point.y * sin })
    }
  })
}

/** Goes on from line to line as long as the way along the edge is short. */
function chainStrokes(first: Stroke, row: number, strokes: Stroke[][], reach: number): number[] {
  const line: number[] = []
  let stroke = first
  let [enter, leave] = first.ends
  for (;;) {
    stroke.isDrawn = true
    line.push(enter.point.x, enter.point.y, leave.point.x, leave.point.y)
    const from = leave
    let shortest = reach
    let next: Stroke | undefined
    for (const candidate of strokes[++row] ?? [])
      for (const end of candidate.isDrawn ? [] : candidate.ends) {
        const way = end.edge === from.edge ? Math.abs(wayBetween(from, end)) : Infinity
        if (way > shortest) continue
        shortest = way
        next = candidate
        enter = end
      }
    if (!next) return line
    for (const { x, y } of pointsBetween(from, enter)) line.push(x, y)
    leave = next.ends[enter === next.ends[0] ? 1 : 0]
    stroke = next
  }
}

/** The shorter way along the edge; negative against its direction. */
function wayBetween({ way, edge: { length } }: End, to: End): number {
  const ahead = (to.way - way + length) % length
  return ahead * 2 > length ? ahead - length : ahead
}

function pointsBetween(from: End, to: End): Point[] {
  const { points } = from.edge
  const passed: Point[] = []
  const way = wayBetween(from, to)
  if (!way || from.side === to.side) return passed
  if (way > 0)
    for (let i = from.side; i !== to.side; i = (i + 1) % points.length) passed.push(points[(i + 1) % points.length])
  else for (let i = from.side; i !== to.side; i = (i + points.length - 1) % points.length) passed.push(points[i])
  return passed
}
