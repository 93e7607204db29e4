import { Matrix, type Bounds as RendererBounds, type Container } from 'pixi.js'
import {
  addBoundsToBounds,
  addRectToBounds,
  chainMatrices,
  emptyBounds,
  isEmptyBounds,
  matrixOfTransform,
  type Bounds,
  type Matrix2D,
} from '@/geometry'

export const toMatrix = ({ a, b, c, d, tx, ty }: Matrix2D): Matrix => new Matrix(a, b, c, d, tx, ty)

/** Leads from an object to the screen, as things are now; its `worldTransform` is that of the last frame. */
export const worldMatrix = (object: Container): Matrix => object.getGlobalTransform()

/** Object that may know itself how much of it is to be seen. The renderer's own boxes are too large for turned ones. */
type Measured = Container & { bounds?: RendererBounds; getVisibleBounds?(matrix: Matrix2D): Bounds }

function addVisibleBounds(bounds: Bounds, object: Measured, matrix: Matrix2D): Bounds {
  if (object.getVisibleBounds) return addBoundsToBounds(bounds, object.getVisibleBounds(matrix))
  if (object.boundsArea) return addRectToBounds(bounds, object.boundsArea, matrix)
  if (object.bounds?.isValid) addRectToBounds(bounds, object.bounds.rectangle, matrix)
  for (const child of object.children) {
    if (!child.visible || !child.measurable) continue
    addVisibleBounds(bounds, child, chainMatrices(matrixOfTransform(child), matrix))
  }
  return bounds
}

/** The box of an object, hidden or not, in the space to which the matrix leads. */
export function boundsUnder(object: Container, matrix: Matrix2D): Bounds {
  const bounds = addVisibleBounds(emptyBounds(), object, matrix)
  return isEmptyBounds(bounds) ? { minX: 0, minY: 0, maxX: 0, maxY: 0 } : bounds
}
