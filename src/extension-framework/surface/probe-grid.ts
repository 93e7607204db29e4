import { clamp } from 'es-toolkit'
import type { Point, Rect, Size } from '@/geometry'

/** A place on the work, in millimetres on the bed. */
export interface SurfacePoint extends Point {
  readonly z: number
}

export interface ProbePoint {
  readonly column: number
  readonly row: number
  /** Place to which the head is driven to measure it. */
  readonly head: Point
  /** Place that was measured there, with its height. */
  readonly place?: SurfacePoint
}

/** A corner that the user has marked, and where the head has to be to measure it. */
export interface Corner {
  readonly head: Point
  readonly place: SurfacePoint
}

export interface GridSize {
  readonly columns: number
  readonly rows: number
}

/** Millimetres between points that are recommended, and the shortest side of an area. */
const PITCH = 10
const SHORTEST = 10
/** Precision with which a user marks a corner (mm). */
const TOLERANCE = 0.2
export const FEWEST_POINTS = 3

/** The area between two opposite corners, in whatever order they were marked. */
export const rectBetween = (a: Point, b: Point): Rect => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
})

export const isShort = (side: number): boolean => side < SHORTEST - TOLERANCE

/** `spare`: so many more columns and rows than the area needs. */
export function recommendedGrid({ width, height }: Size, most: GridSize, spare = 0): GridSize {
  const count = (side: number, limit: number) => clamp(Math.ceil(side / PITCH) + spare, FEWEST_POINTS, limit)
  return { columns: count(width, most.columns), rows: count(height, most.rows) }
}

/** Row by row, there and back, so that the head never jumps across the area. */
export function probeGrid({ x, y, width, height }: Rect, { columns, rows }: GridSize): ProbePoint[] {
  return Array.from({ length: columns * rows }, (_, index) => {
    const row = Math.floor(index / columns)
    const column = row % 2 ? columns - 1 - (index % columns) : index % columns
    const head = { x: x + (width * column) / (columns - 1), y: y + (height * row) / (rows - 1) }
    return { column, row, head }
  })
}

export const sizeOf = (points: readonly ProbePoint[]): GridSize => ({
  columns: Math.max(...points.map(({ column }) => column)) + 1,
  rows: Math.max(...points.map(({ row }) => row)) + 1,
})

/** The measured points by column and row, as the kit takes them. */
export function columnsText(points: readonly ProbePoint[]): string {
  const columns: unknown[][] = []
  for (const { column, row, place } of points) (columns[column] ??= [])[row] = place
  return JSON.stringify(columns)
}
