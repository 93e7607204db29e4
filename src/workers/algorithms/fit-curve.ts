/*
 * Turns a run of points into a chain of cubic curves by fitting one curve to all of them and
 * splitting where that fails. The directions at both ends are fixed first; each attempt then
 * solves for the handle lengths, measures the farthest point and accepts the curve, shifts the
 * parameters and tries again, or splits at that point and recurses. Both parts share the split
 * point and its direction, so the chain stays joined and smooth. Finished curves go into one
 * array, first part before second, which keeps them in the order of the line.
 */
import { dotProduct as dot, pointDistance, scalePoint, subtractPoints, unitVector, type Point } from '@/geometry/points'

/** Start, two control points, end. */
type CubicCurve = [Point, Point, Point, Point]

/** Nearer points are one, apart only by rounding. */
const LEAST_STEP = 1e-9

/**
 * Each point is compared with its direct predecessor in the input, not with the last one kept, so
 * a run of tiny steps collapses to its first point.
 */
export const distinctPoints = (points: Point[]): Point[] =>
  points.filter((p, i) => !i || pointDistance(p, points[i - 1]) > LEAST_STEP)

interface FitOptions {
  /** Neighbours over which the direction of an end is taken: several even out the steps of pixels. */
  reach?: number
  /** The line ends where it begins, and is smooth there too. */
  isLoop?: boolean
}

/** Cubic curves through the first and last point that pass all others within a distance. */
export function fitCurve(
  points: Point[],
  maxDistance: number,
  { reach = 3, isLoop = false }: FitOptions = {},
): CubicCurve[] {
  const distinct = distinctPoints(points)
  if (distinct.length < 2) return []
  const end = distinct.length - 1
  // A loop repeats its first point at the end, so the neighbour before the start is the last but
  // one.
  const start = isLoop
    ? unitVector(subtractPoints(distinct[1], distinct[end - 1]))
    : tangentAt(distinct, 0, Math.min(reach, end))
  const curves: CubicCurve[] = []
  const last = isLoop ? scalePoint(start, -1) : tangentAt(distinct, end, -Math.min(reach, end))
  // Errors are squared distances: a maxDistance of 2 becomes 4 here, and the factor 16 in fitPart
  // then stands for a miss of 8.
  fitPart(distinct, start, last, maxDistance ** 2, curves)
  return curves
}

/** Direction into the line at one of its points. */
const tangentAt = (points: Point[], index: number, step: number): Point =>
  unitVector(subtractPoints(points[index + step], points[index]))

function fitPart(points: Point[], startTangent: Point, endTangent: Point, maxError: number, out: CubicCurve[]): void {
  const first = points[0]
  const last = points[points.length - 1]
  if (points.length === 2) {
    const third = pointDistance(first, last) / 3
    out.push([first, stepFrom(first, startTangent, third), stepFrom(last, endTangent, third), last])
    return
  }
  let parameters = chordLengths(points)
  for (let attempt = 0; ; attempt++) {
    const curve = bestCurve(points, parameters, startTangent, endTangent)
    const { error, index } = worstPoint(points, parameters, curve)
    if (error <= maxError) {
      out.push(curve)
      return
    }
    // Better parameters bring a near miss in; a far one needs another curve.
    if (attempt === 4 || error > maxError * 16) {
      // Points backwards, as the end tangent of the first part must; the second part gets it
      // reversed.
      const tangent = unitVector(
        subtractPoints(points[Math.max(index - 2, 0)], points[Math.min(index + 2, points.length - 1)]),
      )
      // Where the line doubles back, the points on both sides can coincide and give no direction;
      // the way back to earlier points then serves.
      const middle = tangent.x || tangent.y ? tangent : tangentAt(points, index, -Math.min(3, index))
      fitPart(points.slice(0, index + 1), startTangent, middle, maxError, out)
      fitPart(points.slice(index), scalePoint(middle, -1), endTangent, maxError, out)
      return
    }
    parameters = parameters.map((t, i) => nearestParameter(curve, points[i], t))
  }
}

