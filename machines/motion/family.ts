import type { Interpreter } from './interpreter'

/** The numbers of a line by their letters; a letter without one is NaN. */
export type WordValues = Partial<Record<string, number>>

/** How the machines of a family read their programs. */
export interface Family {
  /**
   * What words do, by letter and number: "M17", "G28". One that is missing here changes nothing. The whole line is for
   * those that name a file.
   */
  words: Record<string, (program: Interpreter, values: WordValues, line: string) => void>
  /** What the machine says when a program asks for the impossible; some say only that they stop. */
  says?: { beyondReach: string; mistake: string }
  /** What a program must switch on first. */
  waits?: { motors?: boolean; beam?: boolean }
  /** Where the zero of the axes lies on the bed, in millimetres; the way home leads there. */
  origin?: { x: number; y: number }
  focus?: Focus
  /** A place on X, Y or Z is told by how far it lies from zero, on whichever side. */
  hasTwoSides?: boolean
  /** "G91" holds for its own line only. */
  forgetsSteps?: boolean
  /** Whether the beam is off at travelling speed, whatever its power. */
  travelsDark?: boolean
  /** The piece on the U axis turns against its factor. */
  turnsBack?: boolean
}

/** What the U axis carries under the head. */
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
  /** How far off half the power is lost to the wider spot. */
  depth: number
  /** Where the beam is wide enough to be seen: beyond so many millimetres. */
  blur?: { from: number; complain(): void }
}
