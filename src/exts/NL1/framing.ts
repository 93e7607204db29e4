import { PROCESSING_EVENT, sleep } from '@lathmere/common'
import type { Job, Program } from '@lathmere/framework'
import { ANSWER_LIMIT_MS, refusalOf } from '../flatbed/sending'
import { WORD } from '../flatbed/status'
import { wakeMachine } from './head-moves'
import { useTool } from './sending'
import type { Nl1Session } from './session'

/** Words that tell of one round while a frame is shown; the others change nothing. */
const ROUND = { BEGUN: 'P_WORKING', DONE: 'P_FINISH' }
const WITHIN_FRAME: readonly string[] = [ROUND.BEGUN, WORD.READY, WORD.PAUSED, 'P_IDLE']
/** Words while the machine measures, which it may call work, too. */
export const WITHIN_MEASURING: readonly string[] = [...WITHIN_FRAME, ROUND.DONE]

/** Milliseconds in which a round begins that doesn't wait for the button. */
const BEGINNING = 1000

/** Shows a frame until it is stopped. */
export async function startFrame(session: Nl1Session, { name }: Program, { folder }: Job): Promise<void> {
  const { machine } = session
  const program = await machine.app.files.readText(folder + name)
  await wakeMachine(session)
  await useTool(session, 'Laser')
  session.frame = program
  try {
    await traceOnce(session, program)
    if (session.frame === program) machine.update({ status: PROCESSING_EVENT.FRAME_WORKING, hasFrameTip: true })
  } catch (error) {
    if (session.frame !== program) throw error
    forgetFrame(session)
    await dropWaitingFrame(session)
    throw refusalOf(machine, error)
  }
}

/** Takes a round from the machine that has not begun in time: it may wait for the button. */
async function dropWaitingFrame({ machine, calls, flatbed }: Nl1Session): Promise<void> {
  try {
    if ((await calls.status({ timeout: ANSWER_LIMIT_MS })) === WORD.READY) await flatbed.stop()
  } catch (error) {
    machine.app.log.error('the frame may still wait at the machine', error)
  }
}

/** No further round follows. */
export function forgetFrame(session: Nl1Session): void {
  session.frame = undefined
  session.machine.update({ hasFrameTip: false, isFrameResting: false })
}

/** Takes what the machine says of a frame; false for all that others have to hear as well. */
export function followFrame(session: Nl1Session, word: string): boolean {
  const { machine, frame } = session
  if (frame === undefined) return false
  if (word === ROUND.BEGUN || word === ROUND.DONE) session.isTracing = word === ROUND.BEGUN
  if (word === ROUND.BEGUN || word === WORD.PAUSED) machine.update({ isFrameResting: word === WORD.PAUSED })
  // With an open lid no round begins; one that has begun only rests.
  if (word === WORD.LID_OPENED && !session.isTracing) loseFrame(session)
  if (WITHIN_FRAME.includes(word)) return true
  if (word === ROUND.DONE) {
    traceAgain(session, frame)
    return true
  }
  if (word === WORD.STOPPED) forgetFrame(session)
  return false
}

/** The machine does not go on with it. */
function loseFrame(session: Nl1Session): void {
  forgetFrame(session)
  session.machine.update({ status: PROCESSING_EVENT.IDLE })
}

function traceAgain(session: Nl1Session, program: string): void {
  traceOnce(session, program).catch(async (error) => {
    if (session.frame !== program) return
    session.machine.app.log.error('the frame was not shown again', error)
    loseFrame(session)
    await dropWaitingFrame(session)
  })
}

async function traceOnce(session: Nl1Session, program: string): Promise<void> {
  const { link, calls } = session
  const ending = new AbortController()
  // A quick machine has begun by the time the request is over.
  const begun = link.next(ROUND.BEGUN, ending.signal)
  begun.catch(() => undefined)
  const request = calls.program({ data: program })
  session.round = { ending, isThere: request.then(() => Promise.race([begun, sleep(BEGINNING)])) }
  session.round.isThere.catch(() => undefined)
  try {
    await request
    await begun
  } finally {
    ending.abort()
  }
}

/** Stops the frame that is shown, once the machine has got its newest round. */
export async function stopFrame(session: Nl1Session): Promise<void> {
  const { round, flatbed } = session
  forgetFrame(session)
  await round?.isThere.catch(() => undefined)
  // Nobody waits any longer for one that needs the button.
  round?.ending.abort()
  await flatbed.stop()
}
