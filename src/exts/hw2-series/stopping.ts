import { switchMode } from './head-mode'
import type { HeadMode } from './info'
import type { Hw2Session } from './session'

/** Modes in which a head that was left stays until somebody ends them. */
const TAKEN_MODES: readonly string[] = ['P_MEASURE', 'P_WORK_BUSY'] satisfies HeadMode[]

/** Ends whatever the machine does, also what another application has taken its head for. */
export async function stopWork(session: Hw2Session): Promise<void> {
  const { calls } = session
  await calls.stop()
  if (!session.isHeadTaken && TAKEN_MODES.includes(await calls.mode())) await switchMode(session, 'P_IDLE')
}
