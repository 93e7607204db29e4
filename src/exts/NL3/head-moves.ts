import { toFixedNumber } from '@lathmere/common'
import type { Report } from '@lathmere/framework'
import type { Place } from './info'
import type { Nl3Session } from './session'

/** Speed of the head when the user moves it (mm/min). */
const JOG_PACE = 6000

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

/** Drives the head some millimetres along an axis. */
export const jog = ({ calls }: Nl3Session, axis: keyof Place, way: number): Promise<unknown> =>
  calls.obey({ params: { cmd: `G91${axis.toUpperCase()}${way}F${JOG_PACE}` } })
