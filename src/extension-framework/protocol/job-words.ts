import { PROCESSING_EVENT } from '@/common/enums'
import type { Status } from '../machine/model'

type Words = Readonly<Record<string, Status | undefined>>

/** The words by which machines tell the life of a job, spelled as they spell it. */
export const JOB_WORDS: Words = {
  WORK_PREPARED: PROCESSING_EVENT.BEFORE_START,
  HEAT_STARTED: PROCESSING_EVENT.HEAT_STARTED,
  WORK_STARTED: PROCESSING_EVENT.START_PROCESS,
  WORK_PAUSED: PROCESSING_EVENT.PAUSE_PROCESS,
  WORK_STOPED: PROCESSING_EVENT.CANCEL_PROCESS,
  WORK_FINISHED: PROCESSING_EVENT.FINISH_PROCESS,
}

/** Words by which a machine answers when it is asked for its state. */
export const WORK_MODES: Words = {
  workReady: PROCESSING_EVENT.BEFORE_START,
  working: PROCESSING_EVENT.START_PROCESS,
  workPause: PROCESSING_EVENT.PAUSE_PROCESS,
}
