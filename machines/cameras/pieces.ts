import type { Point } from '@/geometry/points'
import { CELL_MICROMETRES, type CellBox } from '../motion/burn-picture'

/** Edge of something that lies on a bed, in millimetres. */
export type Outline = readonly Point[]

/** Darkness of the bed beside the pieces, 0 to 255. */
const BED = 120
const CORNER_STEPS = 8

/** A box with round corners. */
export function roundedBox(x: number, y: number, width: number, height: number, radius: number): Outline {
  const corners = [
    [x + width - radius, y + radius],
    [x + width - radius, y + height - radius],
    [x + radius, y + height - radius],
    [x + radius, y + radius],
  ]
  return corners.flatMap(([cx, cy], corner) =>
    Array.from({ length: radius ? CORNER_STEPS + 1 : 1 }, (_, step) => {
      const angle = ((corner - 1 + step / CORNER_STEPS) * Math.PI) / 2
      return { x: cx + radius * Math.cos(angle), y: cy + radius * Math.sin(angle) }
    }),
  )
}

/** Where a row crosses the edge, from left to right: what lies between two of them in turn is inside. */
function crossings(outline: Outline, y: number): number[] {
  const found: number[] = []
  outline.forEach((to, i) => {
    const from = outline.at(i - 1)!
    if (from.y > y !== to.y > y) found.push(from.x + ((y - from.y) / (to.y - from.y)) * (to.x - from.x))
  })
  return found.sort((a, b) => a - b)
}

export const isInside = (outline: Outline, { x, y }: Point): boolean =>
  crossings(outline, y).filter((place) => place < x).length % 2 === 1

/** The bed as it is seen: what is burnt is black. */
export function drawBed(burnt: Uint8Array, box: CellBox, pieces: readonly Outline[]): Uint8Array {
  if (!pieces.length) return burnt
  const side = CELL_MICROMETRES / 1000
  const row = box.right - box.left
  const seen = new Uint8Array(burnt.length).fill(BED)
  for (const piece of pieces) {
    const heights = piece.map(({ y }) => y / side)
    const top = Math.max(Math.round(Math.min(...heights)), box.top)
    const bottom = Math.min(Math.round(Math.max(...heights)), box.bottom)
    for (let line = top; line < bottom; line++) {
      const edges = crossings(piece, (line + 0.5) * side)
      const start = (line - box.top) * row
      const column = (edge: number) => Math.min(Math.max(Math.round(edge / side) - box.left, 0), row)
      for (let i = 1; i < edges.length; i += 2) seen.fill(0, start + column(edges[i - 1]), start + column(edges[i]))
    }
  }
  for (let i = 0; i < seen.length; i++) if (burnt[i] > seen[i]) seen[i] = burnt[i]
  return seen
}
