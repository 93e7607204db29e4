import type { Job, Run, Transfer } from '@lathmere/framework'
import { goToStart } from './head-moves'
import type { TkSession } from './session'

/** Sends a job, which then waits for the machine's button. */
export async function sendProgram(session: TkSession, job: Job, run: Run, transfer: Transfer): Promise<void> {
  await goToStart(session, job, transfer.signal)
  beginWork(session, false)
  const { way, silent, read } = session
  const [{ name }] = run.programs
  const upload = () => way.send(job.folder + name, job.around, transfer, read)
  await (silent ? silent.leaveAlone(upload) : upload())
}

/** Notes that the machine turns to a frame or a job now. */
export function beginWork(session: TkSession, isFraming: boolean): void {
  session.hasMoved = false
  if (session.silent) session.silent.wasIdle = true
  session.machine.update({ isFraming, hasFrameTip: isFraming })
}
