/*
 * Turns displays into path text: those of type PATH have their own path data moved into canvas
 * units by a matrix, the others use contours already given there.
 */
import type { Point } from '@/geometry/points'
import { PathData } from '@/geometry/path/path-data'
import { pointsToPathString } from '@/geometry/path/path-string'

export interface OutlinedDisplay {
  type: string
  dPath?: string
  pivot: Point
  scale: Point
  skew: Point
  x: number
  y: number
  /** Degrees. */
  angle: number
  /** Contours of displays that hold no path text, in canvas units. */
  realPointList?: Point[][]
}

/** The shapes of displays as one path text in canvas units. */
export function displaysToPath(displays: OutlinedDisplay[]): string {
  return displays.map(displayToPath).join('')
}

function displayToPath({
  type,
  dPath = '',
  realPointList = [],
  pivot,
  scale,
  skew,
  x,
  y,
  angle,
}: OutlinedDisplay): string {
  if (type !== 'PATH') return pointsToPathString(realPointList, { digits: Infinity })
  const turn = (angle * Math.PI) / 180
  const a = Math.cos(turn + skew.y) * scale.x
  const b = Math.sin(turn + skew.y) * scale.x
  const c = -Math.sin(turn - skew.x) * scale.y
  const d = Math.cos(turn - skew.x) * scale.y
  // The shift puts the pivot, not the origin, on (x, y). Without turn or skew, a scale of 2, a
  // pivot at (5, 0) and x = 100 give tx = 100 - 10 = 90.
  const matrix = { a, b, c, d, tx: x - (pivot.x * a + pivot.y * c), ty: y - (pivot.x * b + pivot.y * d) }
  return new PathData().addString(dPath).transform(matrix, { fractionPrecision: 5 }).toString()
}
