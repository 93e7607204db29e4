import { ContourPointsSink, type Bounds, type CurveSegmentOptions, type PathData, type PathWalk } from '@/geometry'

/**
 * A path in straight pieces, as `getContours` has it, but for curves beside the area: of them only the chords are there,
 * which lie beside it, too. So a place in a drawing of thousands of curves is quickly measured.
 */
export function getContoursNear(area: Bounds, path: PathData, options?: CurveSegmentOptions): number[][] {
  const sink = new NearContoursSink(area, options)
  path.runOn({ path: sink })
  return sink.contours
}

class NearContoursSink extends ContourPointsSink {
  constructor(
    private readonly area: Bounds,
    options?: CurveSegmentOptions,
  ) {
    super(options)
  }

  override quadraticCurveTo(cx: number, cy: number, x: number, y: number, walk: PathWalk): void {
    if (this.isBeside(walk.fromX, walk.fromY, cx, cy, cx, cy, x, y)) this.lineTo(x, y)
    else super.quadraticCurveTo(cx, cy, x, y, walk)
  }

  override bezierCurveTo(ax: number, ay: number, bx: number, by: number, x: number, y: number, walk: PathWalk): void {
    if (this.isBeside(walk.fromX, walk.fromY, ax, ay, bx, by, x, y)) this.lineTo(x, y)
    else super.bezierCurveTo(ax, ay, bx, by, x, y, walk)
  }

  /** A curve never leaves the box around its ends and control points. */
  private isBeside(
    x0: number,
    y0: number,
    ax: number,
    ay: number,
    bx: number,
    by: number,
    x1: number,
    y1: number,
  ): boolean {
    const { minX, minY, maxX, maxY } = this.area
    return (
      Math.max(x0, ax, bx, x1) < minX ||
      Math.min(x0, ax, bx, x1) > maxX ||
      Math.max(y0, ay, by, y1) < minY ||
      Math.min(y0, ay, by, y1) > maxY
    )
  }
}
