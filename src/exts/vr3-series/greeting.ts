import { clockText } from '@lathmere/framework'
import { readHeight } from './focus'
import { restoreHeight } from './job-height'
import { noteFault } from './reports'
import { askForLostJob } from './safety'
import type { Vr3Session } from './session'

/** Sets the clock of a machine that has just been connected, and finds out what is left from before. */
export async function greet(session: Vr3Session): Promise<void> {
  const { machine, calls, accessories } = session
  machine.update({ faults: [] })
  const told = await Promise.allSettled([
    calls.changeMachine({ data: { syncTime: clockText(new Date()) } }),
    calls.alarms(),
    readHeight(machine),
  ])
  for (const answer of told)
    if (answer.status === 'rejected') machine.app.log.warn('after the connection', answer.reason)
    else if (Array.isArray(answer.value)) answer.value.forEach((report) => noteFault(machine, report))
  await Promise.all([accessories.refresh(), askForLostJob(session)])
  await restoreHeight(session, false)
}
