import { passChecks, renewFrame, type Job, type Program } from '@lathmere/framework'
import { notMeasuring } from './checks'
import { wasMoved, type Point } from './head'
import { notePointing } from './head-moves'
import { upload } from './sending'
import type { Bz1Session } from './session'
import { isFrameReady, isIdle } from './state'

/** The place of the head from which a program counts. */
function originOf(program: string): Point {
  const [, x, y] = /^G92 X(\S+) Y(\S+)$/m.exec(program) ?? []
  return { x: Number(x), y: Number(y) }
}

/** Sends a frame, which the machine traces once its button is pressed. */
export async function sendFrame(session: Bz1Session, { name }: Program, job: Job): Promise<void> {
  const { machine, link, calls } = session
  // The user may have begun to measure while the frame was made.
  await passChecks(machine, [notMeasuring])
  const path = job.folder + name
  const from = originOf(await machine.app.files.readText(path))
  notePointing(machine)
  await upload(session, path, 'frame.gcode', { signal: link.closed, onProgress: () => undefined })
  await calls.hasFile({ text: 'S0' })
  await calls.frame({ text: 'S0' })
  session.frame = { job, from }
  machine.update({ hasFrameTip: true })
}

/**
 * Frames count from where the head was when they were made. One that waits for the button is made anew when the head
 * stands elsewhere: the user has pushed it, or has stopped the light on its way.
 */
export async function moveFrameBack(session: Bz1Session): Promise<void> {
  const { machine, frame } = session
  const { state, place } = machine.info
  if (!frame) return
  // The next one that waits there may be another browser's.
  if (isIdle(state)) session.frame = undefined
  if (!isFrameReady(state)) return
  const isMoved = wasMoved(frame.from, place)
  // Who tells another place whenever a frame waits gets it anew once, and not for ever.
  const isNews = !session.frameRenewedAt || wasMoved(session.frameRenewedAt, place)
  session.frameRenewedAt = isMoved ? place : undefined
  if (!isMoved || !isNews) return
  session.isHeadUnderway = true
  await renewFrame(machine, frame.job)
}
