import { PROCESSING_EVENT, sleep, withTimeout } from '@lathmere/common'
import type { Vr3Session } from './session'

/** Milliseconds in which a machine wakes up, and in which it answers that it does. */
const WAKING_MS = 300
const ANSWER_LIMIT = 3000

/** Gets the machine ready for work or for a focus. */
export async function switchMode({ machine, calls }: Vr3Session, mode: 'P_IDLE' | 'P_AUTOFOCUS'): Promise<void> {
  const wasAsleep = machine.info.status === PROCESSING_EVENT.SLEEP
  await calls.switchMode({ data: { mode } })
  if (wasAsleep) await sleep(WAKING_MS)
}

/** Wakes a machine that has fallen asleep: it would take neither photos nor frames or jobs. */
export async function wakeUp(session: Vr3Session): Promise<void> {
  const { info, app } = session.machine
  if (info.status !== PROCESSING_EVENT.SLEEP) return
  // Whatever it is woken for tells whether it is awake.
  await withTimeout(() => switchMode(session, 'P_IDLE'), ANSWER_LIMIT).catch((error) =>
    app.log.warn('the machine was not woken', error),
  )
}
