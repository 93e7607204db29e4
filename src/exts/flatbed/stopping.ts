import type { FlatbedSession } from './session'
import { WORD } from './status'

/** Stops the job that waits or runs. */
export const stopWork = (session: FlatbedSession): Promise<void> => untilSaid(session, session.calls.stop, WORD.STOPPED)

export const pauseWork = (session: FlatbedSession): Promise<void> =>
  untilSaid(session, session.calls.pause, WORD.PAUSED)

/** Sends a request, and ends when the machine has said the word for it. */
async function untilSaid(
  { link, calls, speech }: FlatbedSession,
  request: () => Promise<unknown>,
  word: string,
): Promise<void> {
  const unheard = new AbortController()
  // A quick machine has said the word by the time the request is over.
  const answer = link.next(word, unheard.signal)
  answer.catch(() => undefined)
  try {
    await request()
    // A machine that had nothing to end stays silent.
    if (!speech.isFree(await calls.status())) await answer
  } finally {
    unheard.abort()
  }
}
