import { combinePoints, pointDistance, type Point } from '@/geometry/points'
import { PathData } from '@/geometry/path/path-data'
import { distinctPoints, fitCurve } from './fit-curve'

/** Turns of more degrees are corners and stay sharp. */
const CORNER_ANGLE = 30
const CHORD_ERROR = 0.01

/**
 * Draws a path anew with as few curves as stay within `threshold` of it. `smoothAngle` lets sharper turns go as curves;
 * `repeatTime` feeds the result back that many times.
 */
export function simplifyPath(d: string, threshold = 0.5, smoothAngle = 0, repeatTime = 1): string {
  for (let pass = 0; pass < Math.max(1, repeatTime); pass++) d = simplifyOnce(d, threshold, CORNER_ANGLE + smoothAngle)
  return d
}

function simplifyOnce(d: string, threshold: number, cornerAngle: number): string {
  const result = new PathData()
  for (const flat of new PathData().addString(d).getContours({ tolerance: Math.min(CHORD_ERROR, threshold / 4) })) {
    let points = distinctPoints(combinePoints(flat))
    const isClosed = points.length > 3 && pointDistance(points[0], points[points.length - 1]) < 1e-6
    const corners = cornersOf(points, isClosed, cornerAngle)
    if (isClosed && corners.length) {
      // A closed line begins at a corner, so that none lies within a curve.
      const [first] = corners
      points = [...points.slice(first, -1), ...points.slice(0, first + 1)]
      for (let i = 0; i < corners.length; i++) corners[i] -= first
    }
    const stops = [...new Set([0, ...corners, points.length - 1])]
    result.moveTo(points[0].x, points[0].y)
    const isLoop = isClosed && !corners.length
    for (let i = 1; i < stops.length; i++) drawPart(result, points.slice(stops[i - 1], stops[i] + 1), threshold, isLoop)
    if (isClosed) result.closePath()
  }
  return result.toString()
}

function drawPart(path: PathData, points: Point[], threshold: number, isLoop: boolean): void {
  for (const [start, first, second, end] of fitCurve(points, threshold, { reach: 1, isLoop })) {
    const isStraight = [first, second].every((p) => distanceToLine(p, start, end) <= threshold / 4)
    if (isStraight) path.lineTo(end.x, end.y)
    else path.bezierCurveTo(first.x, first.y, second.x, second.y, end.x, end.y)
  }
}

function cornersOf(points: Point[], isClosed: boolean, angle: number): number[] {
  const corners: number[] = []
  const count = points.length - 1
  for (let i = isClosed ? 0 : 1; i < count; i++) {
    const before = points[(i - 1 + count) % count]
    const turn = Math.abs(
      Math.atan2(points[i + 1].y - points[i].y, points[i + 1].x - points[i].x) -
        Math.atan2(points[i].y - before.y, points[i].x - before.x),
    )
    if (Math.min(turn, 2 * Math.PI - turn) > (angle * Math.PI) / 180) corners.push(i)
  }
  return corners
}

function distanceToLine(p: Point, a: Point, b: Point): number {
  const length = pointDistance(a, b)
  return length ? Math.abs((b.x - a.x) * (a.y - p.y) - (a.x - p.x) * (b.y - a.y)) / length : pointDistance(p, a)
}
