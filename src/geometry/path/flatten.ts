/*
 * Turns moves, lines, curves and arcs into straight pieces, or merely counts the points this would
 * give. A sink takes the end of a segment from the arguments and its start from the walk, so the
 * walk may move on only after the call. For a curve the generator first picks a number of pieces,
 * by tolerance if one is set and otherwise by length, then samples at even steps of the parameter.
 * Collecting and counting share the same count methods and must change together, or their totals
 * drift apart.
 */
import { arcEndpointToCenter, arcOfCommand, calculateArcLength, type CenterArc } from './arc'
import { CurveSegmentSettings, type CurveSegmentOptions } from './curve-settings'
import type { PathSink, PathWalk } from './commands'

/** Several times as fast as `Math.hypot`, which also minds numbers that no drawing holds. */
const distance = (dx: number, dy: number): number => Math.sqrt(dx * dx + dy * dy)

/** Cuts curves into straight pieces. Points are appended to the caller's list, the start point is not. */
class CurvePointsGenerator {
  readonly points: number[] = []
  readonly settings: CurveSegmentSettings

  /**
   * The shared defaults are copied here, so changing them later does not reach a generator that
   * already exists.
   */
  constructor(options?: CurveSegmentOptions) {
    this.settings = new CurveSegmentSettings(options)
  }

  countQuadraticBezierPoints(x0: number, y0: number, cx: number, cy: number, x1: number, y1: number): number {
    const { settings } = this
    // A chord strays by at most a quarter of the second difference, divided by n². From (0, 0)
    // over (50, 100) to (100, 0) the difference is 200, so the bend is 50, and a tolerance of 0.5
    // gives √100 = 10 pieces. A tolerance of 0 counts as unset.
    if (settings.tolerance) return settings.countByTolerance(Math.hypot(x0 - 2 * cx + x1, y0 - 2 * cy + y1) / 4)
    const third = 2 / 3
    // Control points two thirds of the way towards the quadratic one describe the same curve as a
    // cubic, so the length rule exists only once.
    return this.countCubicBezierPoints(
      x0,
      y0,
      x0 + (cx - x0) * third,
      y0 + (cy - y0) * third,
      x1 + (cx - x1) * third,
      y1 + (cy - y1) * third,
      x1,
      y1,
    )
  }

  countCubicBezierPoints(
    x0: number,
    y0: number,
    ax: number,
    ay: number,
    bx: number,
    by: number,
    x1: number,
    y1: number,
  ): number {
    const { settings } = this
    if (settings.tolerance) {
      // The second derivative of a cubic runs linearly between six times these two differences, so
      // the larger one bounds the bend everywhere; 6 / 8 gives the factor 0.75.
      const first = Math.hypot(x0 - 2 * ax + bx, y0 - 2 * ay + by)
      const second = Math.hypot(ax - 2 * bx + x1, ay - 2 * by + y1)
      return settings.countByTolerance(0.75 * Math.max(first, second))
    }
    // The curve is no longer than its control polygon: most curves need no exact length.
    const polygon = distance(ax - x0, ay - y0) + distance(bx - ax, by - ay) + distance(x1 - bx, y1 - by)
    // With a longest piece of 10 and at least 50 pieces, a polygon up to 500 long gets the minimum
    // anyway, and the shorter curve would too. The integration below is thus skipped without
    // changing the result.
    if (polygon <= settings.maxLength * settings.minSegments) return settings.countSegments(polygon)
    return settings.countSegments(cubicLength(x0, y0, ax, ay, bx, by, x1, y1))
  }

  /** Rotation in radians; the angles may be left out. */
  countEllipseArcPoints(
    fromX: number,
    fromY: number,
    rx: number,
    ry: number,
    rotation: number | undefined,
    anticlockwise: boolean | undefined,
    largeArc: boolean | undefined,
    toX: number,
    toY: number,
    startAngle?: number,
    endAngle?: number,
  ): number {
    // One missing angle is enough to derive both from the end points; when both are given, the end
    // points, flags and rotation play no part.
    if (startAngle === undefined || endAngle === undefined) {
      return this.countArc(arcEndpointToCenter(fromX, fromY, toX, toY, rx, ry, rotation, anticlockwise, largeArc))
    }
    return this.countArc({ rx, ry, startAngle, endAngle })
  }

