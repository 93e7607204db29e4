import { isFramingState, PROCESSING_EVENT } from '@lathmere/common'
import type { Status } from '@lathmere/framework'
import type { Bz1 } from './info'
import { choosePointer } from './pointer'
import type { Bz1Session } from './session'

/** The machine's own numbers for what it does. */
export const STATE = { START: 0, MEASURING: 1, IDLE: 3, MARKING: 5, READY: 13, WORKING: 14, PAUSED: 15 } as const

const { IDLE, FRAME_READY, FRAME_WORKING, BEFORE_START, START_PROCESS } = PROCESSING_EVENT
const { PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT

/** Common names of the machine's states. Alarms, and modes in which no job runs, have none and change nothing. */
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

const statusOf = (state: number): Status | undefined => STATUSES[state]

/** A job waits for the button. */
export const isWaiting = (state: number): boolean => state === STATE.READY

export const isIdle = (state: number): boolean => statusOf(state) === IDLE

/** Takes over a state that the machine has told. */
export function takeState(machine: Bz1, state: number): void {
  const status = statusOf(state)
  machine.update({ state, ...(status && { status }), ...(!isFramingState(status) && { hasFrameTip: false }) })
}

/** Asks the machine what it does. */
export async function readState(session: Bz1Session): Promise<void> {
  const { machine, calls } = session
  // The answer is a report like any other; who is silent has told it with the rest.
  if ((await calls.state()) === undefined) takeState(machine, machine.info.state)
  if (isIdle(machine.info.state)) await choosePointer(session, 0)
}

/** Asks for the risers under the machine, which it doesn't report by itself. */
export async function readRisers({ machine, calls }: Bz1Session): Promise<void> {
  const hasRiseUp = await calls.risers()
  if (hasRiseUp !== undefined) machine.update({ hasRiseUp })
}
