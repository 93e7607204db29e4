import { CELL, type CellBox } from '../motion/burn-picture'

/** Something flat on the bed: millimetres, with round corners. */
export interface Piece {
  x: number
  y: number
  width: number
  height: number
  radius: number
}

/** A cylinder lies along X; here is its highest line. */
export const CYLINDER_TOP = 120

/** What can be laid in. A sheet covers the whole bed. */
export const PIECES: Record<string, Piece[]> = {
  tags: [
    { x: 60, y: 45, width: 90, height: 55, radius: 8 },
    { x: 230, y: 70, width: 70, height: 70, radius: 35 },
    { x: 110, y: 170, width: 60, height: 60, radius: 0 },
  ],
  cylinder: [{ x: 70, y: CYLINDER_TOP - 25, width: 240, height: 50, radius: 3 }],
  sheet: [],
}

/** How dark the bed is beside them. */
const BED = 120

/** The bed as it is seen: what is burnt is black. */
export function drawBed(burnt: Uint8Array, box: CellBox, pieces: readonly Piece[]): Uint8Array {
  if (!pieces.length) return burnt
  const row = box.right - box.left
  const cells = (place: number) => Math.round((place * 1000) / CELL)
  const seen = new Uint8Array(burnt.length).fill(BED)
  for (const { x, y, width, height, radius } of pieces)
    for (let top = cells(y); top < cells(y + height); top++) {
      const toEdge = Math.min(top + 0.5 - cells(y), cells(y + height) - top - 0.5)
      const round = Math.max(cells(radius) - toEdge, 0)
      const inset = cells(radius) - Math.sqrt(cells(radius) ** 2 - round ** 2)
      const start = (top - box.top) * row - box.left
      seen.fill(0, start + Math.round(cells(x) + inset), start + Math.round(cells(x + width) - inset))
    }
  for (let i = 0; i < seen.length; i++) if (burnt[i] > seen[i]) seen[i] = burnt[i]
  return seen
}
