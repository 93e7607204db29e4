import type { Calls, Link, Report } from '@lathmere/framework'
import { HTTP } from './http-api'
import type { Vr1 } from './info'

/** Additions of a newer model to the common driver. */
export interface OwnRules {
  /** Names of further settings that the machine keeps. */
  readonly ownSettings?: readonly string[]
  onReport?(machine: Vr1, report: Report): void
}

/** A connected machine, as all parts of its driver know it. */
export interface Vr1Session {
  readonly machine: Vr1
  readonly link: Link
  readonly calls: Calls<typeof HTTP>
  readonly rules: OwnRules
  /** The dialog that explains a frame ends with this, at the latest when the frame does. */
  explanation: AbortController
  /** Number of states that the machine has reported by itself: the answer to an older question must not undo them. */
  reportedStates: number
}

export const openSession = (machine: Vr1, link: Link, rules: OwnRules): Vr1Session => ({
  machine,
  link,
  calls: link.calls(HTTP),
  rules,
  explanation: new AbortController(),
  reportedStates: 0,
})
