import { combinePoints, createMatrix, pointsToPathString, type PathData, type Point } from '@/geometry'
import type { Clipper } from './clip'

/** Parts of their thickness by which strokes may miss their row. */
const TOLERANCE = 0.01

const isNear = (value: number, other: number): boolean => Math.abs(value - other) < TOLERANCE

/**
 * The outline of what a path covers that is made of level strokes in rows as far apart as they are thick: so programs
 * write QR codes. Nothing for other paths.
 */
export function outlineRows(path: PathData, thickness: number, { uniteShapes }: Clipper): string | undefined {
  if (path.commands.some(({ type }) => type === 'Z')) return undefined
  const inRows = createMatrix(1 / thickness, 0, 0, 1 / thickness)
  const strokes = path.transform(inRows).getContours().map(combinePoints)
  const isLevel = strokes.every(([start, ...rest]) => rest.every(({ y }) => isNear(y, start.y)))
  if (!strokes.length || !isLevel) return undefined
  const heights = strokes.map(([{ y }]) => y - strokes[0][0].y)
  const rows = new Set(heights.map(Math.round))
  const hasNeighbours = [...rows].some((row) => rows.has(row + 1))
  if (!hasNeighbours || !heights.every((height) => isNear(height, Math.round(height)))) return undefined
  const area = uniteShapes(strokes.map((stroke) => ({ contours: [widenStroke(stroke)] })))
  return pointsToPathString(area, { scale: 1 / thickness, digits: Infinity })
}

/** The rectangle that a level stroke of the thickness 1 covers. */
function widenStroke(stroke: readonly Point[]): Point[] {
  const xs = stroke.map(({ x }) => x)
  const [left, right] = [Math.min(...xs), Math.max(...xs)]
  const [top, bottom] = [stroke[0].y - 0.5, stroke[0].y + 0.5]
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
}
