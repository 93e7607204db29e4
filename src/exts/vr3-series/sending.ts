import { noteErrand, PROGRAM, sendJob, type Job, type Run, type Transfer } from '@lathmere/framework'
import { stopFrame, storeOutline } from './framing'
import { JOB_ADDRESS, PROGRAM_ADDRESS } from './http-api'
import { noteHeight } from './job-height'
import { packJob } from './package'
import type { Vr3Session } from './session'
import { wakeUp } from './waking'

/** Sends a job, which then waits for the machine's button. */
export async function sendPackedJob(session: Vr3Session, job: Job, run: Run, transfer: Transfer): Promise<void> {
  const { machine, link, calls } = session
  await stopFrame(session)
  await wakeUp(session)
  const archive = await packJob(machine.app, job, run)
  await storeOutline(session, job)
  await sendJob(link, archive, transfer, JOB_ADDRESS)
  noteHeight(machine, job)
  await calls.takeJob({ data: { taskId: job.id } })
}

/** Sends a program that is no job's. Whoever ends that finds none at the machine's button. */
export async function sendProgram(session: Vr3Session, program: string, signal: AbortSignal): Promise<void> {
  const { machine, link, calls } = session
  await wakeUp(session)
  noteErrand(machine, PROGRAM)
  const path = 'task/program.txt'
  await machine.app.files.write(path, program)
  await sendJob(link, path, { signal, onProgress() {} }, PROGRAM_ADDRESS)
  signal.throwIfAborted()
  try {
    await calls.takeJob({ data: { fileType: 'txt' } })
  } finally {
    if (signal.aborted) await calls.stop()
  }
}
