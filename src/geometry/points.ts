import { reportFault } from '@/common/faults'
import { GEOMETRY_EPSILON } from './numbers'

export interface Point {
  x: number
  y: number
}

export const addPoints = (a: Point, b: Point): Point => ({ x: a.x + b.x, y: a.y + b.y })
export const subtractPoints = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y })
export const scalePoint = (p: Point, factor: number): Point => ({ x: p.x * factor, y: p.y * factor })
export const dotProduct = (u: Point, v: Point): number => u.x * v.x + u.y * v.y
export const pointLength = (p: Point): number => Math.hypot(p.x, p.y)
export const pointDistance = (p: Point, q: Point): number => Math.hypot(p.x - q.x, p.y - q.y)

/** The zero vector has no direction and stays zero. */
export function unitVector(p: Point): Point {
  const length = pointLength(p)
  return length === 0 ? { x: 0, y: 0 } : { x: p.x / length, y: p.y / length }
}

export const mirrorPoint = (p: Point, centre: Point): Point => ({ x: 2 * centre.x - p.x, y: 2 * centre.y - p.y })

export function roundPointToGrid(p: Point): Point {
  const steps = 1 / GEOMETRY_EPSILON
  return { x: Math.round(p.x * steps) / steps, y: Math.round(p.y * steps) / steps }
}

export const pointsCoincide = (x1: number, y1: number, x2: number, y2: number): boolean =>
  Math.hypot(x2 - x1, y2 - y1) < GEOMETRY_EPSILON

/** Points of a flat list [x0, y0, x1, y1, ...]. */
export function combinePoints(flat: ArrayLike<number>): Point[] {
  const points: Point[] = []
  for (let i = 0; i < flat.length; i += 2) {
    const x = flat[i]
    const y = flat[i + 1]
    if (typeof x === 'number' && typeof y === 'number' && x === x && y === y) points.push({ x, y })
    else reportFault('pathPointUtils combinePoints points is NaN!!')
  }
  return points
}

export function flattenPoints(points: readonly Point[]): number[] {
  const flat = new Array<number>(points.length * 2)
  for (let i = 0; i < points.length; i++) {
    flat[2 * i] = points[i].x
    flat[2 * i + 1] = points[i].y
  }
  return flat
}

/**
 * Drops a point that repeats the one before it, and in a closed line the end that repeats the start.
 * Other repeats stay: a line may pass the same place twice.
 */
export function removeRepeatedPoints(points: readonly Point[], isClosePath = false): Point[] {
  const kept = points.filter((p, i) => i === 0 || p.x !== points[i - 1].x || p.y !== points[i - 1].y)
  const last = kept.length - 1
  if (isClosePath && last > 0 && kept[0].x === kept[last].x && kept[0].y === kept[last].y) kept.pop()
  return kept
}
