import { GEOMETRY_EPSILON } from './numbers'
import { dotProduct, roundPointToGrid, subtractPoints, type Point } from './points'

/** Whether two segments cross or touch; parallel ones never do. */
function segmentsCross(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  x3: number,
  y3: number,
  x4: number,
  y4: number,
): boolean {
  const det = (x1 - x2) * (y3 - y4) - (y1 - y2) * (x3 - x4)
  if (det === 0) return false
  const t = ((x4 - x3) * (y1 - y3) - (y4 - y3) * (x1 - x3)) / det
  const u = ((x2 - x1) * (y1 - y3) - (y2 - y1) * (x1 - x3)) / det
  return t >= 0 && t <= 1 && u >= 0 && u <= 1
}

export const segmentsIntersect = (a: Point, b: Point, c: Point, d: Point): true | undefined =>
  segmentsCross(a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y) || undefined

/** Whether two flat point lists cross anywhere. */
export function polylinesIntersect(a: ArrayLike<number>, b: ArrayLike<number>): boolean {
  for (let i = 2; i + 1 < a.length; i += 2) {
    for (let j = 2; j + 1 < b.length; j += 2) {
      if (segmentsCross(a[i - 2], a[i - 1], a[i], a[i + 1], b[j - 2], b[j - 1], b[j], b[j + 1])) return true
    }
  }
  return false
}

/** Whether any segment of a flat point list runs through a rectangle or lies inside it. */
export function polylineMeetsRect(
  flat: ArrayLike<number>,
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
): boolean {
  for (let i = 2; i + 1 < flat.length; i += 2) {
    const x = flat[i - 2]
    const y = flat[i - 1]
    const dx = flat[i] - x
    const dy = flat[i + 1] - y
    if ((dx > 0 ? x : x + dx) >= maxX || (dx > 0 ? x + dx : x) <= minX) continue
    if ((dy > 0 ? y : y + dy) >= maxY || (dy > 0 ? y + dy : y) <= minY) continue
    // The part of the segment within the rectangle's width must share a moment with the part within its height.
    const [x1, x2] = dx === 0 ? [0, 1] : [(minX - x) / dx, (maxX - x) / dx]
    const [y1, y2] = dy === 0 ? [0, 1] : [(minY - y) / dy, (maxY - y) / dy]
    if (Math.max(0, Math.min(x1, x2), Math.min(y1, y2)) <= Math.min(1, Math.max(x1, x2), Math.max(y1, y2))) return true
  }
  return false
}

/** Distance from (px, py) to the segment from (ax, ay) to (bx, by). */
function segmentDistance(px: number, py: number, ax: number, ay: number, bx: number, by: number): number {
  const vx = bx - ax
  const vy = by - ay
  const length = vx * vx + vy * vy
  const along = length === 0 ? 0 : ((px - ax) * vx + (py - ay) * vy) / length
  const t = along < 0 ? 0 : along > 1 ? 1 : along
  return Math.hypot(px - ax - t * vx, py - ay - t * vy)
}

const distanceToSegment = (p: Point, a: Point, b: Point): number => segmentDistance(p.x, p.y, a.x, a.y, b.x, b.y)

/** Distance to the nearest side of a closed polygon; Infinity without points. */
export function distanceToPolygon(p: Point, points: readonly Point[]): number {
  let smallest = Infinity
  let previous = points[points.length - 1]
  for (const point of points) {
    smallest = Math.min(smallest, distanceToSegment(p, previous, point))
    previous = point
  }
  return smallest
}

/** 0 inside the rectangle. */
export function distanceToRect(
  px: number,
  py: number,
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
  scaleX = 1,
  scaleY = 1,
): number {
  const dx = Math.max(minX - px, 0, px - maxX)
  const dy = Math.max(minY - py, 0, py - maxY)
  return Math.hypot(dx * scaleX, dy * scaleY)
}

/**
 * The smallest distance from a point to flat point lists. Beyond the tolerance, or without a segment, the largest
 * safe integer.
 */
export function minDistanceToDisplay(
  { x, y }: Point,
  lists: Iterable<ArrayLike<number>>,
  tolerance = Number.MAX_SAFE_INTEGER,
): number {
  let smallest = Number.MAX_SAFE_INTEGER
  for (const flat of lists) {
    for (let i = 2; i + 1 < flat.length; i += 2) {
      const ax = flat[i - 2]
      const ay = flat[i - 1]
      const bx = flat[i]
      const by = flat[i + 1]
      const limit = Math.min(smallest, tolerance)
      if (ax - x > limit && bx - x > limit) continue
      if (x - ax > limit && x - bx > limit) continue
      if (ay - y > limit && by - y > limit) continue
      if (y - ay > limit && y - by > limit) continue
      smallest = Math.min(smallest, segmentDistance(x, y, ax, ay, bx, by))
    }
  }
  return smallest <= tolerance ? smallest : Number.MAX_SAFE_INTEGER
}

export const pointBetweenEndpoints = (p: Point, a: Point, b: Point): boolean =>
  dotProduct(subtractPoints(a, p), subtractPoints(p, b)) > 0

const pointOnSegment = (
  ax: number,
  ay: number,
  bx: number,
  by: number,
  px: number,
  py: number,
  tolerance = 1,
): boolean =>
  Math.abs(Math.hypot(bx - ax, by - ay) - Math.hypot(px - ax, py - ay) - Math.hypot(px - bx, py - by)) <= tolerance

/** Whether a ray to the right of (px, py) crosses the side between two corners. */
const isCrossed = (px: number, py: number, ax: number, ay: number, bx: number, by: number): boolean =>
  ay > py !== by > py && px < ((bx - ax) * (py - ay)) / (by - ay) + ax

/** Even-odd test on a closed polygon. */
export function pointInPolygon(point: Point, polygon: readonly Point[], excludeEdges = false): boolean {
  const p = roundPointToGrid(point)
  const corners = polygon.map(roundPointToGrid)
  let isInside = false
  let b = corners[corners.length - 1]
  for (const a of corners) {
    if (excludeEdges && distanceToSegment(p, a, b) < GEOMETRY_EPSILON) return false
    if (isCrossed(p.x, p.y, a.x, a.y, b.x, b.y)) isInside = !isInside
    b = a
  }
  return isInside
}

/** Even-odd test on a flat point list; its sides belong to it. */
export function pointInOrOnPolygon(
  flat: ArrayLike<number>,
  x: number,
  y: number,
  tolerance = GEOMETRY_EPSILON,
): boolean {
  let isInside = false
  let isOnSide = false
  let j = flat.length - 2
  for (let i = 0; i + 1 < flat.length; j = i, i += 2) {
    if (isCrossed(x, y, flat[i], flat[i + 1], flat[j], flat[j + 1])) isInside = !isInside
    isOnSide ||= pointOnSegment(flat[i], flat[i + 1], flat[j], flat[j + 1], x, y, tolerance)
  }
  return isInside || isOnSide
}
