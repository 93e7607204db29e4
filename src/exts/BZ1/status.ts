import { PROCESSING_EVENT } from '@lathmere/common'
import type { Status } from '@lathmere/framework'

/** The machine's own numbers for what it does. */
export const STATE = { START: 0, MEASURING: 1, IDLE: 3, MARKING: 5, READY: 13, WORKING: 14, PAUSED: 15 } as const

const { IDLE, FRAME_READY, FRAME_WORKING, BEFORE_START, START_PROCESS } = PROCESSING_EVENT
const { PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT

/** What is not here, alarms and modes in which no job runs, changes nothing. */
const STATUSES: Readonly<Record<number, Status | undefined>> = {
  [STATE.START]: IDLE,
  [STATE.MEASURING]: IDLE,
  [STATE.IDLE]: IDLE,
  11: FRAME_READY,
  12: FRAME_WORKING,
  [STATE.READY]: BEFORE_START,
  [STATE.WORKING]: START_PROCESS,
  [STATE.PAUSED]: PAUSE_PROCESS,
  17: CANCEL_PROCESS,
  18: FINISH_PROCESS,
}

export const statusOf = (state: number): Status | undefined => STATUSES[state]

/** A job waits for the button. */
export const isWaiting = (state: number): boolean => state === STATE.READY

export const isIdle = (state: number): boolean => statusOf(state) === IDLE
