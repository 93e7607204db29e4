import { getLocalBounds, Matrix, Bounds as RendererBounds, type Container } from 'pixi.js'
import type { Bounds, Matrix2D } from '@/geometry'

export const toMatrix = ({ a, b, c, d, tx, ty }: Matrix2D): Matrix => new Matrix(a, b, c, d, tx, ty)

/** Leads from an object to the screen, as things are now; its `worldTransform` is that of the last frame. */
export const worldMatrix = (object: Container): Matrix => object.getGlobalTransform()

/** The box of an object, hidden or not, in the space to which the matrix leads. */
export function boundsUnder(object: Container, matrix: Matrix2D): Bounds {
  const { minX, minY, maxX, maxY } = getLocalBounds(object, new RendererBounds(), toMatrix(matrix))
  return { minX, minY, maxX, maxY }
}
