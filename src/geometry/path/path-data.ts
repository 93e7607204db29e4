import { reportFault } from '@/common/faults'
import type { Matrix2D } from '../matrix'
import { arcToCubics, transformArc } from './arc'
import { CommandReader, VALUE_COUNT } from './command-reader'
import type { PathCommand, PathCommandType, PathSink } from './commands'
import type { CurveSegmentOptions } from './curve-settings'
import { PathEditData } from './edit-path'
import { ContourPointsSink, PathPointsCounter, PathPointsSink } from './flatten'
import { parsePath } from './parse'
import { PathStringBuilder, type PathStringOptions } from './path-string'
import { drawRoundedRect } from './rounded-rect'
import { ApproximateBoundsSink, PathInfo } from './sinks'
import { PathCommandWalker } from './walker'

export interface PathDataOptions {
  /** Stores arcs as cubic curves. */
  unArc?: boolean
}

/** An outline as a list of absolute commands. */
export class PathData {
  commands: PathCommand[] = []
  readonly options: Required<PathDataOptions>
  private readonly reader = new CommandReader()

  constructor(options?: PathDataOptions) {
    this.options = { unArc: false, ...options }
  }

  static fromCommands(commands: Iterable<PathCommand>): PathData {
    return new PathData().addCommands(commands)
  }

  clone(): PathData {
    return new PathData(this.options).addCommands(this.commands)
  }

  clear(): void {
    this.commands = []
  }

  /** Appends path text, mapped by a matrix if one is given. Malformed text throws and adds nothing. */
  addString(d: string, matrix?: Matrix2D | null): this {
    const path = new PathData()
    parsePath(d, (type, values) => path.append(path.reader.read(type, values)))
    return this.addCommands(matrix ? path.transform(matrix).commands : path.commands)
  }

  addCommands(commands: Iterable<PathCommand>): this {
    for (const command of commands) this.addCommand(command)
    return this
  }

  /** Takes the absolute letters only. */
  addCommand({ type, values }: PathCommand): this {
    const kind = type <= 'Z' ? this.reader.read(type, values) : undefined
    if (!kind) reportFault('Invalid Command:', type, values)
    return this.append(kind)
  }

  moveTo(x: number, y: number): this {
    return this.addCommand({ type: 'M', values: [x, y] })
  }

