import { HEAD } from '../config'
import type { Point } from '../info'
import { CLOSE_UP } from '../markers'

/** Pixels for a millimetre in the straight photos of the bed, and in those of the head. */
export const OVERVIEW_SCALE = 4
const CLOSE_UP_SCALE = 20

/** A box by its left, top, right and bottom. */
export type Box = readonly [number, number, number, number]

export const scaleBox = ([left, top, right, bottom]: Box, factor: number): Box => [
  left * factor,
  top * factor,
  right * factor,
  bottom * factor,
]
export const moveBox = ([left, top, right, bottom]: Box, { x, y }: Point): Box => [
  left + x,
  top + y,
  right + x,
  bottom + y,
]

export const isWithin = ([left, top, right, bottom]: Box, around: Box): boolean =>
  left >= around[0] && top >= around[1] && right <= around[2] && bottom <= around[3]

/** Close-ups that together show a part of the bed. Places are in millimetres of it, by the pictures' first corners. */
export interface Tiles extends Point {
  readonly columns: number
  readonly rows: number
  readonly width: number
  readonly height: number
}

/** Distance from one close-up to the next (mm): what lies at the edge of one is whole on the other. */
export const STEP = { x: 80, y: 70 }
/** Margin around the pieces (mm). */
const SEAM = 50 / OVERVIEW_SCALE
/** Margin around the piece that the others are like (mm). */
const MARGIN = 2

/** The close-ups of the part in which the pieces lie, as far as the head sees it. */
export function tilesOver(pieces: Box, reach: Box): Tiles {
  const [left, top, right, bottom] = pieces
  const x = Math.max(left - SEAM, reach[0])
  // The head stands no lower; from there it sees the rest.
  const lowest = HEAD.reach.y - CLOSE_UP.height / 2 + HEAD.camera.y
  const y = Math.min(Math.max(top - SEAM, reach[1]), lowest)
  const width = Math.min(right + SEAM, reach[2]) - x
  const height = Math.min(bottom + SEAM, reach[3]) - y
  const rows = Math.min(Math.ceil(height / STEP.y), 1 + Math.floor((lowest - y) / STEP.y))
  return { x, y, width, height, columns: Math.ceil(width / STEP.x), rows }
}

/** The corners of the tiles, row by row. */
export const cornersOf = ({ x, y, columns, rows }: Tiles): Point[][] =>
  Array.from({ length: rows }, (_, row) =>
    Array.from({ length: columns }, (_, column) => ({ x: x + column * STEP.x, y: y + row * STEP.y })),
  )

/** Size of the stitched picture against the close-ups: a large one would take the phone too long. */
export function stitchedRatio({ columns, rows }: Tiles, isInCloud: boolean): number {
  if (isInCloud) return 0.5
  return Math.max(columns, rows) > 5 ? 0.2 : 0.4
}

/** Pixels of the stitched picture. */
export function onStitched({ x: left, y: top }: Point, ratio: number) {
  const scale = CLOSE_UP_SCALE * ratio
  return {
    pixelOf: ({ x, y }: Point): [number, number] => [(x - left) * scale, (y - top) * scale],
    placeOf: ([x, y]: readonly number[]): Point => ({ x: x / scale + left, y: y / scale + top }),
    boxAround: ([x1, y1, x2, y2]: Box): Box => [
      (Math.floor(x1 - left) - MARGIN) * scale,
      (Math.floor(y1 - top) - MARGIN) * scale,
      (Math.ceil(x2 - left) + MARGIN) * scale,
      (Math.ceil(y2 - top) + MARGIN) * scale,
    ],
  }
}
