import type { Point, Size } from '@/geometry'
import type { TextCurve } from '../../scene/text/curve'

const LARGEST_OFFSET = 200
/** Pixels: smaller texts have no room for the knob that bends them. */
const SMALLEST_TEXT = 14

export const hasRoomToBend = ({ width, height }: Size): boolean => Math.min(width, height) >= SMALLEST_TEXT

interface Padding {
  top: number
  right: number
  bottom: number
  left: number
}

/** The point of a text's arc that lies so far beside its middle; the text keeps its shape with it. */
export function bendAlong(
  { curveDir, curveRadius = 0 }: Pick<TextCurve, 'curveDir' | 'curveRadius'>,
  x: number,
): Point {
  if (!curveDir) return { x, y: 0 }
  const radius = Math.abs(curveRadius)
  const side = Math.min(Math.max(x, -radius), radius)
  return { x: side, y: curveDir * (radius - Math.sqrt(radius * radius - side * side)) }
}

/** Whether a point can't be reached on the screen, or lies too far beside its text. */
export function isFarOff(beside: Point, { x, y }: Point, view: Size, padding: Padding): boolean {
  const isOutside =
    x < padding.left || y < padding.top || x > view.width - padding.right || y > view.height - padding.bottom
  return isOutside || Math.max(beside.x, beside.y) > LARGEST_OFFSET
}
