import { stopFrame } from './framing'
import type { Nl1Session } from './session'

/** Stops the frame that is shown, or the job that waits or runs. */
export const stopWork = (session: Nl1Session): Promise<unknown> =>
  session.frame === undefined ? session.flatbed.stop() : stopFrame(session)
