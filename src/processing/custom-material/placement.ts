import { clamp } from 'es-toolkit'

export interface Bed {
  width: number
  height: number
}
/** Place of the test card, from the top left corner of the bed (mm). */
export interface Square {
  x: number
  y: number
  size: number
}
export type Corner = 'left-top' | 'right-top' | 'left-bottom' | 'right-bottom'

export const MIN_SIZE = 25
const DEFAULT_SIZE = 90

export const largestSize = ({ width, height }: Bed): number => Math.floor(0.9 * Math.min(width, height))

export const moveTo = ({ size }: Square, bed: Bed, x: number, y: number): Square => ({
  x: clamp(x, 0, bed.width - size),
  y: clamp(y, 0, bed.height - size),
  size,
})

export const inMiddle = (bed: Bed): Square => ({
  x: (bed.width - DEFAULT_SIZE) / 2,
  y: (bed.height - DEFAULT_SIZE) / 2,
  size: DEFAULT_SIZE,
})

/** The top left corner stays, unless the square would leave the bed. */
export const resizeSquare = (square: Square, bed: Bed, size: number): Square =>
  moveTo({ ...square, size: clamp(size, MIN_SIZE, largestSize(bed)) }, bed, square.x, square.y)

/** Draws at a corner; the opposite one stays. */
export function pullCorner({ x, y, size }: Square, bed: Bed, corner: Corner, dx: number, dy: number): Square {
  const isLeft = corner.startsWith('left')
  const isTop = corner.endsWith('top')
  const growth = {
    'left-top': -Math.max(dx, dy),
    'right-top': dx,
    'left-bottom': dy,
    'right-bottom': Math.max(dx, dy),
  }[corner]
  const right = x + size
  const bottom = y + size
  const room = Math.min(isLeft ? right : bed.width - x, isTop ? bottom : bed.height - y, largestSize(bed))
  const next = clamp(size + growth, MIN_SIZE, Math.max(room, MIN_SIZE))
  return { x: isLeft ? right - next : x, y: isTop ? bottom - next : y, size: next }
}
