import { clockText } from '@lathmere/framework'
import type { Hw2Session } from './session'
import { setShine } from './sight'

/** Sets the clock and the lights of a machine that has just been connected, and drives its head home if it is free. */
export async function greet(session: Hw2Session): Promise<void> {
  const { machine, calls, wasFree } = session
  const told = await Promise.allSettled([
    calls.rename({ data: { syncTime: clockText(new Date()) } }),
    setShine(session, 'usual'),
    wasFree && calls.driveHome(),
  ])
  for (const answer of told)
    if (answer.status === 'rejected') machine.app.log.warn('after the connection', answer.reason)
}
