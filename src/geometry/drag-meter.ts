import { slipOf } from '@/common/slip'
import { pointDistance, subtractPoints, type Point } from './points'

/** An event of the canvas, or of any other part of the page. */
interface PointerPlace extends Readonly<Point> {
  readonly pointerType: string
  readonly isOneOfSeveral?: boolean
}

/** Measures how far a pressed pointer drags. */
export class DragMeter {
  /** The pointer has gone further than one that only taps. */
  hasBegun = false
  private readonly pressed: Point
  private from: Point

  constructor({ x, y }: PointerPlace) {
    this.pressed = this.from = { x, y }
  }

  /** The way since the drag has begun, in pixels; nothing before that, and nothing for one of several fingers, which zoom. */
  measure(event: PointerPlace): Point | undefined {
    if (event.isOneOfSeveral) return undefined
    const at = { x: event.x, y: event.y }
    this.hasBegun ||= pointDistance(this.pressed, at) > slipOf(event.pointerType)
    if (this.hasBegun) return subtractPoints(at, this.from)
    // A slow drag begins without a jump, as small changes need it. The whole way of a quick one may come as one move.
    this.from = at
    return undefined
  }
}
