import { reportFault } from '@/common/faults'
import { arcToCubics } from './arc'
import { CommandReader } from './command-reader'
import type { PathCommand, PathSink, PathWalk } from './commands'

/** Replays commands into a sink and keeps the position, the contour's start and the number of contours. */
export class PathCommandWalker implements PathWalk {
  readonly path: PathSink
  /** Whether arcs reach the sink as cubic curves. */
  readonly unArc: boolean
  /** Finished contours that drew something. */
  contourIndex = 0

  private readonly reader = new CommandReader()
  // Points drawn so far in this contour.
  private pointCount = 0
  private readonly cubics: number[] = []

  constructor({ path, unArc = true }: { path: PathSink; unArc?: boolean }) {
    this.path = path
    this.unArc = unArc
  }

  get fromX(): number {
    return this.reader.fromX
  }

  get fromY(): number {
    return this.reader.fromY
  }

  get startX(): number {
    return this.reader.startX
  }

  get startY(): number {
    return this.reader.startY
  }

  nextCommand({ type, values }: PathCommand): void {
    const { reader } = this
    const kind = reader.read(type, values)
    if (!kind) {
      reportFault('Invalid Command:', type, values)
      return
    }
    const n = reader.values
    if (kind === 'M') this.moveStep(n[0], n[1])
    else if (kind === 'Z') this.closeStep()
    else {
      // Drawing without a move starts where the last contour did.
      if (this.pointCount === 0) this.moveStep(reader.fromX, reader.fromY)
      if (kind === 'L') this.lineStep(n[0], n[1])
      else if (kind === 'Q') {
        this.path.quadraticCurveTo(n[0], n[1], n[2], n[3], this)
        this.arriveAt(n[2], n[3])
      } else if (kind === 'C') this.cubicStep(n, 0)
      else this.arcStep(n)
    }
  }

  doneCommand(): void {
    if (this.pointCount > 1) this.contourIndex++
    this.pointCount = 0
  }

  private moveStep(x: number, y: number): void {
    const { reader } = this
    this.doneCommand()
    reader.startX = x
    reader.startY = y
    this.path.moveTo(x, y, this)
    this.arriveAt(x, y)
  }

  private lineStep(x: number, y: number): void {
    if (x === this.reader.fromX && y === this.reader.fromY) return
    this.path.lineTo(x, y, this)
    this.arriveAt(x, y)
  }

  private cubicStep(n: readonly number[], i: number): void {
    this.path.bezierCurveTo(n[i], n[i + 1], n[i + 2], n[i + 3], n[i + 4], n[i + 5], this)
    this.arriveAt(n[i + 4], n[i + 5])
  }

  private arcStep(n: readonly number[]): void {
    const { reader, path, cubics } = this
    if (!this.unArc && path.ellipticalArcTo) {
      path.ellipticalArcTo(n[0], n[1], n[2], n[3], n[4], n[5], n[6], this)
      this.arriveAt(n[5], n[6])
      return
    }
    cubics.length = 0
    arcToCubics(reader.fromX, reader.fromY, n, cubics)
    for (let i = 0; i < cubics.length; i += 6) this.cubicStep(cubics, i)
    this.lineStep(n[5], n[6])
  }

  private closeStep(): void {
    if (this.pointCount === 0) return
    this.path.closePath(this)
    this.arriveAt(this.reader.startX, this.reader.startY)
    this.doneCommand()
  }

  private arriveAt(x: number, y: number): void {
    this.reader.fromX = x
    this.reader.fromY = y
    this.pointCount++
  }
}
