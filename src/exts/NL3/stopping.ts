import { stopFrame } from './framing'
import type { Nl3Session } from './session'

/** Stops the frame that is shown, or else the job that waits or runs. */
export async function stopWork(session: Nl3Session): Promise<void> {
  if (session.frame.program !== undefined) await stopFrame(session)
  else await session.calls.stop()
}
