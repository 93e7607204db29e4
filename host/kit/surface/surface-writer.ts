import type { TransformRow } from '@/common/transform-row'
import type { GcodeWriter } from '../gcode-writer'
import type { FurtherAxes, MotionSink } from '../motion-sink'

/** Position of the axes while the beam meets a place on a work piece; micrometres, or thousandths of the axis. */
export interface Stand {
  /** The design's second axis. */
  second: number
  further: FurtherAxes & { Z: number }
}

/** Work that is not flat. */
export interface WorkPiece {
  /** Position of the axes for a place of the flat design, in micrometres on the machine. */
  standAt(x: number, y: number): Stand
  /** Micrometres on the work for a thousandth of the second axis. */
  unit: number
  /** Mapping from the axes back to the design, where the job's own rows don't tell it. */
  transform?: TransformRow[]
}

/** Largest distance between a straight piece of the way and the work (µm). A hundredth more is lost to rounding. */
const TOLERANCE = 40
/** Distance between two checks of the way (µm). */
const STEP = 200

type Stop = Stand & { x: number; y: number }

/** Lets the head follow the work: cuts flat motion into pieces that are straight enough, and hands them on. */
export class SurfaceWriter implements MotionSink {
  readonly transform?: TransformRow[]
  private last?: Stop

  constructor(
    private readonly writer: GcodeWriter,
    private readonly piece: WorkPiece,
  ) {
    this.transform = piece.transform
  }

  get position(): [number, number] {
    return this.last ? [this.last.x, this.last.y] : [0, 0]
  }

  travel(x: number, y: number): void {
    if (this.last) return this.follow(x, y, (to) => this.writer.travel(to.x, to.second, to.further))
    // Nobody knows what lies on the way to the first place: the head stays up until it is there.
    this.last = this.stopAt(x, y)
    const { Z, ...beside } = this.last.further
    this.writer.travel(x, this.last.second, beside)
    this.writer.set({ Z })
  }

  burn(x: number, y: number, power: number, feed: number): void {
    this.follow(x, y, (to) => this.writer.burn(to.x, to.second, power, feed, to.further))
  }

  laserOff(): void {
    this.writer.laserOff()
  }

  private follow(x: number, y: number, go: (to: Stop) => void): void {
    const to = this.stopAt(x, y)
    if (this.last) this.cut(this.last, to, go)
    go(to)
    this.last = to
  }

  /** Stops on the way wherever a straight move would leave the work, first where it would be farthest off. */
  private cut(from: Stop, to: Stop, go: (to: Stop) => void): void {
    const dx = to.x - from.x
    const dy = to.y - from.y
    const steps = Math.ceil(Math.hypot(dx, dy) / STEP)
    let most = TOLERANCE
    let farthest: Stop | undefined
    for (let step = 1; step < steps; step++) {
      const share = step / steps
      const stop = this.stopAt(from.x + Math.round(dx * share), from.y + Math.round(dy * share))
      const off = this.distance(from, to, share, stop)
      if (off <= most) continue
      most = off
      farthest = stop
    }
    if (!farthest) return
    this.cut(from, farthest, go)
    go(farthest)
    this.cut(farthest, to, go)
  }

  private distance(from: Stop, to: Stop, share: number, stop: Stop): number {
    const between = (a = 0, b = 0, c = 0) => Math.abs(a + (b - a) * share - c)
    return Math.max(
      between(from.second, to.second, stop.second) * this.piece.unit,
      between(from.further.Z, to.further.Z, stop.further.Z),
      between(from.further.Y, to.further.Y, stop.further.Y),
    )
  }

  private stopAt(x: number, y: number): Stop {
    return { x, y, ...this.piece.standAt(x, y) }
  }
}
