import { PROCESSING_EVENT, TOOL_TYPE } from '@lathmere/common'
import { isRefusal, type Job, type Program, type Status } from '@lathmere/framework'
import { HEADS } from './heads'
import type { Nl3Session } from './session'
import { isFree } from './state'

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT
const { FRAME_READY, FRAME_WORKING, IDLE } = PROCESSING_EVENT

/** The frame on the machine, which traces it once: it gets it again and again, until somebody ends that. */
export interface ShownFrame {
  /** Program of the frame; absent while none is shown. */
  program?: string
  /** Request for the newest round: what ends the frame must come after it. */
  round: Promise<unknown>
  /** Tells that the machine waits, if it still does so after a while. */
  waiting?: ReturnType<typeof setTimeout>
  /** Stage of the last frame's end. What the machine still says of that is about no job. */
  ending?: 'stopping' | 'stopped'
  /** Whether the user knows that a frame leaves the ink head open. */
  hasToldOfInk?: boolean
}

/** States of a frame by those of jobs: the machine reports a round like one. */
const STATES: Readonly<Record<string, Status | undefined>> = {
  [BEFORE_START]: FRAME_READY,
  [START_PROCESS]: FRAME_WORKING,
  [PAUSE_PROCESS]: FRAME_READY,
}

/** Between two rounds it is ready for a moment, and goes on by itself. */
const ROUND_PAUSE = 1000

/** Shows a frame until it is stopped. */
export async function startFrame(session: Nl3Session, { name }: Program, { folder }: Job): Promise<void> {
  const { machine, frame } = session
  const program = await machine.app.files.readText(folder + name)
  frame.program = program
  const begun = traceOnce(session, program)
  frame.round = begun.catch(() => undefined)
  try {
    await begun
    if (frame.program === program) machine.update({ hasFrameTip: true })
  } catch (error) {
    if (frame.program === program) forgetFrame(session)
    throw error
  }
}

/** Stops the frame that is shown, once the machine has got its newest round. */
export async function stopFrame(session: Nl3Session): Promise<void> {
  const { calls, frame } = session
  forgetFrame(session)
  frame.ending = 'stopping'
  try {
    await frame.round
    await calls.stop()
  } finally {
    noteFrameEnd(session)
  }
}

/** No further round follows. */
export function forgetFrame({ machine, frame }: Nl3Session): void {
  frame.program = undefined
  clearTimeout(frame.waiting)
  machine.update({ hasFrameTip: false })
}

/** Takes what the machine says of a frame; false for all that is about a job. */
export function followFrame(session: Nl3Session, word: Status): boolean {
  const { machine, frame } = session
  if (frame.program !== undefined) {
    if (word === CANCEL_PROCESS) noteFrameEnd(session)
    else if (word === FINISH_PROCESS) traceAgain(session, frame.program)
    else if (STATES[word]) {
      const isNextRound = word === BEFORE_START && machine.info.status === FRAME_WORKING
      const tell = () => machine.update({ status: STATES[word] })
      clearTimeout(frame.waiting)
      if (isNextRound) frame.waiting = setTimeout(tell, ROUND_PAUSE)
      else tell()
    }
    return true
  }
  if (frame.ending === 'stopping') return true
  const isItsEnd = !!frame.ending && (word === CANCEL_PROCESS || word === FINISH_PROCESS)
  if (!isItsEnd || word === FINISH_PROCESS) frame.ending = undefined
  return isItsEnd
}

function noteFrameEnd(session: Nl3Session): void {
  forgetFrame(session)
  session.frame.ending = 'stopped'
  session.machine.update({ status: IDLE })
  tellOfOpenNozzles(session)
}

/** The ink head stays over the sheet: hands or thick material may be in its way back to where it is closed. */
function tellOfOpenNozzles({ machine, frame }: Nl3Session): void {
  if (frame.hasToldOfInk || !HEADS.PRINTER.codes.includes(machine.info.active)) return
  frame.hasToldOfInk = true
  machine.app.show({ key: 'device.nl2.nozzles_open', type: 'warning', options: { duration: 10_000 } })
}

function traceAgain(session: Nl3Session, program: string): void {
  const { machine, frame } = session
  frame.round = traceOnce(session, program).catch((error) => {
    if (frame.program !== program) return
    machine.app.log.warn('the frame was not shown again', error)
    noteFrameEnd(session)
  })
}

async function traceOnce(session: Nl3Session, data: string): Promise<void> {
  const { calls } = session
  if (session.takesFrames)
    try {
      await calls.frame({ data })
      return
    } catch (error) {
      if (!isRefusal(error) || !(await isFree(session))) throw error
    }
  await calls.useTool({ params: { type: TOOL_TYPE.FRAME } })
  await calls.frameAsJob({ data })
  session.takesFrames = false
}
