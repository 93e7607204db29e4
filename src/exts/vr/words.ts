import { isJobState, PROCESSING_EVENT } from '@lathmere/common'
import { JOB_WORDS, WORK_MODES, type Report, type Status } from '@lathmere/framework'

const { IDLE, FRAME_WORKING, HEAT_STARTED, START_PROCESS } = PROCESSING_EVENT

/** Words of the machines for warnings and for accessories that are plugged in, spelled as they spell them. */
export const WORD = { WARNING: 'warnning', CONNECTED: 'CONNNECT' } as const

const FRAME_WORDS: Readonly<Record<string, Status | undefined>> = {
  WORK_STARTED: FRAME_WORKING,
  WORK_STOPED: IDLE,
  WORK_FINISHED: IDLE,
}
/** States by the sub-mode of a machine that is asked. */
const SUB_MODES = { ...JOB_WORDS, ...WORK_MODES }

/** Whether a job waits, runs or is paused. */
export const hasJob = (status: Status): boolean => isJobState(status) || status === HEAT_STARTED

/** The state after a report; nothing when it does not speak of one. */
export function nextState(status: Status, { type, info }: Pick<Report, 'type' | 'info'>): Status | undefined {
  const about = typeof info === 'string' ? info : ''
  if (about.includes('working')) return JOB_WORDS[type]
  // The frame of a job that waits for its button can be traced at the machine: the job waits all the same.
  return about.includes('framing') && !hasJob(status) ? FRAME_WORDS[type] : undefined
}

interface StatusRecord {
  readonly mode: string
  readonly subMode: string
  /** "frame" or "frameExt" when the file that was loaded last only shows an outline. */
  readonly des: string
}

export function stateOf({ mode, subMode, des }: StatusRecord): Status {
  if (mode !== 'Work') return IDLE
  if (des === 'frame' || des === 'frameExt') return FRAME_WORKING
  return SUB_MODES[subMode] ?? START_PROCESS
}
