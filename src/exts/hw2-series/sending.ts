import { jobAddress, sendJob, type Job, type Run, type Transfer } from '@lathmere/framework'
import type { Hw2Session } from './session'

/** Sends a job, which then waits for the machine's button. */
export async function sendProgram(
  { machine, link }: Hw2Session,
  job: Job,
  run: Run,
  transfer: Transfer,
): Promise<void> {
  const [{ name }] = run.programs
  const url = jobAddress(machine.info.taskId === undefined ? undefined : job.id)
  await sendJob(link, job.folder + name, transfer, url)
}