const stepFrom = (p: Point, direction: Point, length: number): Point => ({
  x: p.x + direction.x * length,
  y: p.y + direction.y * length,
})

function chordLengths(points: Point[]): number[] {
  // Points at (0, 0), (3, 0) and (3, 1) give lengths 0, 3, 4 and so parameters 0, 0.75, 1.
  const lengths = [0]
  for (let i = 1; i < points.length; i++) lengths.push(lengths[i - 1] + pointDistance(points[i - 1], points[i]))
  return lengths.map((length) => length / lengths[lengths.length - 1])
}

/** Least squares for the lengths of the two handles. */
function bestCurve(points: Point[], parameters: number[], startTangent: Point, endTangent: Point): CubicCurve {
  const first = points[0]
  const last = points[points.length - 1]
  let c00 = 0
  let c01 = 0
  let c11 = 0
  let x0 = 0
  let x1 = 0
  points.forEach((point, i) => {
    const t = parameters[i]
    const u = 1 - t
    const b1 = 3 * t * u * u
    const b2 = 3 * t * t * u
    const b01 = u * u * u + b1
    const b23 = t * t * t + b2
    const a0 = scalePoint(startTangent, b1)
    const a1 = scalePoint(endTangent, b2)
    // What the handles must add once the curve's fixed ends have taken their share.
    const rest = { x: point.x - first.x * b01 - last.x * b23, y: point.y - first.y * b01 - last.y * b23 }
    c00 += dot(a0, a0)
    c01 += dot(a0, a1)
    c11 += dot(a1, a1)
    x0 += dot(a0, rest)
    x1 += dot(a1, rest)
  })
  const determinant = c00 * c11 - c01 * c01
  const length = pointDistance(first, last)
  let start = determinant ? (x0 * c11 - x1 * c01) / determinant : 0
  let end = determinant ? (c00 * x1 - c01 * x0) / determinant : 0
  // Negated so that NaN falls through too. Handles that are tiny or point the wrong way would make
  // a loop or a cusp; a third of the chord replaces both.
  if (!(start > length * 1e-6 && end > length * 1e-6)) start = end = length / 3
  return [first, stepFrom(first, startTangent, start), stepFrom(last, endTangent, end), last]
}

function curvePoint([p0, p1, p2, p3]: CubicCurve, t: number): Point {
  const u = 1 - t
  const a = u * u * u
  const b = 3 * u * u * t
  const c = 3 * u * t * t
  const d = t * t * t
  return { x: a * p0.x + b * p1.x + c * p2.x + d * p3.x, y: a * p0.y + b * p1.y + c * p2.y + d * p3.y }
}

function worstPoint(points: Point[], parameters: number[], curve: CubicCurve) {
  let error = 0
  let index = points.length >> 1
  for (let i = 1; i < points.length - 1; i++) {
    const p = curvePoint(curve, parameters[i])
    const distance = (p.x - points[i].x) ** 2 + (p.y - points[i].y) ** 2
    if (distance >= error) {
      error = distance
      index = i
    }
  }
  return { error, index }
}

/** One Newton step towards the curve's point nearest to `point`. */
function nearestParameter(curve: CubicCurve, point: Point, t: number): number {
  const [p0, p1, p2, p3] = curve
  const u = 1 - t
  const derivative = (key: 'x' | 'y') =>
    3 * (u * u * (p1[key] - p0[key]) + 2 * u * t * (p2[key] - p1[key]) + t * t * (p3[key] - p2[key]))
  const second = (key: 'x' | 'y') => 6 * (u * (p2[key] - 2 * p1[key] + p0[key]) + t * (p3[key] - 2 * p2[key] + p1[key]))
  const away = subtractPoints(curvePoint(curve, t), point)
  const d = { x: derivative('x'), y: derivative('y') }
  // The step seeks the place where the gap is perpendicular to the curve. At both ends the gap is
  // zero, so their parameters stay 0 and 1.
  const divisor = dot(d, d) + away.x * second('x') + away.y * second('y')
  return divisor ? Math.min(Math.max(t - dot(away, d) / divisor, 0), 1) : t
}
