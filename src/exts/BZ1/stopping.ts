import { isFraming } from '@lathmere/framework'
import type { Bz1Session } from './session'
import { hasFrame, hasJob, IDLE_LINE, isIdle, isWaiting } from './state'

/** Milliseconds in which a stopped machine says that it is idle: less than pages wait for a stop. */
const IDLE_LIMIT = 2500

/** Ends what the machine is at. Until it says that it has, it refuses everything else. */
async function becomeIdle({ machine, link }: Bz1Session, end: () => Promise<unknown>): Promise<void> {
  const idle = link.next(IDLE_LINE, AbortSignal.timeout(IDLE_LIMIT))
  idle.catch(() => undefined)
  await end()
  await idle.catch(() => machine.app.log.warn('the machine did not say that it is idle'))
}

function stopFrame(session: Bz1Session): Promise<void> {
  const { machine, calls } = session
  // Nobody wants it back who pushes the head now.
  session.frame = undefined
  machine.update({ hasFrameTip: false })
  return becomeIdle(session, () => calls.frame({ text: 'S2' }))
}

/** Stops a frame, a job that waits for the button, or whatever else the machine does. */
export async function stopWork(session: Bz1Session): Promise<void> {
  const { machine, calls } = session
  if (isFraming(machine)) await stopFrame(session)
  else if (isWaiting(machine.info.state)) await becomeIdle(session, () => calls.stop())
  else await calls.stop()
}

/** Ends marking or measuring, whatever the machine calls it, unless it has turned to a frame or a job meanwhile. */
export async function endErrand(session: Bz1Session): Promise<void> {
  const { calls, machine } = session
  const { state } = machine.info
  if (isIdle(state)) await calls.stop()
  else if (!hasFrame(state) && !hasJob(state)) await becomeIdle(session, () => calls.stop())
}

export const pauseWork = ({ calls }: Bz1Session): Promise<unknown> => calls.say({ text: 'M22 S1' })
