import { sleep } from '@lathmere/common'
import { jobAddress, sendJob, type Job, type Run, type Transfer } from '@lathmere/framework'
import { stopFrame, storeOutline } from './framing'
import type { Vr1Session } from './session'

/** Milliseconds for which a job waits until its light source is ready: some firmware doesn't say so. */
const SOURCE_LIMIT = 5000

/** Sends a job, which then waits for the machine's button. */
export async function sendProgram(session: Vr1Session, job: Job, run: Run, transfer: Transfer): Promise<void> {
  const { machine, link } = session
  await stopFrame(session)
  const isInfrared = job.elements.some(({ params }) => params.processingLightSource === 'red')
  await Promise.race([prepareSource(session, isInfrared), sleep(SOURCE_LIMIT)])
  await storeOutline(session, job)
  const [{ name }] = run.programs
  const url = jobAddress(machine.info.taskId === undefined ? undefined : job.id)
  await sendJob(link, job.folder + name, transfer, url)
}

/** Fails only when the infrared source would stay cold: no other job needs it. */
function prepareSource({ machine, calls }: Vr1Session, needPreheat: boolean): Promise<unknown> {
  const noteRefusal = (error: unknown) => machine.app.log.warn('the light source was not prepared', error)
  const preheating = calls.setConfigs({ data: { kv: { needPreheat } } })
  if (!needPreheat) return preheating.catch(noteRefusal)
  const pointing = calls.focus({ data: { action: 'light_source', switch: 'red', power: 0 } })
  return Promise.all([preheating, pointing.catch(noteRefusal)])
}
