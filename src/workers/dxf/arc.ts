import { pointDistance, type Point } from '@/geometry/points'

/** What an arc command needs besides its end. */
export interface ArcShape {
  rx: number
  ry: number
  /** Degrees. */
  rotation: number
  large: 0 | 1
  sweep: 0 | 1
}

/** The arc between two points whose bulge is the tangent of a quarter of its angle, positive to the left. */
export function bulgeArc(from: Point, to: Point, bulge: number): ArcShape {
  const radius = Math.abs(pointDistance(from, to) / 2 / Math.sin(2 * Math.atan(bulge)))
  return { rx: radius, ry: radius, rotation: 0, large: Math.abs(bulge) > 1 ? 1 : 0, sweep: bulge > 0 ? 1 : 0 }
}
