import { CELL_MICROMETRES, type CellBox } from './burn-picture'

/** A part of a bed, or of a picture of one: its box in cells of a tenth of a millimetre, and their shades by rows. */
interface Marked {
  box: CellBox
  cells: Uint8Array
}

/** Any one medium, or all marks of a bed. */
interface Picture {
  bounds(): CellBox | null
  read(box: CellBox): Uint8Array
}

interface Comparison {
  /** Share of the marks that lie farther from the design than the tolerance. */
  stray: number
  /** Share of the design that has no mark that near. */
  missing: number
}

const SIDE = CELL_MICROMETRES / 1000
/** A line marks each cell that it touches: its middle may lie this far beside the line. */
const HALF_CELL = SIDE * Math.SQRT1_2
/** Design lines are looked at every so many millimetres. */
const STEP = 0.05

export function markedOn(picture: Picture): Marked {
  const box = picture.bounds() ?? { left: 0, top: 0, right: 0, bottom: 0 }
  return { box, cells: picture.read(box) }
}

/** Holds what was marked against lines of the design: flat lists [x0, y0, x1, y1, ...] in millimetres of the bed. */
export function compareLines({ box, cells }: Marked, lines: readonly number[][], tolerance = 0.15): Comparison {
  const width = box.right - box.left
  const reach = Math.ceil((tolerance + HALF_CELL) / SIDE)
  const near = new Uint8Array(cells.length)
  let points = 0
  let missing = 0
  for (const line of lines)
    for (const [x, y] of pointsOf(line)) {
      points++
      const column = Math.floor(x / SIDE) - box.left
      const row = Math.floor(y / SIDE) - box.top
      let isMarked = false
      for (let r = Math.max(row - reach, 0); r <= Math.min(row + reach, box.bottom - box.top - 1); r++)
        for (let c = Math.max(column - reach, 0); c <= Math.min(column + reach, width - 1); c++) {
          const way = Math.hypot((box.left + c + 0.5) * SIDE - x, (box.top + r + 0.5) * SIDE - y)
          if (way > tolerance + HALF_CELL) continue
          near[r * width + c] = 1
          if (cells[r * width + c]) isMarked = true
        }
      if (!isMarked) missing++
    }
  let marks = 0
  let stray = 0
  cells.forEach((shade, i) => {
    if (!shade) return
    marks++
    if (!near[i]) stray++
  })
  return { stray: marks && stray / marks, missing: points && missing / points }
}

function* pointsOf(line: readonly number[]): Generator<[x: number, y: number]> {
  yield [line[0], line[1]]
  for (let i = 2; i < line.length; i += 2) {
    const dx = line[i] - line[i - 2]
    const dy = line[i + 1] - line[i - 1]
    const steps = Math.ceil(Math.hypot(dx, dy) / STEP)
    for (let step = 1; step <= steps; step++)
      yield [line[i - 2] + (dx * step) / steps, line[i - 1] + (dy * step) / steps]
  }
}

/**
 * Holds a picture against its design: `expected` is the shade from 0 to 255 for a place on the bed in millimetres.
 * Answers the share of the cells in the box (millimetres, too) that are not as they should be. Dots show their shade
 * from afar only: `square` is the side of what is looked at as one, in cells.
 */
export function comparePicture(
  picture: Pick<Picture, 'read'>,
  { left, top, right, bottom }: CellBox,
  expected: (x: number, y: number) => number,
  tolerance = 2,
  square = 1,
): number {
  const cell = (place: number) => Math.round(place / SIDE)
  const box = { left: cell(left), top: cell(top), right: cell(right), bottom: cell(bottom) }
  const width = box.right - box.left
  const cells = picture.read(box)
  let wrong = 0
  let count = 0
  for (let row = 0; row + square <= box.bottom - box.top; row += square)
    for (let column = 0; column + square <= width; column += square) {
      let difference = 0
      for (let r = row; r < row + square; r++)
        for (let c = column; c < column + square; c++)
          difference += cells[r * width + c] - expected((box.left + c + 0.5) * SIDE, (box.top + r + 0.5) * SIDE)
      count++
      if (Math.abs(difference) > tolerance * square ** 2) wrong++
    }
  return wrong / count
}
