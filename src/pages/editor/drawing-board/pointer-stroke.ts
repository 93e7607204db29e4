import type { Point } from '@/geometry'

export interface Sample extends Point {
  /** Milliseconds. */
  time: number
}

/** A piece of a stroke, bent towards a point beside it. */
export interface Curve {
  from: Point
  bend: Point
  to: Point
}

/** Pixels, and pixels in a millisecond: a resting hand trembles by less. */
const LEAST_WAY = 3
const LEAST_SPEED = 0.5

const middleOf = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** Turns the places of a pointer into a smooth line, which runs from one middle between two places to the next. */
export class PointerStroke {
  private from: Point
  private kept: Sample
  private last: Sample

  constructor(start: Sample) {
    this.from = this.kept = this.last = start
  }

  /** Takes a move, and answers the curve that it adds; nothing while the pointer hardly moves. */
  moveTo(place: Sample): Curve | undefined {
    const { from, kept } = this
    this.last = place
    const way = Math.hypot(place.x - kept.x, place.y - kept.y)
    if (way <= LEAST_WAY && way <= LEAST_SPEED * (place.time - kept.time)) return undefined
    this.kept = place
    this.from = middleOf(kept, place)
    return { from, bend: kept, to: this.from }
  }

  /** What is left up to the place where the pointer was lifted. Browsers draw no dot for a line without length. */
  end(): Curve {
    const { x, y } = this.last
    return { from: this.from, bend: this.kept, to: { x: x + 0.01, y } }
  }
}
