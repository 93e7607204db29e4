import {
  addPoints,
  combinePoints,
  distanceToRect,
  dotProduct,
  pointDistance,
  scalePoint,
  segmentCommand,
  subtractPoints,
  type AnchorNode,
  type Point,
} from '@/geometry'

/** A place on the way between two anchors. */
export interface CurvePlace {
  /** The place on the curve, from 0 at the first anchor to 1 at the second. */
  t: number
  at: Point
  distance: number
}

const SAMPLES = 32
const ACCURACY = 1e-9

const pointBetween = (a: Point, b: Point, t: number): Point => addPoints(a, scalePoint(subtractPoints(b, a), t))

/** The control points of a segment with its ends: two for a straight one, three or four for a bent one. */
export const controlPolygon = (from: AnchorNode, to: AnchorNode): Point[] => [
  from.position,
  ...combinePoints(segmentCommand(from, to).values ?? []),
]

/** The control polygons of both parts; the first ends where the second begins. */
export function splitCurve(polygon: readonly Point[], t: number): [before: Point[], after: Point[]] {
  const before = [polygon[0]]
  const after = [polygon[polygon.length - 1]]
  for (let level = [...polygon]; level.length > 1;) {
    level = level.slice(1).map((point, i) => pointBetween(level[i], point, t))
    before.push(level[0])
    after.unshift(level[level.length - 1])
  }
  return [before, after]
}

const pointOnCurve = (polygon: readonly Point[], t: number): Point => splitCurve(polygon, t)[1][0]

/** The nearest place on a curve, unless it is farther away than the reach. */
export function nearestOnCurve(polygon: readonly Point[], point: Point, reach = Infinity): CurvePlace | undefined {
  const xs = polygon.map(({ x }) => x)
  const ys = polygon.map(({ y }) => y)
  // The curve lies within the box of its control polygon.
  const farthest = distanceToRect(point.x, point.y, Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys))
  if (farthest > reach) return undefined
  const t = polygon.length === 2 ? nearestOnLine(polygon[0], polygon[1], point) : searchCurve(polygon, point)
  const at = pointOnCurve(polygon, t)
  const distance = pointDistance(at, point)
  return distance <= reach ? { t, at, distance } : undefined
}

function nearestOnLine(a: Point, b: Point, point: Point): number {
  const way = subtractPoints(b, a)
  const length = dotProduct(way, way)
  return length === 0 ? 0 : Math.min(Math.max(dotProduct(subtractPoints(point, a), way) / length, 0), 1)
}

/** Looks ever closer around the best sample. */
function searchCurve(polygon: readonly Point[], point: Point): number {
  let low = 0
  let high = 1
  let best = 0
  while (high - low > ACCURACY) {
    const step = (high - low) / SAMPLES
    let smallest = Infinity
    for (let i = 0; i <= SAMPLES; i++) {
      const t = low + i * step
      const distance = pointDistance(pointOnCurve(polygon, t), point)
      if (distance >= smallest) continue
      smallest = distance
      best = t
    }
    ;[low, high] = [Math.max(best - step, 0), Math.min(best + step, 1)]
  }
  return best
}
