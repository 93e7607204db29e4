import type { CanvasMark } from '@/common/canvas-marks'
import { rectPath } from '../job/svg-text'

/** Printing screens: the large one and the small one. */
export const MESH_SIZE = { MESH_SIZE_BIG: 0, MESH_SIZE_SMALL: 1 } as const

/** The part of each screen that prints, in millimetres. */
export const PRINTED_SIZE: Readonly<Record<number, { width: number; height: number }>> = {
  [MESH_SIZE.MESH_SIZE_BIG]: { width: 356.4, height: 272.1 },
  [MESH_SIZE.MESH_SIZE_SMALL]: { width: 254.8, height: 208.6 },
}

const COLOR = 0x28be44
const CROSS = { path: 'M8 0H16V8H24V16H16V24H8V16H0V8H8Z', color: COLOR, alpha: 0.3, size: 12 }

/** The part of a printing screen that prints, and its middle. */
export function printFrame(
  { x, y }: { x: number; y: number },
  { width, height }: { width: number; height: number },
): readonly CanvasMark[] {
  return [
    { kind: 'shape', path: rectPath({ x, y, width, height }), color: COLOR, isOutline: true },
    { ...CROSS, kind: 'sign', x: Math.round(x + width / 2), y: Math.round(y + height / 2) },
  ]
}
