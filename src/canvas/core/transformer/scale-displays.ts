import {
  addRectToBounds,
  boundsToRectangle,
  chainMatrices,
  createMatrix,
  emptyBounds,
  prependWorldTransformToAll,
  rotationAbout,
  type Matrix2D,
  type Rect,
} from '@/geometry'
import { measureDisplays } from '../../scene/display/bounds'
import type { Display } from '../../scene/display/display'

const MOST_PASSES = 10
/** Pixels that nobody sees. */
const TOLERANCE = 0.001

/**
 * Scales displays along the sides of their frame, which may be turned. Corners that stay round give a tilted shape
 * another size: it is scaled until its frame fits.
 */
export function scaleDisplays(displays: readonly Display[], matrix: Matrix2D, rotation = 0): void {
  const turnBack = rotationAbout({ x: 0, y: 0 }, -rotation)
  const turn = rotationAbout({ x: 0, y: 0 }, rotation)
  const measure = () => boundsToRectangle(measureDisplays(displays, turnBack))
  const wanted = boundsToRectangle(
    addRectToBounds(emptyBounds(), measure(), [turn, matrix, turnBack].reduce(chainMatrices)),
  )
  for (let pass = 0, next = matrix; pass < MOST_PASSES; pass++) {
    prependWorldTransformToAll(displays, next)
    for (const display of displays) display.transformUpdate?.()
    const now = measure()
    if (isSameRect(now, wanted)) return
    next = [turnBack, matrixBetween(now, wanted), turn].reduce(chainMatrices)
  }
}

const isSameRect = (one: Rect, other: Rect): boolean =>
  (['x', 'y', 'width', 'height'] as const).every((key) => Math.abs(one[key] - other[key]) < TOLERANCE)

/** A side without length stays so. */
function matrixBetween(from: Rect, to: Rect): Matrix2D {
  const sx = to.width / from.width || 1
  const sy = to.height / from.height || 1
  return createMatrix(sx, 0, 0, sy, to.x - sx * from.x, to.y - sy * from.y)
}
