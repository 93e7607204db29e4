/*
 * Samples a weighted B-spline into plain points. The knots are cut into spans, and each sample is
 * computed by repeated blending of the control points near it. Very long inputs are first rid of
 * repeated points, and if too many knots remain, the control points themselves are the answer.
 */
import type { Point } from '@/geometry/points'

/** Heavier points draw the curve nearer; circles are stored so. */
export interface ControlPoint extends Point {
  weight?: number
}

/** The point of a B-spline at a knot value, or nothing when the spline is not complete. */
function splinePoint(points: readonly ControlPoint[], degree: number, knots: readonly number[], t: number) {
  const count = points.length
  if (degree < 1 || degree >= count || knots.length !== count + degree + 1) return undefined
  if (!(t >= knots[degree] && t <= knots[count])) return undefined
  let span = degree
  // Never passes the last span, so the end knot has one too: with 4 points, degree 3 and knots 0 0
  // 0 0 1 1 1 1, t = 1 stays in span 3.
  while (span < count - 1 && t >= knots[span + 1]) span++
  const near = points.slice(span - degree, span + 1).map(({ x, y, weight: w = 1 }) => ({ x: x * w, y: y * w, w }))
  // Runs downwards in i, because near[i - 1] must still hold the value of the level before.
  for (let level = 1; level <= degree; level++)
    for (let i = degree; i >= level; i--) {
      const left = knots[span - degree + i]
      const width = knots[span + 1 + i - level] - left
      // Repeated knots can make the width zero, and dividing by it would spoil the point.
      const share = width ? (t - left) / width : 0
      near[i].x = (1 - share) * near[i - 1].x + share * near[i].x
      near[i].y = (1 - share) * near[i - 1].y + share * near[i].y
      near[i].w = (1 - share) * near[i - 1].w + share * near[i].w
    }
  const { x, y, w } = near[degree]
  return { x: x / w, y: y / w }
}

const MANY_POINTS = 500
const MOST_KNOTS = 1500

/** Points along a B-spline: `samples` steps from each knot to the next. */
export function interpolateBSpline(
  points: readonly ControlPoint[],
  degree: number,
  knots: readonly number[],
  samples: number,
): Point[] {
  if (points.length > MANY_POINTS && Math.abs(knots.length - points.length) > 100)
    ({ points, knots } = withoutRepeats(points, knots))
  if (knots.length > MOST_KNOTS) return [...points]
  const stops = knots.slice(degree, knots.length - degree).filter((knot, i, all) => !i || knot !== all[i - 1])
  // Joints come in twice: 2 spans with 4 samples give 10 points.
  const result: Point[] = []
  for (let i = 1; i < stops.length; i++)
    for (let step = 0; step <= samples; step++) {
      // The last step takes the stop itself, since a rounded sum could pass the end knot, where
      // there is no point.
      const t = step === samples ? stops[i] : stops[i - 1] + (step / samples) * (stops[i] - stops[i - 1])
      const point = splinePoint(points, degree, knots, t)
      if (point) result.push(point)
    }
  return result
}

/** Some programs repeat points without giving them knots. */
function withoutRepeats(points: readonly ControlPoint[], knots: readonly number[]) {
  const kept: ControlPoint[] = []
  const keptKnots: number[] = []
  let last: Point = { x: 0, y: 0 }
  points.forEach((point, i) => {
    if (point.x === last.x && point.y === last.y) return
    kept.push((last = point))
    keptKnots.push(knots[i])
  })
  const end = knots[knots.length - 1]
  // Four closing knots fit degree 3: 600 points get 604 knots.
  return { points: kept, knots: [...keptKnots, end, end, end, end] }
}
