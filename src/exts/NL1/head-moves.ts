import { sleep } from '@lathmere/common'
import { awaitErrand } from '@lathmere/framework'
import type { Nl1Session } from './session'

/** Name of the errand while the user holds the head, which is free to be moved by hand. */
export const BY_HAND = 'measuring by hand'

/** Questions until a head on its way home has arrived, and the time between them (ms). */
const HOMEWARD = { tries: 100, pause: 200 }

/** Wakes a machine that may have fallen asleep: it would take what it is sent, but nothing would move. */
export const wakeMachine = ({ machine, calls }: Nl1Session): Promise<unknown> =>
  calls.wake().catch((error) => machine.app.log.warn('the machine was not woken', error))

/** Lets the user push the head. */
export async function freeHead(session: Nl1Session): Promise<void> {
  const { machine, calls } = session
  await wakeMachine(session)
  await calls.freeHead()
  awaitErrand(machine, BY_HAND)
}

/** Takes the head from the user, and brings it home. */
export async function holdHead({ calls }: Nl1Session): Promise<void> {
  await calls.holdHead()
  await calls.findHome()
}

export async function untilAtRest({ calls }: Nl1Session): Promise<void> {
  for (let i = 0; i < HOMEWARD.tries && (await calls.isHeadMoving().catch(() => false)); i++)
    await sleep(HOMEWARD.pause)
}
