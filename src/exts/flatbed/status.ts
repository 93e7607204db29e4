import { PROCESSING_EVENT } from '@lathmere/common'
import { restReason, type Status } from '@lathmere/framework'
import type { FlatbedInfo } from './info'

const { SLEEP, IDLE, BEFORE_START, START_PROCESS, PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT

export const WORD = {
  READY: 'P_ONLINE_READY_WORK',
  PAUSED: 'P_HUNG',
  STOPPED: 'Wx06',
  LID_OPENED: 'Wx01',
  LID_CLOSED: 'Wx02',
} as const

const STATES: Readonly<Record<string, Status | undefined>> = {
  P_SLEEP: SLEEP,
  P_IDLE: IDLE,
  P_START: BEFORE_START,
  [WORD.READY]: BEFORE_START,
  P_WORKING: START_PROCESS,
  [WORD.PAUSED]: PAUSE_PROCESS,
  [WORD.STOPPED]: CANCEL_PROCESS,
  P_FINISH: FINISH_PROCESS,
}

/** Course of a job: what its words mean depends on those before. */
export interface Course {
  /** A job waits for the button. */
  readonly isWaiting: boolean
  /** The last job was given up: its end is no success. */
  readonly isCancelled: boolean
}

export function followWord(word: string, { isWaiting, isCancelled }: Course): Course & { status?: Status } {
  // A job that waits is dropped when the lid is opened.
  const told = word === WORD.LID_OPENED && isWaiting ? CANCEL_PROCESS : STATES[word]
  if (told === BEFORE_START) return { status: told, isWaiting: true, isCancelled: false }
  if (told === CANCEL_PROCESS) return { status: told, isWaiting: false, isCancelled: true }
  const status = told === FINISH_PROCESS && isCancelled ? CANCEL_PROCESS : told
  return { status, isWaiting: isWaiting && told !== START_PROCESS, isCancelled }
}

/** Whether the word is one of a machine that has nothing to do: each other one may mean work. */
export const isAtRest = (word: string): boolean =>
  [SLEEP, IDLE, CANCEL_PROCESS, FINISH_PROCESS].some((state) => state === STATES[word])

export const whyResting = ({ isLidOpen }: FlatbedInfo) => restReason(isLidOpen)
