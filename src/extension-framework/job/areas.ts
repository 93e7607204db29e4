import type { DIRECTION } from '@/common/enums'
import type { Area } from '../machine/model'

export type Side = (typeof DIRECTION)['LEFT' | 'TOP' | 'RIGHT' | 'BOTTOM']

/** Less than a hundredth of a millimetre beyond an edge is rounding, not a fault. */
const TOLERANCE = 0.0099

/** Whether the machine reaches all of a box, be it burnt or framed. */
export function isInside(
  { left, top, right, bottom }: Record<Side, number>,
  { startX = 0, startY = 0, width, height, endX, endY, endlessSides = [] }: Area,
): boolean {
  const excess: Record<Side, number> = {
    left: startX - left,
    top: startY - top,
    right: right - (endX || width),
    bottom: bottom - (endY || height),
  }
  return Object.entries(excess).every(([side, by]) => by < TOLERANCE || endlessSides.includes(side as Side))
}
