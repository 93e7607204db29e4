import { toFixedNumber } from '@lathmere/common'

/** Reason of a head that its user has stopped, at the machine or here. */
export const BY_USER = 'Button'

/** Somebody has ended a focus: by a button, or with the reason "Gap" by the machine's lid. */
export class HeadStopped extends Error {
  constructor(
    readonly reason: string,
    /** The head looks for its reference position now: a word to it would end that, too. */
    readonly isHoming = false,
  ) {
    super(`the head was stopped: ${reason}`)
  }
}

/** Height of the head when it is in focus on the bare bed (mm). */
export const HEAD_ON_BED = 8

/** The material on which a head at this height is in focus. */
export const thicknessAt = (z: number): number => toFixedNumber(Math.max(0, z - HEAD_ON_BED), 1)
