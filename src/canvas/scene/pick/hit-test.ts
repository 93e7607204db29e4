import type { Container } from 'pixi.js'
import { invertMatrix, mapPoint, type Point } from '@/geometry'
import { worldMatrix } from '../../renderer'

interface HitTestOptions {
  /** The scale of the viewport. */
  scale?: number
  /** Distance from a line at which a tap still hits it (px of the screen). */
  touchTor?: number
}

/** A display that may know best itself what hits it. */
type HitTestedDisplay = Container & {
  hitTest?(point: Point, options?: HitTestOptions): boolean
  containsPoint?(point: Point): boolean
}

/** The displays under a point of the container, in the order given. */
export function hitTestDisplaysAtPoint<T extends HitTestedDisplay>(
  point: Point,
  displays: readonly T[],
  container: Container,
  options?: HitTestOptions,
): T[] {
  const { x, y } = mapPoint(worldMatrix(container), point.x, point.y)
  return displays.filter((display) => {
    const local = mapPoint(invertMatrix(worldMatrix(display)), x, y)
    if (display.hitTest) return display.hitTest(local, options)
    if (display.hitArea) return display.hitArea.contains(local.x, local.y)
    return display.containsPoint?.(local) ?? false
  })
}
