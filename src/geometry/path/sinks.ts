/*
 * Two receivers for the drawing calls that a path's walk makes, one counting them and one widening
 * a box. PathInfo starts the walk itself through `run`; the bounds sink has to be handed to one,
 * and its `bounds` are read afterwards.
 */
import { addPointToBounds, emptyBounds, isEmptyBounds, type Bounds } from '../bounds'
import type { PathSink } from './commands'
import type { PathData } from './path-data'

/** Counts what a path draws. */
export class PathInfo implements PathSink {
  commands = 0
  /** Straight segments, closing ones included. */
  lCurves = 0
  cCurves = 0
  contours = 0

  /**
   * The counters add up over several runs, while `contours` is set anew.
   */
  run(path: PathData): this {
    this.contours = path.runOn({ path: this }).contourIndex
    return this
  }

  moveTo(): void {
    this.commands++
  }

  lineTo(): void {
    this.commands++
    this.lCurves++
  }

  quadraticCurveTo(): void {
    this.commands++
    this.cCurves++
  }

  bezierCurveTo(): void {
    this.quadraticCurveTo()
  }

  closePath(): void {
    this.lineTo()
  }
}

/** The box of all end and control points: quick, and never smaller than the path. */
export class ApproximateBoundsSink implements PathSink {
  private readonly box = emptyBounds()

  get bounds(): Bounds {
    return isEmptyBounds(this.box) ? { minX: 0, minY: 0, maxX: 0, maxY: 0 } : this.box
  }

  addPoint(x: number, y: number): void {
    addPointToBounds(this.box, x, y)
  }

  moveTo(x: number, y: number): void {
    this.addPoint(x, y)
  }

  lineTo(x: number, y: number): void {
    this.addPoint(x, y)
  }

  /**
   * A Bézier curve stays within the hull of its control points, so boxing them encloses it without
   * solving for extremes.
   */
  quadraticCurveTo(cx: number, cy: number, x: number, y: number): void {
    this.addPoint(cx, cy)
    this.addPoint(x, y)
  }

  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): void {
    this.addPoint(c1x, c1y)
    this.addPoint(c2x, c2y)
    this.addPoint(x, y)
  }

  /**
   * Closing leads back to a point that is already in the box.
   */
  closePath(): void {}
}
