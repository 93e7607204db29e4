import { JobError, type InkElement } from '../manifest'

/** Plan for printing a picture: dots in columns and rows, and the ways that the head takes for them. */
export interface InkPlan {
  element: InkElement
  columns: number
  rows: number
  /** Millimetres from one dot to the next. */
  pitchX: number
  pitchY: number
  /** The stripes from the bottom up, as they are printed. */
  stripes: Stripe[]
}

export interface Stripe {
  /** Place of the head, which is that of the stripe's top (mm). */
  y: number
  /** Rows of the picture, and how far below the top the first one lies (mm). */
  firstRow: number
  endRow: number
  top: number
  /** Numbers of its files. Of several each holds every so many columns, from its own place in the list on. */
  files: number[]
  ways: Way[]
}

/** One way of the head across the page. */
interface Way {
  number: number
  file: number
  isBack: boolean
}

/** Columns are counted for this density. */
const BASE_DPI = 635
const ROW_DPI = 1212
const INCH = 25.4

/** Numbers the ways and the files of a job, so that print data and program fit each other. */
export function planInk(elements: InkElement[]): InkPlan[] {
  let files = 0
  let ways = 0
  return elements.map((element) => {
    const { id, widthDpi, destWidthPixel, destHeightPixel, cWidth, cHeight, pieces_h: height, start_y } = element
    const { passNum, weave, reverse } = element
    const columns = Math.round((destWidthPixel * widthDpi) / BASE_DPI)
    const rows = Math.round(destHeightPixel)
    if (!(columns > 0 && rows > 0)) throw new JobError(`element ${id} has no size`)
    const pitchX = cWidth ? cWidth / columns : INCH / widthDpi
    const pitchY = cHeight ? cHeight / rows : INCH / ROW_DPI
    if (!(pitchX > 0 && pitchY > 0 && height >= pitchY)) throw new JobError(`element ${id}: stripes without height`)

    const passes = Math.max(1, Math.round(passNum ?? 1))
    const stripes: Stripe[] = []
    for (let endRow = rows; endRow > 0;) {
      const above = (stripes.length + 1) * height
      // Places are those of the dots' middles, counted from the bottom.
      const firstRow = Math.max(0, Math.floor(rows - 0.5 - above / pitchY) + 1)
      const own = Array.from({ length: weave ? passes : 1 }, () => files++)
      stripes.push({
        y: start_y - stripes.length * height,
        firstRow,
        endRow,
        top: above - (rows - 0.5 - firstRow) * pitchY,
        files: own,
        ways: Array.from({ length: passes }, (_, pass) => {
          const number = ways++
          return { number, file: own[pass % own.length], isBack: !!reverse && number % 2 === 1 }
        }),
      })
      endRow = firstRow
    }
    return { element, columns, rows, pitchX, pitchY, stripes }
  })
}
