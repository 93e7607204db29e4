import { PROCESSING_EVENT, sleep } from '@lathmere/common'
import { isWorking, type Job } from '@lathmere/framework'
import { stateOf } from '../vr/words'
import { focusOn } from './focus'
import { REST } from './head'
import type { Vr3, Vr3Info } from './info'
import { lightsOf } from './package'
import type { Vr3Session } from './session'

/** Smallest difference of two heights (mm); less is rounding. */
const TOLERANCE = 0.01
/** Number of questions to a machine that stops whether it is idle. */
const TRIES = 20
/** Milliseconds between two of them. */
const PAUSE = 500

/** Key by which the browser keeps the height that the head had before a job which moves it. */
const heightKey = ({ snCode }: Vr3Info) => `HEIGHT_BEFORE_JOB:${snCode}`

const movesHead = (job: Job, { zPositionSecondCompensate }: Vr3Info): boolean =>
  job.elements.some(({ params }) => 'zAxisMove' in params && params.zAxisMove) ||
  (lightsOf(job).includes('red') && !!Number(zPositionSecondCompensate))

/** Notes where the head is before a job that brings it back there only at its end. */
export async function noteHeight({ machine, calls }: Vr3Session, job: Job): Promise<void> {
  const { host, info } = machine
  host.storage.removeItem(heightKey(info))
  if (!movesHead(job, info)) return
  const height = await calls.height().catch(() => info.z)
  host.storage.setItem(heightKey(info), String(height || REST + (Number(job.form.thickness) || 0)))
}

/** The user has focused anew while the job waits for its button. */
export function followHeight({ host, info }: Vr3): void {
  const key = heightKey(info)
  if (info.z && host.storage.getItem(key)) host.storage.setItem(key, String(info.z))
}

/** The job has brought the head back by itself. */
export const forgetHeight = ({ host, info }: Vr3): void => host.storage.removeItem(heightKey(info))

async function heightAtRest({ calls }: Vr3Session): Promise<number> {
  for (let i = 0; i < TRIES && stateOf(await calls.status()) !== PROCESSING_EVENT.IDLE; i++) await sleep(PAUSE)
  return calls.height()
}

/**
 * Brings back a head that a cancelled job has left lower; else each further one would begin from there. It never sinks
 * without a question, nor moves when the job's end was not seen: somebody may have focused it since.
 */
export async function restoreHeight(session: Vr3Session, isEndSeen: boolean): Promise<void> {
  const { machine, link } = session
  const { host, info } = machine
  const noted = host.storage.getItem(heightKey(info))
  // A job that a power cut has ended may go on where it was.
  if (!noted || info.hasLostJob || isWorking(machine)) return
  const height = await heightAtRest(session).catch(() => NaN)
  if (!machine.driver) return
  forgetHeight(machine)
  const before = Number(noted)
  if (Math.abs(height - before) < TOLERANCE) return
  if (isEndSeen && height < before && (await focusOn(machine, before - REST))) return
  const question = {
    content: 'device.qx402.height_changed',
    yes: 'device.process.focus_first',
    no: 'device.common.cancel',
  }
  if ((await host.ask(question, link.closed)) === 'yes') await focusOn(machine, before - REST)
}
