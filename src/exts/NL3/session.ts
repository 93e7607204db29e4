import { accessoriesOf, type Accessories, type Calls, type Link } from '@lathmere/framework'
import type { ShownFrame } from './framing'
import { HTTP } from './http-api'
import type { FittedHeads, HeadPlace, Nl3, Place } from './info'

/** A connected machine, as all parts of its driver know it. */
export interface Nl3Session {
  readonly machine: Nl3
  readonly link: Link
  readonly calls: Calls<typeof HTTP>
  readonly accessories: Accessories
  /** Number of states that the machine has reported by itself: the answer to an older question must not undo them. */
  reportedStates: number
  /** Whether the last job was given up: that it is over is no success. */
  isJobCancelled: boolean
  readonly frame: ShownFrame
  /** Whether the user has moved the head a moment ago, and nobody has seen it arrive. */
  isHeadUnderway: boolean
  /** Whether the machine takes frames as such: some firmware wants them as jobs of a tool of their own. */
  takesFrames: boolean
  /** Question for the fitted heads whose answer is on its way. */
  readingHeads?: Promise<FittedHeads>
  /** Listeners for the points that the user marks with the machine's button; only while he does. */
  marking?: { onPoint(place: Place): void; end(): void }
  /** Place where a head has broken off a measurement, and the one from which it had come. */
  brokenOff?: { at: Place; from: HeadPlace }
}

export const openSession = (machine: Nl3, link: Link): Nl3Session => ({
  machine,
  link,
  calls: link.calls(HTTP),
  accessories: accessoriesOf(machine, link),
  reportedStates: 0,
  isJobCancelled: false,
  frame: { round: Promise.resolve() },
  isHeadUnderway: false,
  takesFrames: true,
})
