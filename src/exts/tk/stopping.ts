import { PROCESSING_EVENT } from '@lathmere/common'
import { stopFrame } from './framing'
import { restoreLight } from './light-spot'
import { inBackground, type TkSession } from './session'
import { WORD } from './words'

/** Stops the frame or the job, whichever the machine is at. */
export async function stopWork(session: TkSession): Promise<void> {
  if (session.machine.info.isFraming) return stopFrame(session)
  await stopJob(session)
  const { way } = session
  if (way.commands.afterStop) await way.say(way.commands.afterStop)
  // A machine whose job has only waited says nothing at its end, and its light stays as it was.
  inBackground(session, restoreLight(session))
}

/** Over the network a job that has begun goes on without its page. While one waits, the machine says that it is idle. */
export async function stopWaitingJob(session: TkSession): Promise<void> {
  const { machine, way } = session
  const isWaiting = machine.info.status === PROCESSING_EVENT.BEFORE_START
  if (way.isSerial || isWaiting || (await way.isIdle())) await stopWork(session)
}

/** The state is "cancelled" at once; whoever sees it must learn when the machine may still work. */
async function stopJob({ flags, way, read }: TkSession): Promise<void> {
  flags.isStreaming = false
  const ended = way.endJob()
  read(WORD.STOPPED)
  await ended
}

export function stopJobInBackground(session: TkSession): void {
  const { app } = session.machine
  stopJob(session).catch((error) => {
    app.log.error('the machine was not stopped', error)
    app.showToast('device.process.cancel_not_confirmed', 'error')
  })
}