  lineTo(x: number, y: number): this {
    return this.addCommand({ type: 'L', values: [x, y] })
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number): this {
    return this.addCommand({ type: 'Q', values: [cx, cy, x, y] })
  }

  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): this {
    return this.addCommand({ type: 'C', values: [c1x, c1y, c2x, c2y, x, y] })
  }

  /** Rotation in degrees, flags 0 or 1. */
  ellipticalArcTo(
    rx: number,
    ry: number,
    rotation: number,
    largeArc: number,
    sweep: number,
    x: number,
    y: number,
  ): this {
    return this.addCommand({ type: 'A', values: [rx, ry, rotation, largeArc, sweep, x, y] })
  }

  closePath(): this {
    return this.addCommand({ type: 'Z' })
  }

  rect(x: number, y: number, width: number, height: number): this {
    return this.moveTo(x, y)
      .lineTo(x + width, y)
      .lineTo(x + width, y + height)
      .lineTo(x, y + height)
      .closePath()
  }

  roundRect(x: number, y: number, width: number, height: number, radius: number | readonly [number, number]): this {
    const [rx, ry] = typeof radius === 'number' ? [radius, radius] : radius
    drawRoundedRect(this, x, y, width, height, rx, ry)
    return this
  }

  circle(cx: number, cy: number, r: number): this {
    return this.ellipse(cx, cy, r, r)
  }

  ellipse(cx: number, cy: number, rx: number, ry: number): this {
    return this.moveTo(cx - rx, cy)
      .ellipticalArcTo(rx, ry, 0, 1, 1, cx + rx, cy)
      .ellipticalArcTo(rx, ry, 0, 1, 1, cx - rx, cy)
  }

  /** Replaces the stored arcs by cubic curves. */
  unArc(): this {
    this.commands = [...this.iterateCommands({ unArc: true })]
    return this
  }

  /** Maps the path; numbers are rounded to `fractionPrecision` decimals. */
  transform(matrix: Matrix2D, { fractionPrecision }: { fractionPrecision?: number } = {}): this {
    const unit = fractionPrecision !== undefined && fractionPrecision <= 15 ? 10 ** fractionPrecision : 0
    const { commands } = this
    this.commands = []
    for (const { type, values = [] } of commands) {
      const mapped = mapValues(type, values, matrix)
      if (unit) for (let i = 0; i < mapped.length; i++) mapped[i] = Math.round(mapped[i] * unit) / unit
      this.addCommand({ type, values: mapped })
    }
    return this
  }

  /** The stored commands; with `unArc` each arc comes as cubic curves. */
  *iterateCommands({ unArc }: PathDataOptions = this.options): Generator<PathCommand> {
    if (!unArc) {
      yield* this.commands
      return
    }
    const reader = new CommandReader()
    for (const command of this.commands) {
      const kind = reader.read(command.type, command.values)
      if (kind === 'A') yield* unArcCommands(reader)
      else yield command
      if (kind) reader.advance(kind)
    }
  }

  /** The contours, each beginning with its own move. */
  *iterateContours(options?: PathDataOptions): Generator<PathCommand[]> {
    let contour: PathCommand[] = []
    let start: readonly number[] = [0, 0]
    for (const command of this.iterateCommands(options)) {
      const { type, values = [] } = command
      if (type === 'M') {
        if (contour.length > 1) {
          yield contour
          contour = []
        }
        start = values
      } else if (contour.length === 0) {
        if (type === 'Z') continue
        // Drawing goes on where the closed contour began.
        contour.push({ type: 'M', values: start })
      }
      contour.push(command)
      if (type === 'Z') {
        yield contour
        contour = []
      }
    }
    if (contour.length > 1) yield contour
  }

  *iterateContoursAsPathData(options?: PathDataOptions): Generator<PathData> {
    for (const contour of this.iterateContours(options)) yield PathData.fromCommands(contour)
  }

  /** Walks the path, mapped by a matrix if one is given, into a sink; the walker answers for what it passed. */
  runOn(target: PathCommandWalker | { path: PathSink; unArc?: boolean }, matrix?: Matrix2D | null): PathCommandWalker {
    const walker = target instanceof PathCommandWalker ? target : new PathCommandWalker(target)
    for (const command of this.commands) {
      const { type, values = [] } = command
      walker.nextCommand(matrix ? { type, values: mapValues(type, values, matrix) } : command)
    }
    walker.doneCommand()
    return walker
  }

  /** The flattened path as one flat list [x0, y0, x1, y1, ...]. */
  getPoints(options?: CurveSegmentOptions): number[] {
    return this.flattenInto(new PathPointsSink(options)).points
  }

  /** One flat point list a contour; a closed one ends with its start point. */
  getContours(options?: CurveSegmentOptions): number[][] {
    return this.flattenInto(new ContourPointsSink(options)).contours.filter((points) => points.length > 2)
  }

  countPoints(options?: CurveSegmentOptions): number {
    return this.flattenInto(new PathPointsCounter(options)).pointsNum
  }

  toPathInfo(): PathInfo {
    return new PathInfo().run(this)
  }

  getApproximateBounds(): ApproximateBoundsSink {
    const sink = new ApproximateBoundsSink()
    this.runOn({ path: sink })
    return sink
  }

  toPathEditData(): PathEditData {
    return new PathEditData().fromPathData(this)
  }

  toString(options?: PathStringOptions): string {
    return new PathStringBuilder(options).appendBatch(this.commands).toString()
  }

  /** Under a tolerance arcs are cut as they are: cubic curves would be off by 0.03 % of the radius. */
  private flattenInto<T extends PathPointsSink | PathPointsCounter>(sink: T): T {
    this.runOn({ path: sink, unArc: !sink.curvePoints.settings.tolerance })
    return sink
  }

  /** Stores what the reader has just read. */
  private append(kind: PathCommandType | undefined): this {
    if (!kind) return this
    const { reader, commands } = this
    if (kind === 'A' && this.options.unArc) commands.push(...unArcCommands(reader))
    else commands.push({ type: kind, values: reader.values.slice(0, VALUE_COUNT[kind]) })
    reader.advance(kind)
    return this
  }
}

/** Maps the numbers of a stored command. */
function mapValues(type: string, values: readonly number[], matrix: Matrix2D): number[] {
  if (type === 'A') return transformArc(values, matrix)
  const { a, b, c, d, tx, ty } = matrix
  const mapped = new Array<number>(values.length)
  for (let i = 0; i < values.length; i += 2) {
    mapped[i] = a * values[i] + c * values[i + 1] + tx
    mapped[i + 1] = b * values[i] + d * values[i + 1] + ty
  }
  return mapped
}

/** The curves that stand for the arc just read. */
function unArcCommands(reader: CommandReader): PathCommand[] {
  const cubics = arcToCubics(reader.fromX, reader.fromY, reader.values)
  if (cubics.length === 0) return [{ type: 'L', values: reader.values.slice(5, 7) }]
  const commands: PathCommand[] = []
  for (let i = 0; i < cubics.length; i += 6) commands.push({ type: 'C', values: cubics.slice(i, i + 6) })
  return commands
}
