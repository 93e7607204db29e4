import { toFixedNumber } from '@lathmere/common'
import { forgetErrand, noteErrand } from '@lathmere/framework'
import { pointedBy, type Point } from './head'
import { readPlace } from './head-moves'
import type { Bz1Session } from './session'
import { STATE } from './state'

/** The name of marking in the browser's note. */
export const MARKING = 'marking'

const LEFT_MARKING = new RegExp(`M222 S(?!${STATE.MARKING}$)`)
/** The longest time for which a browser can wait (ms). */
const FOREVER = 2 ** 31 - 1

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
  let hasLeft = false
  noteErrand(machine, MARKING)
  try {
    const entered = link.next(`M222 S${STATE.MARKING}`, signal)
    entered.catch(() => undefined)
    await calls.say({ text: 'M22 S4' })
    await entered
    await link.next(LEFT_MARKING, signal, FOREVER)
    hasLeft = true
  } catch (error) {
    if (!signal.aborted) throw error
  } finally {
    session.onMark = undefined
    // The machine is stopped also before it has begun: it would wait for points for ever, and do nothing else.
    if (!hasLeft && !link.closed.aborted) await calls.stop()
    if (!link.closed.aborted) forgetErrand(machine, MARKING)
  }
}

/** The point under the pointer, in tenths of a millimetre. */
function markedPoint({ machine: { info, host } }: Bz1Session, head: Point): Point {
  const { x, y } = pointedBy(info, { ...info.place, ...head }, host.editor.page.form.focalLength)
  return { x: toFixedNumber(x, 1), y: toFixedNumber(y, 1) }
}
