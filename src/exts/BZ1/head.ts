import { isCurved, LOCATE_MODE, surfaceOf, type Page } from '@lathmere/framework'
import type { Bz1Info } from './info'

export interface Point {
  x: number
  y: number
}

/** The cross comes from beside: from the beam to it on material in focus, and `depth` millimetres lower. */
export interface PointerWay {
  readonly bottom: Readonly<Point>
  readonly top: Readonly<Point>
  readonly depth: number
}

/** The cross's way on a machine that was not calibrated. */
const STRAIGHT: PointerWay = { bottom: { x: 0, y: 21.8 }, top: { x: 0, y: 21.8 }, depth: 55 }

type Pointer = Pick<Bz1Info, 'gMode' | 'crossWay'>

export const showsCross = ({ gMode }: Pick<Bz1Info, 'gMode'>): boolean => gMode === LOCATE_MODE.RED_CROSS

/**
 * From the head to what the user places a job by. The distance is that by which the head has to sink until the material
 * is in focus, half the way when nobody has measured it. The weak beam falls where the head is.
 */
export function pointerOffset(info: Pointer, distance?: number | null): Point {
  if (!showsCross(info)) return { x: 0, y: 0 }
  const { bottom, top, depth } = info.crossWay ?? STRAIGHT
  const share = (distance ?? depth / 2) / depth
  return { x: bottom.x + (top.x - bottom.x) * share, y: bottom.y + (top.y - bottom.y) * share }
}

/** Distance that the head would have to sink over a page's work (mm); over a surface, where its measuring began. */
export function distanceOf(info: Bz1Info, page: Page): number | undefined {
  const height = surfaceOf(info, page)?.points[0].place?.z
  return height === undefined ? (page.form.focalLength ?? undefined) : -height
}

/** Distance by which the head was moved, and not only touched (mm). */
const MOVED = 0.2

export const wasMoved = (from: Readonly<Point>, to: Readonly<Point>): boolean =>
  Math.hypot(to.x - from.x, to.y - from.y) > MOVED

/** How the user points at something. As long as the head rests where the machine has left it, he hasn't done so anew. */
export function pointingOf(info: Bz1Info): Pick<Bz1Info, 'place' | 'gMode'> {
  const { place, lastPointing } = info
  return lastPointing?.leftAt.some((y) => Math.abs(y - place.y) <= MOVED) ? lastPointing : info
}

/** While a frame is shown, the head has sunk until the material is in focus; over a surface it stays up. */
export const frameOffset = (info: Bz1Info, page: Page): Point =>
  pointerOffset(info, isCurved(page.mode) ? distanceOf(info, page) : 0)

/** Place that the pointer shows while the head is at another one, and `z` millimetres lower than it can be. */
export function pointedBy(
  info: Pointer,
  { x, y, z = 0 }: Readonly<Point> & { z?: number },
  distance?: number | null,
): Point {
  const offset = pointerOffset(info, distance == null ? distance : distance - z)
  return { x: x + offset.x, y: y + offset.y }
}

/** Place at which the user has pointed last, wherever the machine has left the head since. */
export function lastPointedAt(info: Bz1Info, distance?: number | null): Point {
  const { place, gMode } = pointingOf(info)
  return pointedBy({ ...info, gMode }, place, distance)
}

/** Place of the head at which the pointer shows this one. */
export function headFor(info: Pointer, { x, y }: Readonly<Point>, distance?: number | null): Point {
  const offset = pointerOffset(info, distance)
  return { x: x - offset.x, y: y - offset.y }
}
