import { forgetFrame } from './framing'
import type { Nl1Session } from './session'

/** Stops the frame that is shown, once the machine has got its newest round, or the job that waits or runs. */
export async function stopWork(session: Nl1Session): Promise<void> {
  if (session.frame !== undefined) {
    forgetFrame(session)
    await session.round
  }
  await session.flatbed.stop()
}
