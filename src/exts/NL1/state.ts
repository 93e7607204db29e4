import { PROCESSING_EVENT } from '@lathmere/common'
import { isAwaited } from '@lathmere/framework'
import { BY_HAND, holdHead, wakeMachine } from './head-moves'
import type { Nl1Session } from './session'

/** Wakes the machine, and asks it what it does. */
export async function readState(session: Nl1Session): Promise<void> {
  const { machine, calls, flatbed } = session
  const { app } = machine
  await wakeMachine(session)
  // An idle machine has ended the job that it names; one that was off knows of none.
  machine.update({ taskId: await calls.taskId() })
  await flatbed.readState!()
  // Someone may have pushed the head about, and may still be at it.
  if (machine.info.status === PROCESSING_EVENT.IDLE && !isAwaited(machine, BY_HAND))
    holdHead(session).catch((error) => app.log.warn('the head was not brought home', error))
}
