import { sleep, toFixedNumber } from '@lathmere/common'
import type { Report } from '@lathmere/framework'
import { isEqual } from 'es-toolkit'
import type { Place } from './info'
import type { Nl3Session } from './session'

/** Speed of the head when the user moves it (mm/min). */
const JOG_PACE = 6000
/** Milliseconds without a move after which a head that was sent somewhere has arrived. */
const REST_TIME = 300

/** The place that a report tells, in tenths of a millimetre. */
export function placeIn({ info }: Report): Place | undefined {
  const { x, y } = (typeof info === 'string' ? {} : info) as Record<string, unknown>
  return typeof x === 'number' && typeof y === 'number' ? { x: toFixedNumber(x, 1), y: toFixedNumber(y, 1) } : undefined
}

/** Reads where the red cross is, and has the machine report it from then on. */
export async function followHead({ machine, calls }: Nl3Session): Promise<void> {
  try {
    await calls.followHead()
    machine.update({ place: await calls.headPlace() })
  } catch (error) {
    machine.host.log.warn('nobody knows where the head is', error)
  }
}

/** Drives the head some millimetres along an axis. It may still be on its way when the machine answers. */
export function jog(session: Nl3Session, axis: keyof Place, way: number): Promise<unknown> {
  session.isHeadUnderway = true
  return session.calls.obey({ params: { cmd: `G91${axis.toUpperCase()}${way}F${JOG_PACE}` } })
}

/** Drives the head to its origin. */
export function goHome(session: Nl3Session): Promise<unknown> {
  session.isHeadUnderway = true
  return session.calls.findHome()
}

/**
 * Waits until a head that the user has moved stands still, and takes its place over: what is made now counts from
 * there.
 */
export async function awaitHead(session: Nl3Session): Promise<void> {
  const { machine, calls } = session
  while (session.isHeadUnderway) {
    const place = await calls.headPlace()
    await sleep(REST_TIME)
    session.isHeadUnderway = !isEqual(place, await calls.headPlace())
    machine.update({ place })
  }
}
