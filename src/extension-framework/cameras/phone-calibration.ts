import type { Point } from '@/geometry'
import type { Transfer } from '../machine/link'

/**
 * Actions of a machine for the calibration of a phone's camera: it burns marks, which are then filmed. Each of these
 * first makes sure that the machine may do it, and rejects with `Refused` when the user has been told why not.
 */
export interface MarkBurner {
  /** Moves the head, and ends when it has arrived. */
  moveTo(place: Point): Promise<unknown>
  /** The height at which the beam is sharp on what lies below the head, in millimetres. */
  measure(): Promise<number>
  /** Watts. */
  readPower(): Promise<number>
  /** How far the marks are moved, so that they lie in their places when they are burnt from this height. */
  offsetAt(height: number): Point
  /** Sends a program, by its path in the data folder. Ends when the machine has it and waits for its button. */
  send(path: string, transfer: Transfer): Promise<unknown>
}
