import { PROCESSING_EVENT } from '@lathmere/common'
import type { Alarm, Status } from '@lathmere/framework'

/** Words of the machines, and some that we say in their place. */
export const WORD = {
  /** Our own: a job has reached the machine. */
  PREPARED: 'WORK_PREPARED',
  /** Our own: we have stopped the job. */
  STOPPED: 'WORK_STOPED',
  FRAME_READY: 'ok:WORKING_FRAME_READY',
  /** The button was pressed, and the machine asks the cable for the program. */
  WANTS_PROGRAM: 'start:workingOnline',
  WORKING: 'ok:WORKING_ONLINE',
  /** The machine runs a job from its own card. */
  WORKING_OFFLINE: 'ok:WORKING_OFFLINE',
  PAUSED: 'ok:PAUSING',
  CANCELLED: 'M314 N3',
  IDLE: 'ok:IDLE',
  HOMING: 'ok:WORKING_HOME',
  HOME: 'M28',
  KEY_IN: 'M66 S0',
  KEY_OUT: 'M66 S1',
  KEY_MISSING: 'ok:KEY_LOCK_ERROR',
  TOO_HOT: 'ok:TMP_ERROR',
  FLAME: 'err:flameCheck',
  MOVED: 'err:movingCheck',
  TILTED: 'err:tiltCheck',
  LIMIT: 'err:limitCheck',
} as const

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT

const STATES: Record<string, Status | undefined> = {
  [WORD.PREPARED]: BEFORE_START,
  [WORD.FRAME_READY]: BEFORE_START,
  [WORD.WANTS_PROGRAM]: START_PROCESS,
  [WORD.WORKING]: START_PROCESS,
  [WORD.WORKING_OFFLINE]: START_PROCESS,
  [WORD.PAUSED]: PAUSE_PROCESS,
  [WORD.STOPPED]: CANCEL_PROCESS,
  [WORD.CANCELLED]: CANCEL_PROCESS,
  [WORD.IDLE]: FINISH_PROCESS,
  'MSG:Pgm End': FINISH_PROCESS,
  '[MSG:Pgm End]': FINISH_PROCESS,
  'ok[MSG:Pgm End]': FINISH_PROCESS,
  [WORD.HOME]: FINISH_PROCESS,
}

const CANCELS: string[] = [WORD.STOPPED, WORD.CANCELLED]
const ENDS: string[] = [WORD.IDLE, 'MSG:Pgm End', 'ok[MSG:Pgm End]']
const FAULTS: string[] = ['ok:ERROR', WORD.TOO_HOT, WORD.FLAME, WORD.MOVED, WORD.TILTED, WORD.LIMIT]

const fault = (code: string, msg: string, more: Partial<Alarm> = {}): Alarm => ({
  code,
  msg,
  ...more,
})

const TK_ERRORS: Alarm[] = [
  fault(WORD.FLAME, 'device.error.err_flame_check', { type: 'fire' }),
  fault(WORD.LIMIT, 'device.error.err_limit_check'),
  fault(WORD.TILTED, 'device.error.err_tilt_check'),
  fault(WORD.MOVED, 'device.error.err_moving_check'),
]

/** Alarm for a head that is too hot. Only a machine on a cable can't tell by itself why it has stopped. */
const HEAT_ERROR = fault(WORD.TOO_HOT, 'device.error.err_temp_error', {
  canBeIgnored: false,
  confirmLabelKey: 'component.button.iknow',
  faqLabelKey: 'component.button.get_help',
  helpPage: 'cancelledJob',
})
const WITH_HEAT_ERROR: (string | undefined)[] = [BEFORE_START, PAUSE_PROCESS, START_PROCESS, FINISH_PROCESS]

/** Facts that are remembered from one word of the machine to the next. */
export interface StatusFlags {
  /** The job was cancelled, here or at the machine. */
  stopRequested: boolean
  /** A fault was reported since the machine was last ready. */
  errorSeen: boolean
  /** A program is on its way over the cable. */
  isStreaming: boolean
}

export interface StatusScene {
  isSerial: boolean
  isFraming: boolean
  isJogging: boolean
  currentStatus?: string
}

export type StatusEffect =
  | 'streamJob'
  | 'noteCancel'
  /** The light spot counts as off; the machine is told when it is idle. */
  | 'lightOff'
  | 'tellLightOff'
  | 'stopSending'
  | 'noteFault'
  | 'noteEnd'

interface StatusOutcome {
  flags: StatusFlags
  /** The effects in the order in which they happen; the state is written after them. */
  effects: StatusEffect[]
  error?: Alarm
  state?: Status
}

/** Reads a word of the machine, whose meaning hangs on what it is at. */
export function readStatusWord(word: string, before: StatusFlags, scene: StatusScene): StatusOutcome {
  const flags = { ...before }
  const effects: StatusEffect[] = []
  const state = STATES[word]
  const { isSerial, isFraming, isJogging, currentStatus } = scene
  const stopSending = () => {
    if (flags.isStreaming) effects.push('stopSending')
    flags.isStreaming = false
  }

  if (state === BEFORE_START) flags.stopRequested = flags.errorSeen = false
  if (word === WORD.WANTS_PROGRAM && isSerial && currentStatus === BEFORE_START) {
    flags.isStreaming = true
    effects.push('streamJob')
  }
  if (word === WORD.WORKING || word === WORD.HOMING) flags.stopRequested = false
  if (word === WORD.WORKING_OFFLINE) flags.stopRequested = flags.errorSeen = false
  if (CANCELS.includes(word)) {
    flags.stopRequested = true
    effects.push('noteCancel')
    if ((!isFraming && !isJogging) || word === WORD.CANCELLED) effects.push('lightOff')
    if (!isFraming) stopSending()
  }
  let error: Alarm | undefined
  if (FAULTS.includes(word)) {
    flags.errorSeen = true
    const errors = isSerial && WITH_HEAT_ERROR.includes(currentStatus) ? [...TK_ERRORS, HEAT_ERROR] : TK_ERRORS
    error = errors.find(({ code }) => code === word)
    effects.push('noteFault')
    stopSending()
  }
  if (ENDS.includes(word) || (isSerial && word === '[MSG:Pgm End]')) {
    effects.push('noteEnd')
    if (!isFraming && !isJogging) effects.push('lightOff', 'tellLightOff')
  }
  return { flags, effects, error, state }
}

/** A job that was stopped or had a fault is cancelled, whatever the machine says at its end. */
export const settledState = (state: Status, { stopRequested, errorSeen }: StatusFlags): Status =>
  stopRequested || errorSeen ? CANCEL_PROCESS : state
