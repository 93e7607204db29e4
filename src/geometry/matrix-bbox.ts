/*
 * Keeps an axis-aligned box in local coordinates together with an optional matrix and answers
 * questions about it in either space. Assigning a matrix only raises a flag; the next request for
 * the outer box maps the corners, stores the result and lowers the flag. Point tests run the other
 * way and take the point back through the inverse.
 */
import {
  addBoundsToBounds,
  addPointToBounds,
  boundsContainPoint,
  boundsCorners,
  emptyBounds,
  type Bounds,
} from './bounds'
import { copyMatrix, invertMatrix, mapPoint, type Matrix2D } from './matrix'
import type { Point } from './points'

/** A box in a space of its own, with the matrix that leads out of it. */
export class MatrixBBox implements Bounds {
  readonly bbox = emptyBounds()
  private ownMatrix: Matrix2D | undefined
  private isDirty = false
  /**
   * Starts as the very object in `bbox`, so without a matrix both names show the same numbers.
   */
  private matrixBounds: Bounds = this.bbox

  constructor(bounds?: Bounds, matrix?: Matrix2D | null) {
    if (bounds) this.setBBox(bounds, matrix)
  }

  get minX(): number {
    return this.bbox.minX
  }

  set minX(value: number) {
    this.bbox.minX = value
  }

  get minY(): number {
    return this.bbox.minY
  }

  set minY(value: number) {
    this.bbox.minY = value
  }

  get maxX(): number {
    return this.bbox.maxX
  }

  set maxX(value: number) {
    this.bbox.maxX = value
  }

  get maxY(): number {
    return this.bbox.maxY
  }

  set maxY(value: number) {
    this.bbox.maxY = value
  }

  get matrix(): Matrix2D | undefined {
    return this.ownMatrix
  }

  set matrix(matrix: Matrix2D | null | undefined) {
    // The copy keeps later changes to the caller's matrix from slipping past the flag.
    this.ownMatrix = matrix ? copyMatrix(matrix) : undefined
    this.isDirty = true
  }

  setBBox({ minX, minY, maxX, maxY }: Bounds, matrix?: Matrix2D | null): void {
    this.bbox.minX = minX
    this.bbox.minY = minY
    this.bbox.maxX = maxX
    this.bbox.maxY = maxY
    // Runs even when no matrix is passed: the old one is then dropped and the cached outer box is
    // marked stale.
    this.matrix = matrix
  }

  setMinMax(min: Point, max: Point, matrix?: Matrix2D | null): void {
    this.setBBox({ minX: min.x, minY: min.y, maxX: max.x, maxY: max.y }, matrix)
  }

  setBounds(bounds: Bounds, matrix?: Matrix2D | null): void {
    this.setBBox(addBoundsToBounds(emptyBounds(), bounds), matrix)
  }

  getBounds(): Bounds {
    return this.bbox
  }

  /** The box around the mapped corners, made anew after a change of the matrix. */
  getMatrixBounds(): Bounds {
    if (!this.isDirty) return this.matrixBounds
    this.isDirty = false
    this.matrixBounds = this.ownMatrix
      ? this.toPoints().reduce((bounds, p) => addPointToBounds(bounds, p.x, p.y), emptyBounds())
      : this.bbox
    return this.matrixBounds
  }

  contains(point: Point): boolean {
    // With a pure shift by (10, 0), the point (12, 3) is tested as (2, 3).
    const local = this.ownMatrix ? mapPoint(invertMatrix(this.ownMatrix), point.x, point.y) : point
    return boundsContainPoint(this.bbox, local)
  }

  toPoints(): Point[] {
    return boundsCorners(this.bbox, this.ownMatrix)
  }
}
