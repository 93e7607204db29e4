import { Refused, type Job, type Run, type Transfer } from '@lathmere/framework'
import type { Flatbed } from './info'
import { readWord } from './reports'
import type { FlatbedSession } from './session'
import { WORD } from './status'

const UPLOAD = '/cnc/data?action=upload&zip=false&id=-1'
/** Milliseconds for which a machine is waited for that may be gone. */
export const ANSWER_LIMIT_MS = 5000

/** Runs an upload. The machine then has a job, which waits for its button. */
export async function handOver(session: FlatbedSession, upload: () => Promise<unknown>): Promise<void> {
  const { machine, calls, reportedStates: before } = session
  try {
    await upload()
  } catch (error) {
    // Only its answer may be lost, and it waits all the same. Whether it tells that or not, the upload has failed.
    await calls.status({ timeout: ANSWER_LIMIT_MS }).then(
      (word) => readWord(session, word),
      (silence) => machine.app.log.warn('the machine does not say whether it has the job', silence),
    )
    throw error
  }
  // By now its user may have started the job, or dropped it.
  if (before === session.reportedStates) readWord(session, WORD.READY)
}

/** What a job or a frame fails with that was not taken. With an open lid none is: then the user is told so. */
export function refusalOf({ info, app }: Pick<Flatbed, 'info' | 'app'>, error: unknown): unknown {
  if (!info.isLidOpen) return error
  app.showToast('device.hw2.close_gap_process')
  return new Refused('lid')
}

/** Sends a job, which then waits for the machine's button. */
export function sendJob(
  session: FlatbedSession,
  job: Job,
  { programs: [{ name }] }: Run,
  transfer: Transfer,
): Promise<void> {
  const { machine, link, speech } = session
  const url = speech.jobAddress?.(job) ?? UPLOAD
  return handOver(session, async () => {
    const reply = await link.upload(job.folder + name, transfer, { url })
    if ((reply?.result ?? reply?.data?.result) !== 'ok')
      throw refusalOf(machine, new Error('the machine refused the job'))
  })
}
