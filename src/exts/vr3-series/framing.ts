import { PROCESSING_MODE } from '@lathmere/common'
import { isFraming, type Job, type Program } from '@lathmere/framework'
import { usesAttachment } from './config'
import type { Vr3 } from './info'
import type { Vr3Session } from './session'
import { wakeUp } from './waking'

/** A belt is traced in a way of its own; what turns or is fed is traced once. */
const aboutFrame = (mode: string) => ({
  gcodeType: mode === PROCESSING_MODE.CONVEYOR_EXTENSION ? 'frameExt' : 'frame',
  loopPrint: usesAttachment(mode) ? '0' : '1',
})

/** The job whose frame was sent last from here. A machine that was lost since goes on with it. */
const framedJobs = new WeakMap<Vr3, Job>()

/** The job whose frame the machine traces over and over, where it is known. */
export function tracedJob(machine: Vr3): Job | undefined {
  const job = framedJobs.get(machine)
  return job && !usesAttachment(job.mode) ? job : undefined
}

/** Traces a job's frame. A frame of the same mode that the machine is at gives way to it without a stop. */
export async function traceFrame(session: Vr3Session, { name }: Program, job: Job): Promise<void> {
  const { machine, calls } = session
  const data = await machine.app.files.readText(job.folder + name)
  if (isFraming(machine) && tracedJob(machine)?.mode === job.mode) {
    await calls.storeNextFrame({ data })
    await calls.replaceFrame()
  } else {
    await stopFrame(session)
    await wakeUp(session)
    await calls.storeFrame({ data })
    await calls.frame({ data: aboutFrame(job.mode) })
  }
  framedJobs.set(machine, job)
}

/** Stops the frame, if the machine traces one: something else takes its place. */
export async function stopFrame({ machine, calls }: Vr3Session): Promise<void> {
  if (isFraming(machine)) await calls.stop()
}

/** Hands over a job's outline, which the user can have the machine show while the job waits for its button. */
export async function storeOutline({ machine, calls }: Vr3Session, job: Job): Promise<void> {
  await calls.storeFrame({ data: await machine.app.files.readText(job.folder + job.frame!.name) })
  await calls.frame({ data: { ...aboutFrame(job.mode), operate: 'upload' } })
}