  getQuadraticBezierPoints(
    x0: number,
    y0: number,
    cx: number,
    cy: number,
    x1: number,
    y1: number,
    out: number[] = [],
  ): number[] {
    const n = this.countQuadraticBezierPoints(x0, y0, cx, cy, x1, y1)
    for (let j = 1; j <= n; j++) {
      const t = j / n
      const ax = x0 + (cx - x0) * t
      const ay = y0 + (cy - y0) * t
      // Interpolates along both legs of the control polygon, then between the two results.
      out.push(ax + (cx + (x1 - cx) * t - ax) * t, ay + (cy + (y1 - cy) * t - ay) * t)
    }
    return out
  }

  getCubicBezierPoints(
    x0: number,
    y0: number,
    ax: number,
    ay: number,
    bx: number,
    by: number,
    x1: number,
    y1: number,
    out: number[] = [],
  ): number[] {
    const n = this.countCubicBezierPoints(x0, y0, ax, ay, bx, by, x1, y1)
    // Coefficients of x0 + t (c + t (b + t a)).
    const xc = 3 * (ax - x0)
    const xb = 3 * (bx - ax) - xc
    const xa = x1 - x0 - xc - xb
    const yc = 3 * (ay - y0)
    const yb = 3 * (by - ay) - yc
    const ya = y1 - y0 - yc - yb
    // The list may already hold earlier segments, so writing starts behind them.
    let end = out.length
    for (let j = 1; j < n; j++) {
      const t = j / n
      out[end++] = x0 + t * (xc + t * (xb + t * xa))
      out[end++] = y0 + t * (yc + t * (yb + t * ya))
    }
    // The end is stored as given instead of computed, so rounding cannot open a gap to the next
    // segment.
    if (n > 0) out.push(x1, y1)
    return out
  }

  /** Rotation in radians. */
  getEllipseArcPoints(
    fromX: number,
    fromY: number,
    rx: number,
    ry: number,
    rotation: number | undefined,
    anticlockwise: boolean | undefined,
    largeArc: boolean | undefined,
    toX: number,
    toY: number,
    out: number[] = [],
  ): number[] {
    const arc = arcEndpointToCenter(fromX, fromY, toX, toY, rx, ry, rotation, anticlockwise, largeArc)
    // The count includes the start point, which is not appended: 200 points mean 199 pieces.
    const pieces = this.countArc(arc) - 1
    // The step carries the sign of the sweep, so the same loop runs in either direction.
    const step = (arc.endAngle - arc.startAngle) / pieces
    const cos = Math.cos(arc.xAxisRotation)
    const sin = Math.sin(arc.xAxisRotation)
    for (let i = 1; i <= pieces; i++) {
      const angle = arc.startAngle + i * step
      const x = arc.rx * Math.cos(angle)
      const y = arc.ry * Math.sin(angle)
      // Turns the point by the tilt of the ellipse, then shifts it to the centre.
      out.push(arc.cx + cos * x - sin * y, arc.cy + sin * x + cos * y)
    }
    return out
  }

  /**
   * Returns points including the start, one more than the pieces; callers subtract it.
   */
  countArc({ rx, ry, startAngle, endAngle }: Pick<CenterArc, 'rx' | 'ry' | 'startAngle' | 'endAngle'>): number {
    const { settings } = this
    const sweep = endAngle - startAngle
    // A piece of angle w leaves the arc by at most r w² / 8.
    if (settings.tolerance) return settings.countByTolerance((Math.max(rx, ry) * sweep * sweep) / 8) + 1
    if (!settings.adaptive) return settings.defaultSegments
    return 4 * settings.countSegments(calculateArcLength(rx, ry, startAngle, sweep))
  }
}

// Abscissas and weights of the five-point Gauss rule on [0, 1]: length within a few per cent is all the count needs.
const GAUSS_T = [0.0469100770306681, 0.230765344947158, 0.5, 0.769234655052842, 0.953089922969332]
/**
 * The weights add up to 1, so a constant speed comes out unchanged.
 */
const GAUSS_W = [
  0.11846344252809454, 0.23931433524968324, 0.28444444444444444, 0.23931433524968324, 0.11846344252809454,
]

