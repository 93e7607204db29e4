import { PROCESSING_MODE } from '@lathmere/common'
import { isFraming, isFramingFromHere, type Job } from '@lathmere/framework'
import { isTracedOnce, PLATFORM_SPEED } from './config'
import type { Vr1 } from './info'
import type { Vr1Session } from './session'

/** The browser's note that its user knows how a frame over the extender is seen. */
const KNOWS_FRAME = 'WALK_BORDER_TIP_MODAL_NEVER_REMAIN'

const isExtended = (mode: string) => mode === PROCESSING_MODE.LASER_EXTENDER

/** The platform's speed while it shows a frame, which the machine takes in mm/min. */
const platformParams = ({ machine }: Vr1Session, mode: string) =>
  isExtended(mode) ? { uMoveSpeed: (machine.info.platformSpeed ?? PLATFORM_SPEED.default) * 60 } : {}

const sendFrame = (session: Vr1Session, program: string, mode: string, more: object = {}) =>
  session.calls.frame({
    data: program,
    params: {
      gcodeType: isExtended(mode) ? 'frameExt' : 'frame',
      loopPrint: isTracedOnce(mode) ? '0' : '1',
      ...platformParams(session, mode),
      ...more,
    },
  })

/** The frame or other program that was sent last from here to be traced. A machine that was lost since goes on with it. */
const traced = new WeakMap<Vr1, { readonly program: string; readonly mode: string; readonly job?: Job }>()

/** The job whose frame the machine traces over and over, where it is known. */
export function tracedJob(machine: Vr1): Job | undefined {
  const { mode = '', job } = traced.get(machine) ?? {}
  return isTracedOnce(mode) ? undefined : job
}

/** Traces a program. A frame of the same mode that the machine is at gives way to it without a stop. */
export async function traceProgram(session: Vr1Session, program: string, mode: string, job?: Job): Promise<void> {
  const { machine, calls } = session
  if (isFraming(machine) && traced.get(machine)?.mode === mode && !isTracedOnce(mode))
    await calls.replaceFrame({ data: program, params: platformParams(session, mode) })
  else {
    await stopFrame(session)
    await sendFrame(session, program, mode)
    if (job && isExtended(mode) && localStorage.getItem(KNOWS_FRAME) !== '1') void explainFrame(session)
  }
  traced.set(machine, { program, mode, job })
}

/** Stops the frame, if the machine traces one: something else takes its place. */
export async function stopFrame({ machine, calls }: Vr1Session): Promise<void> {
  if (isFraming(machine)) await calls.stop()
}

/** Over the extender the platform moves too: the user is told once more what to do, until he knows. */
async function explainFrame(session: Vr1Session): Promise<void> {
  session.explanation = new AbortController()
  const answer = await session.machine.app.ask(
    {
      title: 'device.process.extend_walk_border_tip_modal_head',
      content: 'device.process.extend_walk_border_tip',
      yes: 'device.modal.confirm',
      no: 'device.common.never_remain',
    },
    session.explanation.signal,
  )
  if (answer === 'no') localStorage.setItem(KNOWS_FRAME, '1')
}

/** Hands over a job's outline, which the user can have the machine show while the job waits for its button. */
export async function storeOutline(session: Vr1Session, { folder, mode, frame }: Job): Promise<void> {
  const outline = frame && (await session.machine.app.files.readText(folder + frame.name))
  if (outline) await sendFrame(session, outline, mode, { operate: 'upload' })
}

/** The platform shows frames at this speed from now on (mm/s), also one from here that runs. */
export async function setPlatformSpeed(session: Vr1Session, speed: number): Promise<void> {
  const { machine, calls } = session
  machine.update({ platformSpeed: speed })
  const { program, mode = '' } = traced.get(machine) ?? {}
  if (isFramingFromHere(machine) && isExtended(mode))
    await calls.replaceFrame({ data: program, params: platformParams(session, mode) })
}
