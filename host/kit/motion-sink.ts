import type { TransformRow } from '@/common/transform-row'

/** Axes beside the two of the design, by their letters: height, tool and others. In thousandths, as the rest. */
export type FurtherAxes = Partial<Record<'U' | 'V' | 'W' | 'X' | 'Y' | 'Z', number>>

/** Receiver of the planners' motion. Places are whole micrometres on the two axes that the design is laid on. */
export interface MotionSink {
  /** Present place of the head. */
  readonly position: [x: number, y: number]
  /** Moves the head with the beam off. */
  travel(x: number, y: number): void
  /** A straight line at working speed; power in tenths of a percent, speed in mm/min. */
  burn(x: number, y: number, power: number, feed: number): void
  laserOff(): void
  /** Mapping from the axes back to the design, where the job's own rows don't tell it. */
  readonly transform?: TransformRow[]
}
