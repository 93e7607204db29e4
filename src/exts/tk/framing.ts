import type { Job, Page, Program } from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { goToStart } from './head-moves'
import { isFromOrigin, type TkInfo } from './info'
import { restoreLight } from './light-spot'
import { beginWork } from './sending'
import type { TkSession, TkSpeech } from './session'

/**
 * On pads the page sends the head to its origin. Where nobody knows when it is there, the user looks, and lets the
 * frame begin by a button of its notice.
 */
export const framesByHand = ({ confirmsMoves }: TkSpeech, info: TkInfo, { form }: Page): boolean =>
  isPad() && isFromOrigin(form) && confirmsMoves?.(info) === false && !info.isFraming

/** Traces a job's frame. Where it begins by hand, the first call only sends the head to its origin. */
export async function traceFrame(session: TkSession, { name }: Program, job: Job): Promise<void> {
  const { machine, speech, way, silent } = session
  const isByHand = framesByHand(speech, machine.info, job)
  const isThere = isByHand && machine.info.hasFrameTip
  machine.update({ hasFrameTip: true })
  try {
    if (!isThere) await goToStart(session, job)
    if (isByHand && !isThere) return
    beginWork(session, true)
    await way.trace(await machine.app.files.readText(job.folder + name))
    // It may be stopped before anybody asks it.
    if (silent) silent.wasIdle = false
  } catch (error) {
    machine.update({ isFraming: false, hasFrameTip: false })
    throw error
  }
}

/** Ends the frame that runs, and sets the light spot as it was before. */
export async function stopFrame(session: TkSession): Promise<void> {
  const { machine, way } = session
  machine.update({ hasFrameTip: false })
  await way.say(way.commands.end)
  await restoreLight(session)
}
