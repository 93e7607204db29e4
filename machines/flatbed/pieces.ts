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
  const width = box.right - box.left
  const seen = new Uint8Array(burnt.length).fill(BED)
  for (const piece of pieces) {
    const cells = (place: number) => Math.round((place * 1000) / CELL)
    for (let row = cells(piece.y); row < cells(piece.y + piece.height); row++)
      for (let column = cells(piece.x); column < cells(piece.x + piece.width); column++)
        if (covers(piece, ((column + 0.5) * CELL) / 1000, ((row + 0.5) * CELL) / 1000))
          seen[(row - box.top) * width + column - box.left] = 0
  }
  return seen.map((shade, i) => Math.max(shade, burnt[i]))
}

function covers({ x, y, width, height, radius }: Piece, atX: number, atY: number) {
  const across = Math.abs(atX - x - width / 2) - width / 2 + radius
  const down = Math.abs(atY - y - height / 2) - height / 2 + radius
  return Math.hypot(Math.max(across, 0), Math.max(down, 0)) <= radius || Math.max(across, down) <= 0
}
