import {
  chainMatrices,
  createMatrix,
  rotationAbout,
  translation,
  type Matrix2D,
  type Point,
  type Size,
} from '@/geometry'
import type { OrientedRect } from './oriented-rect'

/** Which sides a handle moves: -1 left or top, 1 right or bottom. */
export const HANDLE_DIRECTIONS = {
  topLeft: [-1, -1],
  topCenter: [0, -1],
  topRight: [1, -1],
  middleLeft: [-1, 0],
  middleCenter: [0, 0],
  middleRight: [1, 0],
  bottomLeft: [-1, 1],
  bottomCenter: [0, 1],
  bottomRight: [1, 1],
} as const
export type BoxHandle = keyof typeof HANDLE_DIRECTIONS

/** Does along a box's own axes what a matrix does along the upright ones; one point stays. */
function alongBox(box: OrientedRect, fixed: Point, matrix: Matrix2D): Matrix2D {
  const turn = rotationAbout({ x: 0, y: 0 }, -box.rotation)
  const back = rotationAbout({ x: 0, y: 0 }, box.rotation)
  return [turn, matrix, back, translation(fixed.x, fixed.y)].reduce(chainMatrices, translation(-fixed.x, -fixed.y))
}

/** How much larger the box gets when the anchor goes to the pointer. */
export function calculateScaleRatio(
  pointer: Point,
  anchor: Point,
  {
    bounds,
    xDir = 1,
    yDir = 1,
    lockAspectRatio = true,
  }: { bounds: OrientedRect; xDir?: number; yDir?: number; lockAspectRatio?: boolean },
): { sx: number; sy: number } {
  const { width, height } = bounds.innerBounds
  const [cos, sin] = [Math.cos(bounds.rotation), Math.sin(bounds.rotation)]
  const [dx, dy] = [pointer.x - anchor.x, pointer.y - anchor.y]
  const sx = 1 + ((dx * cos + dy * sin) * xDir) / width
  const sy = 1 + ((dy * cos - dx * sin) * yDir) / height
  const larger = Math.max(sx, sy)
  return lockAspectRatio ? { sx: larger, sy: larger } : { sx, sy }
}

export interface ScaleRequest {
  box: OrientedRect
  handle: BoxHandle
  anchor: Point
  pointer: Point
  /** In pixels; a drag over the opposite side ends there and never mirrors. */
  minSize: number
  /** 0 is no limit. */
  limit: Size
  lockAspectRatio: boolean
  centered: boolean
}

/** What dragging a handle does to the selection; nothing for a box without a size. */
export function scaleMatrix(request: ScaleRequest): Matrix2D | undefined {
  const { box, handle, anchor, pointer, minSize, limit, lockAspectRatio, centered } = request
  const { width, height } = box.innerBounds
  if (!(width > 0 && height > 0)) return undefined
  let [xDir, yDir] = HANDLE_DIRECTIONS[handle] as readonly [number, number]
  const isSide = xDir === 0 || yDir === 0
  let { sx, sy } = calculateScaleRatio(pointer, anchor, { bounds: box, xDir, yDir, lockAspectRatio: false })
  if (sx < 0) sx = minSize / width
  if (sy < 0) sy = minSize / height
  if (lockAspectRatio) {
    const ratio = xDir === 0 ? sy : yDir === 0 ? sx : Math.max(sx, sy)
    sx = sy = ratio
    if (isSide) xDir = yDir = xDir || yDir
  }
  const maxX = limit.width > 0 ? limit.width / width : Infinity
  const maxY = limit.height > 0 ? limit.height / height : Infinity
  if (lockAspectRatio) sx = sy = Math.min(sx, maxX, maxY)
  else [sx, sy] = [Math.min(sx, maxX), Math.min(sy, maxY)]

  const [topLeft, topRight, bottomRight, bottomLeft] = box.hull
  const fixed =
    centered || (lockAspectRatio && isSide)
      ? box.center
      : xDir < 0
        ? yDir < 0
          ? bottomRight
          : topRight
        : yDir < 0
          ? bottomLeft
          : topLeft
  return alongBox(box, fixed, createMatrix(xDir && sx ? sx : 1, 0, 0, yDir && sy ? sy : 1))
}

/** Near the upright a slant would stretch the selection without end. */
const MIN_COSINE = 0.1

/** Slants a box about its centre, from one angle of a skew handle to the next. */
export function skewMatrix(box: OrientedRect, isVertical: boolean, from: number, to: number): Matrix2D | undefined {
  if (Math.abs(Math.cos(to)) < MIN_COSINE) return undefined
  const slant = Math.tan(to) - Math.tan(from)
  return alongBox(box, box.center, isVertical ? createMatrix(1, 0, -slant, 1) : createMatrix(1, slant, 0, 1))
}

/** The first snap that is near enough, else the angle within one turn. */
export function snapAngle(angle: number, tolerance: number | undefined, snaps: readonly number[] | undefined): number {
  const turned = angle % (2 * Math.PI)
  if (!snaps || snaps.length < 2 || !tolerance) return turned
  return snaps.find((snap) => Math.abs(turned - snap) <= tolerance) ?? turned
}

/** The turn that brings the anchor's direction to the pointer. */
export const turnTo = (center: Point, anchor: Point, pointer: Point): number =>
  Math.atan2(pointer.y - center.y, pointer.x - center.x) - Math.atan2(anchor.y - center.y, anchor.x - center.x)
