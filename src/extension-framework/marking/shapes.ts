import { isEqual, uniqWith } from 'es-toolkit'
import { addPointToBounds, boundsToRectangle, emptyBounds, PathData, type Point } from '@/geometry'
import { isPad } from '@/kit'

export type ShapeType = 'RECT' | 'CIRCLE' | 'POLYGON' | 'LINE'

/** Shape that the user has marked on the material, in millimetres of the work area. */
export interface MarkedShape {
  readonly type: ShapeType
  /** The points as they were marked; a polygon ends where it began. */
  readonly points: readonly Point[]
}

interface ShapeKind {
  /** Points that it needs, and takes. */
  readonly least: number
  readonly most: number
  /** Message keys. */
  readonly label: string
  readonly tips: readonly string[]
}

export const SHAPE_KINDS: Readonly<Record<ShapeType, ShapeKind>> = {
  RECT: { least: 2, most: 2, label: 'device.bz1.rectangle', tips: ['device.bz1.rectangle_tip'] },
  CIRCLE: { least: 3, most: 3, label: 'device.bz1.circle', tips: ['device.bz1.circle_points3'] },
  POLYGON: {
    least: 3,
    most: 50,
    label: 'device.bz1.polygon',
    tips: ['device.bz1.polygon_tip1', 'device.bz1.polygon_tip2'],
  },
  LINE: { least: 2, most: 2, label: 'device.bz1.line', tips: ['device.bz1.line_tip'] },
}

/** Points that a shape takes here: pads have room for any number of corners. */
export const mostPoints = (type: ShapeType): number =>
  type === 'POLYGON' && isPad() ? Infinity : SHAPE_KINDS[type].most

/** Marks lie on a grid of 0.1 mm: what is flatter than this is a rounding error. */
const FLAT = 0.005

/** Nothing when the points lie on one line. */
function circleThrough([a, b, c]: readonly Point[]) {
  const u = { x: b.x - a.x, y: b.y - a.y }
  const v = { x: c.x - a.x, y: c.y - a.y }
  const area = u.x * v.y - u.y * v.x
  if (Math.abs(area) < FLAT) return undefined
  const uu = u.x ** 2 + u.y ** 2
  const vv = v.x ** 2 + v.y ** 2
  const x = (v.y * uu - u.y * vv) / (2 * area)
  const y = (u.x * vv - v.x * uu) / (2 * area)
  return { x: a.x + x, y: a.y + y, radius: Math.hypot(x, y) }
}

/** An SVG path; the points may still be too few. */
export function outlineOf({ type, points }: MarkedShape): string {
  const path = new PathData()
  if (type === 'CIRCLE') {
    const circle = points.length === 3 && circleThrough(points)
    if (circle) path.circle(circle.x, circle.y, circle.radius).closePath()
  } else if (type === 'RECT' && points.length) {
    const box = boundsToRectangle(points.reduce((bounds, { x, y }) => addPointToBounds(bounds, x, y), emptyBounds()))
    path.rect(box.x, box.y, box.width, box.height)
  } else points.forEach(({ x, y }, index) => (index ? path.lineTo(x, y) : path.moveTo(x, y)))
  return path.toString()
}

/** Why the points make no such shape: a message key. */
export function refusalOf({ type, points }: MarkedShape): string | undefined {
  if (uniqWith(points, isEqual).length < SHAPE_KINDS[type].least) return 'device.bz1.not_enough_points'
  return type === 'CIRCLE' && !circleThrough(points) ? 'device.bz1.same_line_points3' : undefined
}
