import { toFractionPrecision } from './numbers'
import type { Point } from './points'

/** Maps (x, y) to (a x + c y + tx, b x + d y + ty). */
export interface Matrix2D {
  a: number
  b: number
  c: number
  d: number
  tx: number
  ty: number
}

/** Position, pivot, scale and skew of a display; angles in radians. */
export interface Transform {
  position: Point
  pivot: Point
  scale: Point
  skew: Point
  rotation: number
}

/** Node of a scene, as far as the functions here need it. */
export interface TransformNode extends Transform {
  readonly parent: TransformNode | null
  getGlobalTransform(out?: Matrix2D, skipUpdate?: boolean): Matrix2D
}

export const createMatrix = (a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0): Matrix2D => ({ a, b, c, d, tx, ty })

export const copyMatrix = (m: Matrix2D): Matrix2D => createMatrix(m.a, m.b, m.c, m.d, m.tx, m.ty)

export const translation = (x: number, y: number): Matrix2D => createMatrix(1, 0, 0, 1, x, y)

/** The matrix that maps a point by `first` and then by `next`. */
export const chainMatrices = (first: Matrix2D, next: Matrix2D): Matrix2D => ({
  a: next.a * first.a + next.c * first.b,
  b: next.b * first.a + next.d * first.b,
  c: next.a * first.c + next.c * first.d,
  d: next.b * first.c + next.d * first.d,
  tx: next.a * first.tx + next.c * first.ty + next.tx,
  ty: next.b * first.tx + next.d * first.ty + next.ty,
})

export function invertMatrix(m: Matrix2D): Matrix2D {
  const det = m.a * m.d - m.b * m.c
  return {
    a: m.d / det,
    b: -m.b / det,
    c: -m.c / det,
    d: m.a / det,
    tx: (m.c * m.ty - m.d * m.tx) / det,
    ty: (m.b * m.tx - m.a * m.ty) / det,
  }
}

/** Whether upright lines lie at an angle afterwards, and not upright or level. */
export const isTilted = ({ a, b, c, d }: Matrix2D): boolean => Math.abs(a * b) + Math.abs(c * d) > 1e-9

export const mapPoint = (m: Matrix2D, x: number, y: number): Point => ({
  x: m.a * x + m.c * y + m.tx,
  y: m.b * x + m.d * y + m.ty,
})

/** Maps a flat list [x0, y0, ...]; `out` may be the list itself. */
export function mapFlatPoints<T extends number[] | Float32Array | Float64Array>(
  m: Matrix2D,
  flat: ArrayLike<number>,
  out: T,
): T {
  const { a, b, c, d, tx, ty } = m
  for (let i = 0; i + 1 < flat.length; i += 2) {
    const x = flat[i]
    const y = flat[i + 1]
    out[i] = a * x + c * y + tx
    out[i + 1] = b * x + d * y + ty
  }
  return out
}

/** Turns about a point by an angle in radians. */
export function rotationAbout(centre: Point, angle: number): Matrix2D {
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  return createMatrix(
    cos,
    sin,
    -sin,
    cos,
    centre.x - cos * centre.x + sin * centre.y,
    centre.y - sin * centre.x - cos * centre.y,
  )
}

/** Turns a group by an angle in degrees about the centre of its box. */
export const rotateGroupByAngleMatrix = (box: { center: Point; rotation: number }, angle: number): Matrix2D =>
  rotationAbout(box.center, (angle * Math.PI) / 180 - box.rotation)

/** `matrix` seen from the space of `base`. */
export const relativeMatrix = (matrix: Matrix2D, base: Matrix2D): Matrix2D => chainMatrices(matrix, invertMatrix(base))

export function matrixOfTransform({ position, pivot, scale, skew, rotation }: Transform): Matrix2D {
  // Most things stand upright: then thousands of them need no angles.
  if (!rotation && !skew.x && !skew.y)
    return createMatrix(scale.x, 0, 0, scale.y, position.x - pivot.x * scale.x, position.y - pivot.y * scale.y)
  const a = Math.cos(rotation + skew.y) * scale.x
  const b = Math.sin(rotation + skew.y) * scale.x
  const c = -Math.sin(rotation - skew.x) * scale.y
  const d = Math.cos(rotation - skew.x) * scale.y
  return {
    a,
    b,
    c,
    d,
    tx: position.x - (pivot.x * a + pivot.y * c),
    ty: position.y - (pivot.x * b + pivot.y * d),
  }
}

