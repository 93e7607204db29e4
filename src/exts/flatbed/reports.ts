import { isJobState, PROCESSING_EVENT, sleep } from '@lathmere/common'
import type { FlatbedSession } from './session'
import { followWord, WORD } from './status'

/** Milliseconds from one look at a machine that has raised an alarm to the next. */
const LOOK_INTERVAL_MS = 2000

/** Takes a word that the machine has said by itself, or has answered when it was asked what it does. */
export function readWord(session: FlatbedSession, line: string): void {
  const { machine, speech } = session
  const word = line.trim()
  const { status, ...course } = followWord(word, session.course)
  session.course = course
  if (status) {
    session.reportedStates++
    machine.update({ status })
  }
  if (word === WORD.LID_OPENED) machine.update({ isLidOpen: true })
  if (word === WORD.LID_CLOSED) {
    machine.update({ isLidOpen: false })
    speech.lidClosed(machine)
  }
  const isAlarm = machine.alarms.report(word, speech.alarms)
  if (isAlarm && speech.endsJobsSilently && !session.isJobWatched) void watchJob(session)
}

/**
 * After an alarm a job may go on, rest, or be over without a word. It is over when the machine is free twice in a row:
 * if it has finished, the word for that may come a little later.
 */
async function watchJob(session: FlatbedSession): Promise<void> {
  const { machine, link, calls, speech } = session
  session.isJobWatched = true
  let freeSince: number | undefined
  while (!link.closed.aborted && isJobState(machine.info.status)) {
    await sleep(LOOK_INTERVAL_MS)
    const hasEnded = await calls.status().then(speech.isFree, () => false)
    if (hasEnded && freeSince === session.reportedStates) machine.update({ status: PROCESSING_EVENT.CANCEL_PROCESS })
    freeSince = hasEnded ? session.reportedStates : undefined
  }
  session.isJobWatched = false
}
