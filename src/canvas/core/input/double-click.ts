import type { Point } from '@/geometry'

/** Two presses within these times and this distance belong together. Fingers need room. */
export const DOUBLE_CLICK = { fastest: 50, slowest: 300, maxDistance: 20 }

/** Tells the second press of a double click. */
export class DoubleClickRecognizer {
  private last: (Point & { time: number }) | undefined

  press({ global: { x, y } }: { global: Point }, time = performance.now()): boolean {
    const { last } = this
    this.last = { x, y, time }
    if (!last) return false
    const gap = time - last.time
    const isNear = Math.hypot(x - last.x, y - last.y) < DOUBLE_CLICK.maxDistance
    return isNear && gap > DOUBLE_CLICK.fastest && gap < DOUBLE_CLICK.slowest
  }
}
