import type { Job, Run, Transfer } from '@lathmere/framework'
import { goToStart } from './head-moves'
import type { TkSession } from './session'

/** Sends a job, which then waits for the machine's button. */
export async function sendProgram(session: TkSession, job: Job, run: Run, transfer: Transfer): Promise<void> {
  await goToStart(session, job, transfer.signal)
  beginWork(session, false)
  const [{ name }] = run.programs
  await session.way.send(job.folder + name, job.around, transfer, session.read)
}

/** Notes that the machine turns to a frame or a job now. */
export function beginWork(session: TkSession, isFraming: boolean): void {
  session.hasMoved = false
  if (session.silent) session.silent.wasIdle = true
  session.machine.update({ isFraming, hasFrameTip: isFraming })
}
