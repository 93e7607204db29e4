import { addPointToBounds, boundsToRectangle, emptyBounds, type Rect } from '../bounds'
import type { Matrix2D } from '../matrix'
import { arcOfCommand } from './arc'
import type { PathSink, PathWalk } from './commands'
import { PathData } from './path-data'
import { ApproximateBoundsSink } from './sinks'

/** The exact box of what a path draws. Moves without drawing do not count. */
export class TightBoundsSink implements PathSink {
  readonly bounds = emptyBounds()

  moveTo(): void {}

  lineTo(x: number, y: number, { fromX, fromY }: PathWalk): void {
    addPointToBounds(this.bounds, fromX, fromY)
    addPointToBounds(this.bounds, x, y)
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number, walk: PathWalk): void {
    const { fromX, fromY } = walk
    this.lineTo(x, y, walk)
    if (this.holds(cx, cy)) return
    for (const t of [(fromX - cx) / (fromX - 2 * cx + x), (fromY - cy) / (fromY - 2 * cy + y)]) {
      if (!(t > 0 && t < 1)) continue
      const u = 1 - t
      addPointToBounds(
        this.bounds,
        u * u * fromX + 2 * u * t * cx + t * t * x,
        u * u * fromY + 2 * u * t * cy + t * t * y,
      )
    }
  }

  bezierCurveTo(ax: number, ay: number, bx: number, by: number, x: number, y: number, walk: PathWalk): void {
    const { fromX, fromY } = walk
    this.lineTo(x, y, walk)
    if (this.holds(ax, ay) && this.holds(bx, by)) return
    for (const t of [...cubicExtrema(fromX, ax, bx, x), ...cubicExtrema(fromY, ay, by, y)]) {
      if (!(t > 0 && t < 1)) continue
      const u = 1 - t
      const p = u * u * u
      const q = 3 * u * u * t
      const r = 3 * u * t * t
      const s = t * t * t
      addPointToBounds(this.bounds, p * fromX + q * ax + r * bx + s * x, p * fromY + q * ay + r * by + s * y)
    }
  }

  ellipticalArcTo(
    rx: number,
    ry: number,
    rotation: number,
    largeArc: number,
    sweep: number,
    x: number,
    y: number,
    walk: PathWalk,
  ): void {
    this.lineTo(x, y, walk)
    const arc = arcOfCommand(walk.fromX, walk.fromY, [rx, ry, rotation, largeArc, sweep, x, y])
    if (!arc) return
    const cos = Math.cos(arc.xAxisRotation)
    const sin = Math.sin(arc.xAxisRotation)
    const first = Math.min(arc.startAngle, arc.endAngle)
    const last = Math.max(arc.startAngle, arc.endAngle)
    // Where the ellipse runs parallel to an axis; each angle comes again after half a turn.
    for (const extreme of [Math.atan2(-arc.ry * sin, arc.rx * cos), Math.atan2(arc.ry * cos, arc.rx * sin)]) {
      for (let angle = extreme + Math.ceil((first - extreme) / Math.PI) * Math.PI; angle <= last; angle += Math.PI) {
        const px = arc.rx * Math.cos(angle)
        const py = arc.ry * Math.sin(angle)
        addPointToBounds(this.bounds, arc.cx + cos * px - sin * py, arc.cy + sin * px + cos * py)
      }
    }
  }

  closePath(): void {}

  /** A curve stays within the box of its points. */
  private holds(x: number, y: number): boolean {
    const { minX, minY, maxX, maxY } = this.bounds
    return x >= minX && x <= maxX && y >= minY && y <= maxY
  }
}

/** Parameters at which one coordinate of a cubic curve turns back. */
function cubicExtrema(p0: number, p1: number, p2: number, p3: number): number[] {
  const a = p3 - 3 * p2 + 3 * p1 - p0
  const b = 2 * (p2 - 2 * p1 + p0)
  const c = p1 - p0
  const root = Math.sqrt(b * b - 4 * a * c)
  if (!(root >= 0)) return []
  // This form keeps its digits when `a` is close to zero.
  const q = -(b + (b < 0 ? -root : root)) / 2
  return [q / a, c / q]
}

interface PathBoundsOptions {
  matrix?: Matrix2D | null
  /** The extent of the curves instead of all their points. */
  isTight?: boolean
}

export function getPathStringBounds(
  path: string | PathData,
  { matrix, isTight = false }: PathBoundsOptions = {},
): Rect {
  const data = path instanceof PathData ? path : new PathData().addString(path)
  const sink = isTight ? new TightBoundsSink() : new ApproximateBoundsSink()
  data.runOn({ path: sink, unArc: !isTight }, matrix)
  return boundsToRectangle(sink.bounds)
}

export const getPathBBox = (d: string): Rect => getPathStringBounds(d, { isTight: true })

/** Whether a path has an area that could be filled: straight lines have none. */
export function hasArea(path: PathData): boolean {
  for (const contour of path.iterateContours({ unArc: true }))
    // A curve is straight if its handles lie in line with its ends.
    if (!isInLine(contour.flatMap(({ values = [] }) => values))) return true
  return false
}

function isInLine(points: readonly number[]): boolean {
  const [left, top] = points
  let area = 0
  let reach = 0
  for (let i = 2; i + 3 < points.length; i += 2) {
    const x = points[i] - left
    const y = points[i + 1] - top
    const nextX = points[i + 2] - left
    const nextY = points[i + 3] - top
    area += Math.abs(x * nextY - y * nextX)
    reach = Math.max(reach, x * x + y * y, nextX * nextX + nextY * nextY)
  }
  return area <= 1e-6 * reach
}
