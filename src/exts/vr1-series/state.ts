import { readSettings, unlessSilent } from '@lathmere/framework'
import { askDelays } from '../vr/light'
import { stateOf } from '../vr/words'
import { SETTINGS } from './http-api'
import type { Vr1Session } from './session'

/** Asks the machine what it does, and for its settings and parts: those may come later, and hold from then on. */
export async function readState(session: Vr1Session): Promise<void> {
  const { machine, calls, rules } = session
  const before = session.reportedStates
  const [status, delays] = await Promise.all([
    calls.status(),
    askDelays(machine, calls),
    unlessSilent(machine, readSettings(calls, [...SETTINGS, ...(rules.ownSettings ?? [])]).then(machine.update)),
    unlessSilent(machine, calls.parts().then(machine.update)),
  ])
  const isNews = before === session.reportedStates
  machine.update({ delays, ...(isNews && { status: stateOf(status) }) })
}

/** Asks where the head is, as far as the machine knows. */
export async function readHeight({ machine, calls }: Vr1Session): Promise<void> {
  const isHomed = await calls.isHomed()
  machine.update({ isHomed, ...(isHomed && { z: await calls.height() }) })
}
