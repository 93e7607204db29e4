import type { Around, Job, Run, Transfer } from '@lathmere/framework'
import { inQuotes } from './commands'
import { notePointing, readHead } from './head-moves'
import { around, topOf } from './job'
import { keepFields } from './kept'
import { beginTask, type Bz1Session } from './session'
import { untilJobIsThere } from './state'

/** Sends a file. Its name tells the machine what it gets. */
export async function upload(
  session: Bz1Session,
  path: string,
  keepAs: string,
  transfer: Transfer,
  around?: Around,
): Promise<void> {
  const url = `/upload?filename=${keepAs}`
  session.hasProgram = true
  const reply = await session.link.upload(path, transfer, { url, isBare: true, keepAs, around })
  if (reply?.result === 'fail') throw new Error(`the machine refused ${keepAs}`)
}

/** Sends a job, which then waits for the machine's button. */
export async function sendJob(
  session: Bz1Session,
  job: Job,
  { programs: [{ name }] }: Run,
  { signal, onProgress }: Transfer,
): Promise<void> {
  const { machine, calls } = session
  const either = AbortSignal.any([signal, beginTask(session)])
  // Since the job was made, the user may have moved the head.
  await readHead(session)
  const { x, y } = machine.info.place
  keepFields(machine, { sentFrom: { x, y, jobId: job.id } })
  notePointing(machine, topOf(job, machine.info))
  await calls.say({ text: `M810 ${inQuotes(job.id!)}` })
  await upload(session, job.folder + name, 'tmp.gcode', { signal: either, onProgress }, around(job, machine.info))
  // From now on it may wait for the button. What waited there before is somebody else's.
  machine.update({ taskId: job.id })
  await calls.hasFile({ text: 'S1' })
  await untilJobIsThere(session, either)
}
