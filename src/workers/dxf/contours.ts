import type { PathData } from '@/geometry/path/path-data'
import { pointDistance, type Point } from '@/geometry/points'

/** Scripts write sides that are straight with a bulge of next to nothing: the arc's radius would be endless. */
const LEAST_BULGE = 1e-6

/** Goes on to a point. The bulge is the tangent of a quarter of the arc's angle, positive to the left. */
function drawBulge(path: PathData, from: Point, to: Point, bulge = 0): void {
  const radius = Math.abs(pointDistance(from, to) / 2 / Math.sin(2 * Math.atan(bulge)))
  if (!(Math.abs(bulge) >= LEAST_BULGE) || !radius) path.lineTo(to.x, to.y)
  else path.ellipticalArcTo(radius, radius, 0, Math.abs(bulge) > 1 ? 1 : 0, bulge > 0 ? 1 : 0, to.x, to.y)
}

export interface Corner extends Point {
  /** Bend of the way to the next one: the tangent of a quarter of the arc's angle. */
  bulge?: number
}

export function drawCorners(path: PathData, corners: readonly Corner[], isClosed: boolean): void {
  if (!corners.length) return
  path.moveTo(corners[0].x, corners[0].y)
  for (let i = 1; i < corners.length; i++) drawBulge(path, corners[i - 1], corners[i], corners[i - 1].bulge)
  if (!isClosed) return
  const last = corners[corners.length - 1]
  if (last.bulge) drawBulge(path, last, corners[0], last.bulge)
  path.closePath()
}

interface Turn {
  centre: Point
  /** The way from the centre to where the angles begin. */
  axis: Point
  /** The other half axis as a share of this one, which lies to the left, or to the right below zero. */
  ratio: number
  /** Radians; the way is the one with growing angles. */
  from: number
  to: number
}

const ROUND = 2 * Math.PI
/** Files round their angles: 6.2832 is a whole turn. */
const ROUNDING = 1e-4

/** An arc of a circle or an ellipse in two halves: a whole turn would end where it begins. */
export function drawTurn(path: PathData, { centre, axis, ratio, from, to }: Turn): void {
  const length = (((to - from) % ROUND) + ROUND) % ROUND
  // A flat arc across the angle 0 goes back by almost as much.
  const isWhole = Math.abs(to - from - ROUND) < ROUNDING || length < 1e-6
  const way = isWhole ? ROUND : length
  const placeAt = (angle: number): [x: number, y: number] => {
    const along = Math.cos(angle)
    const across = Math.sin(angle) * ratio
    return [centre.x + along * axis.x - across * axis.y, centre.y + along * axis.y + across * axis.x]
  }
  const radius = Math.hypot(axis.x, axis.y)
  const rotation = (Math.atan2(axis.y, axis.x) * 180) / Math.PI
  const sweep = ratio > 0 ? 1 : 0
  path.moveTo(...placeAt(from))
  for (const share of [0.5, 1])
    path.ellipticalArcTo(radius, radius * Math.abs(ratio), rotation, 0, sweep, ...placeAt(from + share * way))
}
