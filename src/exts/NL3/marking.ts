import { PROCESSING_EVENT } from '@lathmere/common'
import { forgetErrand, noteErrand, type Report } from '@lathmere/framework'
import { placeIn } from './head-moves'
import type { Place } from './info'
import type { Nl3Session } from './session'

/** The name of marking in the browser's note. */
export const MARKING = 'marking'

/** The machine's button starts jobs again. */
export async function freeButton({ machine, calls }: Nl3Session): Promise<void> {
  await calls.freeButton()
  forgetErrand(machine, MARKING)
}

/** Has the user mark places with the red cross and the machine's button, until the signal or the machine ends it. */
export async function markPoints(
  session: Nl3Session,
  onPoint: (place: Place) => void,
  signal: AbortSignal,
): Promise<void> {
  const { machine, link, calls } = session
  const over = AbortSignal.any([signal, link.closed])
  await freeButton(session)
  const ended = new Promise<void>((end) => {
    session.marking = { onPoint, end }
    if (over.aborted) end()
    over.addEventListener('abort', () => end(), { once: true })
  })
  try {
    noteErrand(machine, MARKING)
    await calls.listenToButton()
    await ended
  } finally {
    session.marking = undefined
    if (!link.closed.aborted) await freeButton(session)
  }
}

/** Takes a report that may tell of a marked place, or that the machine has turned to something else. */
export function followMarking({ marking }: Nl3Session, report: Report): void {
  const { module, type } = report
  const place = module === 'LASER_HEAD' && type === 'MODE_CHANGE' ? placeIn(report) : undefined
  if (place) marking?.onPoint(place)
  const isElsewhere = module === 'STATUS_CONTROLLER' && type === PROCESSING_EVENT.IDLE
  // A machine that never had its key marks as well.
  const isKeyPulled = module === 'MACHINE_LOCK' && type !== 'CLOSE'
  if (isElsewhere || isKeyPulled) marking?.end()
}