/** Splits a matrix into a transform with the chosen rotation. Scales stay positive: a mirror image becomes skew. */
export function setTransformFromMatrix<T extends Transform>(
  transform: T,
  matrix: Matrix2D,
  rotation?: number,
  pivot: Point = transform.pivot,
): T {
  const { a, b, c, d, tx, ty } = matrix
  const { x: px, y: py } = pivot
  const angleX = Math.atan2(-c, d)
  const angleY = Math.atan2(b, a)
  const turn = rotation ?? angleY
  transform.pivot.x = px
  transform.pivot.y = py
  transform.rotation = turn
  transform.skew.x = turn - angleX
  transform.skew.y = angleY - turn
  transform.scale.x = Math.sqrt(a * a + b * b)
  transform.scale.y = Math.sqrt(c * c + d * d)
  transform.position.x = tx + px * a + py * c
  transform.position.y = ty + px * b + py * d
  return transform
}

/** Moves a display by a matrix of world space. */
export function prependWorldTransform(display: TransformNode, worldMatrix: Matrix2D): void {
  const moved = chainMatrices(display.getGlobalTransform(), worldMatrix)
  const { parent } = display
  setTransformFromMatrix(display, parent ? relativeMatrix(moved, parent.getGlobalTransform()) : moved)
}

export function prependWorldTransformToAll(displays: Iterable<TransformNode>, worldMatrix: Matrix2D): void {
  for (const display of displays) prependWorldTransform(display, worldMatrix)
}

/** The display's matrix in the target's space, in the world without a target; nothing for the display itself. */
export function getRelativeMatrix(display: TransformNode, target?: TransformNode | null): Matrix2D | undefined {
  if (!target) return copyMatrix(display.getGlobalTransform())
  if (target === display) return undefined
  if (target === display.parent) return matrixOfTransform(display)
  return getMatrixRelativeTo(display, target)
}

/**
 * Leads from a display to a container around it, without the detour through the world, which costs time and the last
 * digits.
 */
export function getMatrixRelativeTo(display: TransformNode, container: TransformNode): Matrix2D {
  if (display === container) return createMatrix()
  let matrix = matrixOfTransform(display)
  for (let node = display.parent; node; node = node.parent) {
    if (node === container) return matrix
    matrix = chainMatrices(matrix, matrixOfTransform(node))
  }
  return relativeMatrix(matrix, container.getGlobalTransform())
}

interface MatrixToArrayOptions {
  relMat?: Matrix2D | null
  fractionPrecision?: number
}

export function matrixToArray(matrix: Matrix2D, { relMat, fractionPrecision }: MatrixToArrayOptions = {}): number[] {
  const { a, b, c, d, tx, ty } = relMat ? relativeMatrix(matrix, relMat) : matrix
  return [a, b, c, d, tx, ty].map((n) => toFractionPrecision(n, fractionPrecision))
}

/** A browser's matrix names its translation e and f. */
type AnyMatrix = Matrix2D | { a: number; b: number; c: number; d: number; e: number; f: number }

/** Six numbers [a, b, c, d, tx, ty], or the 3 x 3 matrix row by row. */
export function toMatrixArray<T extends ArrayLike<number>>(matrix: AnyMatrix | T, size: 6 | 9 = 6): T | number[] {
  if ('length' in matrix) {
    const m = matrix
    if (m.length === size) return m
    if (m.length === 9) return [m[0], m[3], m[1], m[4], m[2], m[5]]
    if (m.length === 6) return [m[0], m[2], m[4], m[1], m[3], m[5], 0, 0, 1]
    throw new Error('Invalid matrix array')
  }
  const { a, b, c, d } = matrix
  const [tx, ty] = 'tx' in matrix ? [matrix.tx, matrix.ty] : [matrix.e, matrix.f]
  return size === 6 ? [a, b, c, d, tx, ty] : [a, c, tx, b, d, ty, 0, 0, 1]
}
