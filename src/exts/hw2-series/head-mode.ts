import { forgetErrand, noteErrand } from '@lathmere/framework'
import type { HeadMode } from './info'
import type { Hw2Session } from './session'

/** The name of measurements or a batch in the browser's note. */
export const TAKEN = 'taken'

/** Takes the head for a task, or lets go of it. */
export async function switchMode(session: Hw2Session, state: HeadMode): Promise<void> {
  const { machine, calls } = session
  const isTaken = state !== 'P_IDLE'
  session.isHeadTaken = isTaken
  if (isTaken) noteErrand(machine, TAKEN)
  await calls.switchMode({ data: { state } })
  if (!session.isHeadTaken) forgetErrand(machine, TAKEN)
}
