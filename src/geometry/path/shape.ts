import { addFlatPointsToBounds, emptyBounds, type Bounds } from '../bounds'

export const FILL_RULE = { NONZERO: 'nonzero', EVENODD: 'evenodd' } as const

export type FillRule = (typeof FILL_RULE)[keyof typeof FILL_RULE]

/** Apart from the renderer's own shape types. */
const PATH_SHAPE_TYPE = 100

/** A shape of several contours, each a flat point list; a contour counts as closed in every point test. */
export class Path {
  readonly type = PATH_SHAPE_TYPE
  contours: number[][]
  fillRule: FillRule
  private cachedBounds: Bounds | undefined

  constructor(contours: number[][] = [], fillRule: FillRule = FILL_RULE.NONZERO) {
    this.contours = contours
    this.fillRule = fillRule
  }

  /** The contour being drawn. */
  get points(): number[] {
    if (this.contours.length === 0) this.contours.push([])
    return this.contours[this.contours.length - 1]
  }

  get bounds(): Bounds {
    this.cachedBounds ??= this.contours.reduce<Bounds>(addFlatPointsToBounds, emptyBounds())
    return this.cachedBounds
  }

  /** Forgets what was computed from the points; to be called after a change of them. */
  invalidate(): void {
    this.cachedBounds = undefined
  }

  closeContour(): void {
    if (this.points.length > 0) this.contours.push([])
  }

  clone(): Path {
    return new Path(
      this.contours.map((contour) => contour.slice()),
      this.fillRule,
    )
  }

  contains(x: number, y: number): boolean {
    const { minX, minY, maxX, maxY } = this.bounds
    if (!(x >= minX && y >= minY && x <= maxX && y <= maxY)) return false
    return this.fillRule === FILL_RULE.EVENODD ? this.hitEvenOdd(x, y) : this.hitNonZero(x, y)
  }

  hitEvenOdd(x: number, y: number): boolean {
    return this.countCrossings(x, y).crossings % 2 === 1
  }

  hitNonZero(x: number, y: number): boolean {
    return this.countCrossings(x, y).winding !== 0
  }

  /** Sides that a ray to the right of the point meets. */
  private countCrossings(x: number, y: number): { crossings: number; winding: number } {
    let crossings = 0
    let winding = 0
    for (const contour of this.contours) {
      let j = contour.length - 2
      for (let i = 0; i < contour.length; j = i, i += 2) {
        const y1 = contour[j + 1]
        const y2 = contour[i + 1]
        // A corner belongs to the side below it, so that a ray through it counts it once.
        if (y1 <= y === y2 <= y) continue
        const isRight = contour[j] + ((y - y1) / (y2 - y1)) * (contour[i] - contour[j]) > x
        if (!isRight) continue
        crossings++
        winding += y2 > y1 ? 1 : -1
      }
    }
    return { crossings, winding }
  }
}
