import { sleep } from '@lathmere/common'
import { showsHead } from '@lathmere/framework'
import { moveFrameBack } from './framing'
import { readPlace } from './head-moves'
import type { Bz1Session } from './session'
import { isFrameReady, isIdle, isWaiting } from './state'

/** Milliseconds between two questions where the head is. */
const PLACE_PAUSE = 500

/**
 * Follows the head until the machine is lost. The canvas shows where its pointer is, while nothing else goes on; jobs
 * and frames that wait begin from its place.
 */
export async function followHead(session: Bz1Session): Promise<void> {
  const { machine, link } = session
  const { app } = machine
  const isShown = () => !!app.editor.canvas && showsHead(app.editor.page) && isIdle(machine.info.state)
  while (!link.closed.aborted) {
    const { state } = machine.info
    if (isWaiting(state) || isFrameReady(state) || isShown())
      await readPlace(session).catch((error) => app.log.warn('the place of the head', error))
    await moveFrameBack(session)
    await sleep(PLACE_PAUSE)
  }
}
