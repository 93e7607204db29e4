import { PROCESSING_EVENT } from '@lathmere/common'
import { readWord } from './reports'
import type { FlatbedSession } from './session'

/** Asks the machine what it does. */
export async function readState(session: FlatbedSession): Promise<void> {
  const { machine, calls } = session
  const before = session.reportedStates
  const word = await calls.status()
  if (before === session.reportedStates) readWord(session, word)
  // The lid may have moved while nobody listened, but a job that still rests does so for the same reason.
  if (machine.info.status !== PROCESSING_EVENT.PAUSE_PROCESS) machine.update({ isLidOpen: undefined })
}
