import { isWorking } from '@lathmere/framework'
import type { Hw3Session } from './session'

export const lockLid = ({ calls }: Hw3Session, isLocked: boolean): Promise<unknown> =>
  calls.lockLid({ data: { action: isLocked ? 'on' : 'off' } })

/** Unlocks a lid that may have been left locked, as soon as nothing is burnt below it. */
export function freeLid(session: Hw3Session): void {
  const { machine, mayBeLocked } = session
  if (!mayBeLocked || isWorking(machine)) return
  session.mayBeLocked = false
  lockLid(session, false).catch((error) => machine.app.log.warn('the lid stays locked', error))
}
