import type { Interpreter } from './interpreter'

/** The numbers of a line by their letters; a letter without one is NaN. */
export type WordValues = Partial<Record<string, number>>

/** Rules by which the machines of a family read their programs. */
export interface Family {
  /**
   * Effects of words, by letter and number: "M17", "G28". One that is missing here changes nothing. The whole line is
   * for those that name a file.
   */
  words: Record<string, (program: Interpreter, values: WordValues, line: string) => void>
  /** Messages of the machine when a program asks for the impossible; some say only that they stop. */
  says?: { beyondReach: string; mistake: string }
  /** Parts that a program must switch on first. */
  waits?: { motors?: boolean; beam?: boolean }
  /** Place of the axes' zero on the bed (mm); the way home leads there. */
  origin?: { x: number; y: number }
  focus?: Focus
  /** Called with every height to which a program sends the head (mm). */
  onHeight?(height: number): void
  /** A place on X, Y or Z is told by how far it lies from zero, on whichever side. */
  hasTwoSides?: boolean
  /** "G91" holds for its own line only. */
  forgetsSteps?: boolean
  /** Whether the beam is off at travelling speed, whatever its power. */
  travelsDark?: boolean
  /** The piece on the U axis turns against its factor. */
  turnsBack?: boolean
}

/** A piece that the U axis carries under the head. */
export interface Piece {
  /** The axis of the bed along which it comes. */
  along: 'X' | 'Y'
  /** How far it has come when U stands there; both in micrometres. */
  at(u: number): number
  /** A round piece has no end and is burnt along its top only: the head's place on that axis, in millimetres. */
  top?: number
}

/** Machines without it burn as strongly at any height. */
export interface Focus {
  /** Where the Z axis must be for a sharp beam on material of this height, in millimetres. */
  sharpAt(height: number): number
  /** Distance from the focus at which half the power is lost to the wider spot (mm). */
  depth: number
  /** Distance from the focus beyond which the beam is visibly wide (mm), and the complaint about it. */
  blur?: { from: number; complain(): void }
}
