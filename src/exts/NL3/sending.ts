import type { ToolType } from '@lathmere/common'
import {
  jobAddress,
  noteErrand,
  PROGRAM,
  sendJob,
  type Around,
  type Job,
  type Run,
  type Transfer,
} from '@lathmere/framework'
import { packageAddress } from './http-api'
import { packJob } from './job/package'
import { hasOwnPen } from './job/tasks'
import type { Nl3Session } from './session'

/** Sends the package of a job, which then waits for the machine's button. */
export async function sendPackedJob(session: Nl3Session, job: Job, run: Run, transfer: Transfer): Promise<void> {
  const { machine, link } = session
  const address = packageAddress(job.id, run.programs.some(hasOwnPen))
  await sendJob(link, await packJob(machine.app, job, run), transfer, address)
}

/** Sends a program that is no job's, and says with which tool it works. */
export async function sendProgram(
  { machine, link, calls }: Nl3Session,
  path: string,
  type: ToolType,
  transfer: Transfer,
  around?: Around,
): Promise<void> {
  await calls.useTool({ params: { type } })
  noteErrand(machine, PROGRAM)
  await sendJob(link, path, transfer, jobAddress(), around)
}
