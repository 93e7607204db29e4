import type { Alarm, Calls, Job, Link } from '@lathmere/framework'
import { HTTP } from './http-api'
import type { Flatbed } from './info'
import type { Course } from './status'

/** Rules of one model for what it says and is told. */
export interface FlatbedSpeech {
  readonly alarms: readonly Alarm[]
  /** Whether a machine that says this could take a job, or look at its bed. */
  isFree(word: string): boolean
  /** Whether an alarm may end its job without a word about that. */
  readonly endsJobsSilently?: boolean
  /** Something else may lie on the bed now. */
  lidClosed(machine: Flatbed): unknown
  /** Address to which jobs are sent, if not the common one. */
  jobAddress?(job: Job): string
}

/** A connected machine, as all parts of its driver know it. */
export interface FlatbedSession {
  readonly machine: Flatbed
  readonly link: Link
  readonly calls: Calls<typeof HTTP>
  readonly speech: FlatbedSpeech
  course: Course
  /** Number of states that the machine has reported by itself: the answer to an older question must not undo them. */
  reportedStates: number
  /** Whether somebody looks what an alarm has left of the job. */
  isJobWatched: boolean
}

export const openSession = (machine: Flatbed, link: Link, speech: FlatbedSpeech): FlatbedSession => ({
  machine,
  link,
  calls: link.calls(HTTP),
  speech,
  course: { isWaiting: false, isCancelled: false },
  reportedStates: 0,
  isJobWatched: false,
})
