import type { Marks } from './marks'

/** Places of all axes in micrometres, W in thousandths of a degree. X and Y are those of the bed. */
export type AxisPlaces = Record<'X' | 'Y' | 'U' | 'V' | 'W' | 'Z', number>

/** Leaves the marks of a part of a move: 0 is its start, 1 its end. */
export type Marking = (marks: Marks, from: number, to: number) => void

/** Something that marks in a way of its own while the axes move: a blade, a pen, a print head. */
export interface Tool {
  /** Hears of each move in the order of the program, before it is made; answers what it will mark, if anything. */
  move(from: AxisPlaces, to: AxisPlaces, isRapid: boolean): Marking | undefined
}
