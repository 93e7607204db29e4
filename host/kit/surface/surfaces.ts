import { JobError } from '../manifest'

/** A place on a work piece, in millimetres. */
export interface SurfacePoint {
  x: number
  y: number
  z: number
}

/** Degrees against the bed. */
export type SlopedPoint = SurfacePoint & { a: number }

/** Columns of measured points; each holds its points from the first row to the last. */
export function readColumns(text: string, leastRows: number): SurfacePoint[][] {
  const columns = (JSON.parse(text) as (SurfacePoint[] | null)[]).filter((column) => column !== null)
  const rows = columns[0]?.length ?? 0
  const isWhole = columns.every(
    (column) => column.length === rows && column.every(({ x, y, z }) => [x, y, z].every(Number.isFinite)),
  )
  if (columns.length < 2 || rows < leastRows || !isWhole) throw new JobError('the surface is not measured as a whole')
  return columns
}

interface SurfaceRequest {
  measureJson: string
  /** Points of the grid along x and along y. */
  divX: number
  divY: number
  /** 0 for the roundest surface through the measured points, 1 for flat pieces between them. */
  tension: number
}

/** A fine grid through measured points, by x and then by y, as text. */
export function surfaceGrid({ measureJson, divX, divY, tension }: SurfaceRequest): string {
  if (!(divX >= 2 && divY >= 2)) throw new JobError('the grid has no size')
  const tight = Math.min(Math.max(Number(tension) || 0, 0), 1)
  const columns = readColumns(measureJson, 2).map((column) => refineCurve(column, divY, tight))
  const rows = Array.from({ length: divY }, (_, row) =>
    refineCurve(
      columns.map((column) => column[row]),
      divX,
      tight,
    ),
  )
  return JSON.stringify(withSlopes(Array.from({ length: divX }, (_, i) => rows.map((row) => row[i]))))
}

/** `count` points along a line through the given ones. */
function refineCurve(points: readonly SurfacePoint[], count: number, tension: number): SurfacePoint[] {
  const last = points.length - 1
  return Array.from({ length: count }, (_, i) => {
    const place = (i / (count - 1)) * last
    const from = Math.min(Math.floor(place), last - 1)
    const value = (key: keyof SurfacePoint) => {
      const b = points[from][key]
      const c = points[from + 1][key]
      // Beyond its ends the line goes straight on.
      const a = points[from - 1]?.[key] ?? 2 * b - c
      const d = points[from + 2]?.[key] ?? 2 * c - b
      return valueOnCurve(a, b, c, d, place - from, tension)
    }
    return { x: value('x'), y: value('y'), z: value('z') }
  })
}

function valueOnCurve(a: number, b: number, c: number, d: number, t: number, tension: number): number {
  const straight = b + t * (c - b)
  const round = b + (t / 2) * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)))
  return round + tension * (straight - round)
}

/** Adds how steep a grid is at each of its points. */
export function withSlopes(grid: readonly SurfacePoint[][]): SlopedPoint[][] {
  const way = (from: SurfacePoint, to: SurfacePoint) => [to.x - from.x, to.y - from.y, to.z - from.z]
  return grid.map((line, i) =>
    line.map((point, j) => {
      const [ux, uy, uz] = way((grid[i - 1] ?? line)[j], (grid[i + 1] ?? line)[j])
      const [vx, vy, vz] = way(line[j - 1] ?? point, line[j + 1] ?? point)
      const upright = Math.abs(ux * vy - uy * vx)
      const a = (Math.atan2(Math.hypot(uy * vz - uz * vy, uz * vx - ux * vz), upright) * 180) / Math.PI
      return { ...point, a }
    }),
  )
}
