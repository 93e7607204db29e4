import { invertMatrix, mapPoint, type Matrix2D, type TransformNode } from './matrix'
import type { Point } from './points'

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/** An upright box by its sides; it is empty while a minimum is above its maximum. */
export interface Bounds {
  minX: number
  minY: number
  maxX: number
  maxY: number
}

export const emptyBounds = (): Bounds => ({ minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity })

export const isEmptyBounds = (b: Bounds): boolean => !(b.minX <= b.maxX && b.minY <= b.maxY)

export function addPointToBounds<T extends Bounds>(bounds: T, x: number, y: number): T {
  if (x < bounds.minX) bounds.minX = x
  if (x > bounds.maxX) bounds.maxX = x
  if (y < bounds.minY) bounds.minY = y
  if (y > bounds.maxY) bounds.maxY = y
  return bounds
}

export function addFlatPointsToBounds<T extends Bounds>(bounds: T, flat: ArrayLike<number>): T {
  for (let i = 0; i + 1 < flat.length; i += 2) addPointToBounds(bounds, flat[i], flat[i + 1])
  return bounds
}

export function addBoundsToBounds<T extends Bounds>(bounds: T, other: Bounds): T {
  if (isEmptyBounds(other)) return bounds
  addPointToBounds(bounds, other.minX, other.minY)
  return addPointToBounds(bounds, other.maxX, other.maxY)
}

/** The four corners, clockwise from the top left one on a page whose y points down. */
export function boundsCorners(bounds: Bounds, matrix?: Matrix2D | null): Point[] {
  const { minX, minY, maxX, maxY } = bounds
  const corners = [
    { x: minX, y: minY },
    { x: maxX, y: minY },
    { x: maxX, y: maxY },
    { x: minX, y: maxY },
  ]
  return matrix ? corners.map((p) => mapPoint(matrix, p.x, p.y)) : corners
}

export const rectToBounds = ({ x, y, width, height }: Rect): Bounds => ({
  minX: x,
  minY: y,
  maxX: x + width,
  maxY: y + height,
})

export const rectCorners = (rect: Rect, matrix?: Matrix2D | null): Point[] => boundsCorners(rectToBounds(rect), matrix)

export function addRectToBounds<T extends Bounds>(bounds: T, rect: Rect, matrix?: Matrix2D | null): T {
  for (const p of rectCorners(rect, matrix)) addPointToBounds(bounds, p.x, p.y)
  return bounds
}

export const boundsToRectangle = (b: Bounds): Rect =>
  isEmptyBounds(b)
    ? { x: 0, y: 0, width: 0, height: 0 }
    : { x: b.minX, y: b.minY, width: b.maxX - b.minX, height: b.maxY - b.minY }

/** Replaces the rectangle by the box of its mapped corners. */
export const transformRect = <T extends Rect>(rect: T, matrix: Matrix2D): T =>
  Object.assign(rect, boundsToRectangle(addRectToBounds(emptyBounds(), rect, matrix)))

export const boundsContainPoint = (b: Bounds, { x, y }: Point, tolerance = 0.001): boolean =>
  b.minX - tolerance <= x && x <= b.maxX + tolerance && b.minY - tolerance <= y && y <= b.maxY + tolerance

/**
 * Takes two corners from world space into the container's. Only these two are mapped, so in a turned container the
 * result is no bounding box; stored positions rely on it.
 */
export function convertBounds<T extends Bounds>(container: TransformNode, bounds: T): T {
  const toLocal = invertMatrix(container.getGlobalTransform())
  const min = mapPoint(toLocal, bounds.minX, bounds.minY)
  const max = mapPoint(toLocal, bounds.maxX, bounds.maxY)
  return Object.assign(bounds, { minX: min.x, minY: min.y, maxX: max.x, maxY: max.y })
}

export type AnyRect =
  | Rect
  | Bounds
  | { left: number; top: number; right: number; bottom: number }
  | { fLeft: number; fTop: number; fRight: number; fBottom: number }

const fromEdges = (left: number, top: number, right: number, bottom: number): Rect => ({
  x: left,
  y: top,
  width: right - left,
  height: bottom - top,
})

export function toRect(value: AnyRect): Rect {
  if ('x' in value) return value
  if ('minX' in value) return fromEdges(value.minX, value.minY, value.maxX, value.maxY)
  if ('left' in value) return fromEdges(value.left, value.top, value.right, value.bottom)
  if ('fLeft' in value) return fromEdges(value.fLeft, value.fTop, value.fRight, value.fBottom)
  throw new Error('Invalid rect')
}

export const rectsIntersect = (
  x1: number,
  y1: number,
  w1: number,
  h1: number,
  x2: number,
  y2: number,
  w2: number,
  h2: number,
): boolean => x1 < x2 + w2 && x1 + w1 > x2 && y1 < y2 + h2 && y1 + h1 > y2
