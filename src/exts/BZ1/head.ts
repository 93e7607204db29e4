import { LOCATE_MODE } from '@lathmere/framework'
import type { Bz1Info } from './info'

export interface Point {
  x: number
  y: number
}

/** From the beam to the red cross of a machine that was not calibrated, in millimetres. */
export const CROSS: Readonly<Point> = { x: 0, y: 21.8 }

/** The cross comes from beside: from the beam to it on material that is in focus, and `depth` millimetres lower. */
export interface PointerWay {
  readonly bottom: Readonly<Point>
  readonly top: Readonly<Point>
  readonly depth: number
}

/** By how far the head has to sink until the material is in focus; half the way when nobody has measured it. */
export function crossAt({ bottom, top, depth }: PointerWay, distance = depth / 2): Point {
  const between = (from: number, to: number) => from + ((to - from) * distance) / depth
  return { x: between(bottom.x, top.x), y: between(bottom.y, top.y) }
}

type Pointer = Pick<Bz1Info, 'gMode' | 'cross'>

export const showsCross = ({ gMode }: Pick<Bz1Info, 'gMode'>): boolean => gMode === LOCATE_MODE.RED_CROSS

/** From the head to what the user places a job by: the weak beam falls where the head is. */
export const pointerOffset = (info: Pointer): Readonly<Point> => (showsCross(info) ? info.cross : { x: 0, y: 0 })

/** The same while a frame is traced, with the material in focus. */
export const frameOffset = (info: Pick<Bz1Info, 'gMode' | 'crossWay'>): Readonly<Point> =>
  showsCross(info) ? (info.crossWay?.bottom ?? CROSS) : { x: 0, y: 0 }

/** What the pointer shows while the head is at a place. */
export function pointedBy(info: Pointer, { x, y }: Readonly<Point>): Point {
  const offset = pointerOffset(info)
  return { x: x + offset.x, y: y + offset.y }
}

/** Where the head has to be for the pointer to show a place. */
export function headFor(info: Pointer, { x, y }: Readonly<Point>): Point {
  const offset = pointerOffset(info)
  return { x: x - offset.x, y: y - offset.y }
}