/** Length of a cubic curve, within a few per cent. */
function cubicLength(
  x0: number,
  y0: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
  x1: number,
  y1: number,
): number {
  let length = 0
  for (let i = 0; i < 5; i++) {
    const t = GAUSS_T[i]
    const u = 1 - t
    const dx = u * u * (ax - x0) + 2 * u * t * (bx - ax) + t * t * (x1 - bx)
    const dy = u * u * (ay - y0) + 2 * u * t * (by - ay) + t * t * (y1 - by)
    // The factor 3 belongs to the derivative of a cubic. Controls at 0, 10, 20 and 30 on a line
    // give a distance of 10 at each sample, so the length is 30.
    length += 3 * GAUSS_W[i] * distance(dx, dy)
  }
  return length
}

/** Collects a path as one flat point list; a closed contour ends with its start point. */
export class PathPointsSink implements PathSink {
  /**
   * Replaceable, because the subclass starts a new list at each move; the curve methods append to
   * whichever list is current.
   */
  points: number[] = []
  readonly curvePoints: CurvePointsGenerator

  constructor(options?: CurveSegmentOptions) {
    this.curvePoints = new CurvePointsGenerator(options)
  }

  moveTo(x: number, y: number): void {
    this.points.push(x, y)
  }

  lineTo(x: number, y: number): void {
    this.points.push(x, y)
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number, walk: PathWalk): void {
    this.curvePoints.getQuadraticBezierPoints(walk.fromX, walk.fromY, cx, cy, x, y, this.points)
  }

  bezierCurveTo(ax: number, ay: number, bx: number, by: number, x: number, y: number, walk: PathWalk): void {
    this.curvePoints.getCubicBezierPoints(walk.fromX, walk.fromY, ax, ay, bx, by, x, y, this.points)
  }

  ellipticalArcTo(
    rx: number,
    ry: number,
    rotation: number,
    largeArc: number,
    sweep: number,
    x: number,
    y: number,
    { fromX, fromY }: PathWalk,
  ): void {
    const angle = (rotation * Math.PI) / 180
    // A zero radius or coinciding ends leave no arc to cut, so only the end point is added.
    if (rx && ry && (fromX !== x || fromY !== y)) {
      this.curvePoints.getEllipseArcPoints(fromX, fromY, rx, ry, angle, !sweep, !!largeArc, x, y, this.points)
      // Drops the computed end, which may be off by rounding, in favour of the exact one pushed
      // below.
      this.points.length -= 2
    }
    this.points.push(x, y)
  }

  closePath({ startX, startY }: PathWalk): void {
    // Added even if the last point already lies there; the counter likewise adds one for each
    // close.
    this.points.push(startX, startY)
  }
}

/** Collects each contour as a list of its own. */
export class ContourPointsSink extends PathPointsSink {
  readonly contours: number[][] = []

  override moveTo(x: number, y: number): void {
    // The same array is stored in both places, so later segments fill the contour through
    // `points`. Whatever is drawn before the first move reaches no contour.
    this.points = [x, y]
    this.contours.push(this.points)
  }
}

/** Counts the points that `PathPointsSink` would collect. */
export class PathPointsCounter implements PathSink {
  pointsNum = 0
  readonly curvePoints: CurvePointsGenerator

  constructor(options?: CurveSegmentOptions) {
    this.curvePoints = new CurvePointsGenerator(options)
  }

  moveTo(): void {
    this.pointsNum++
  }

  lineTo(): void {
    this.pointsNum++
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number, { fromX, fromY }: PathWalk): void {
    this.pointsNum += this.curvePoints.countQuadraticBezierPoints(fromX, fromY, cx, cy, x, y)
  }

  bezierCurveTo(
    ax: number,
    ay: number,
    bx: number,
    by: number,
    x: number,
    y: number,
    { fromX, fromY }: PathWalk,
  ): void {
    this.pointsNum += this.curvePoints.countCubicBezierPoints(fromX, fromY, ax, ay, bx, by, x, y)
  }

  ellipticalArcTo(
    rx: number,
    ry: number,
    rotation: number,
    largeArc: number,
    sweep: number,
    x: number,
    y: number,
    { fromX, fromY }: PathWalk,
  ): void {
    const arc = arcOfCommand(fromX, fromY, [rx, ry, rotation, largeArc, sweep, x, y])
    // Without an arc the collector adds just the end point, hence 1.
    this.pointsNum += arc ? this.curvePoints.countArc(arc) - 1 : 1
  }

  closePath(): void {
    this.pointsNum++
  }
}
