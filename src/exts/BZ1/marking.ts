import { toFixedNumber } from '@lathmere/common'
import { forgetErrand, noteErrand } from '@lathmere/framework'
import { pointedBy, type Point } from './head'
import { readPlace } from './head-moves'
import type { Bz1Session } from './session'
import { IDLE_LINE, untilState } from './state'
import { endErrand } from './stopping'

/** The name of marking in the browser's note. */
export const MARKING = 'marking'

/** Has the user mark points with the machine's button, until he ends that there or the signal does. */
export async function markPoints(
  session: Bz1Session,
  onPoint: (point: Point) => void,
  signal: AbortSignal,
): Promise<void> {
  const { machine, link, calls } = session
  await calls.stop()
  await readPlace(session)
  signal.throwIfAborted()
  session.onMark = (head) => onPoint(markedPoint(session, head))
  noteErrand(machine, MARKING)
  try {
    await calls.say({ text: 'M22 S4' })
    await untilState(session, IDLE_LINE, signal)
  } catch (error) {
    if (!signal.aborted) throw error
  } finally {
    session.onMark = undefined
    if (!link.closed.aborted) {
      // The machine is stopped also before it has begun: it would wait for points for ever, and do nothing else.
      await endErrand(session)
      forgetErrand(machine, MARKING)
    }
  }
}

/** The point under the pointer, in tenths of a millimetre. */
function markedPoint({ machine: { info, app } }: Bz1Session, head: Point): Point {
  const { x, y } = pointedBy(info, { ...info.place, ...head }, app.editor.page.form.focalLength)
  return { x: toFixedNumber(x, 1), y: toFixedNumber(y, 1) }
}
