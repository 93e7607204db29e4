import type { Alarm, Calls, Link } from '@lathmere/framework'
import { HTTP } from './http-api'
import type { Hw2 } from './info'
import type { Shine } from './sight'

/** One model's own way to be spoken to. */
export interface Hw2Speech {
  readonly faults: readonly Alarm[]
  /** Names of those settings that the others lack. */
  readonly ownSettings: readonly string[]
}

/** A connected machine, as all parts of its driver know it. */
export interface Hw2Session {
  readonly machine: Hw2
  readonly link: Link
  readonly calls: Calls<typeof HTTP>
  readonly speech: Hw2Speech
  /** Number of states that the machine has reported by itself: the answer to an older question must not undo them. */
  reportedStates: number
  /** Whether the machine was free when it was asked last: others may measure with it. */
  wasFree: boolean
  /** Whether its head measures for this page, or is kept from others by it. */
  isHeadTaken: boolean
  /** The lights while it looks at nothing. */
  restingShine: Shine
  /** Texts by which photos are read, by their names: the machine is asked once for each. */
  readonly cameraFiles: Map<string, Promise<string>>
}

export const openSession = (machine: Hw2, link: Link, speech: Hw2Speech): Hw2Session => ({
  machine,
  link,
  calls: link.calls(HTTP),
  speech,
  reportedStates: 0,
  wasFree: false,
  isHeadTaken: false,
  restingShine: 'usual',
  cameraFiles: new Map(),
})
