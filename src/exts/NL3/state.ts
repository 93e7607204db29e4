import { ACCESSORY_FIRMWARE_ID, PROCESSING_EVENT } from '@lathmere/common'
import { JOB_WORDS, readSettings, unlessSilent, WORK_MODES, type Status } from '@lathmere/framework'
import { readHeads } from './fitted-heads'
import { followFrame } from './framing'
import { followHead } from './head-moves'
import { reasonOf } from './homing'
import type { Nl3Info } from './info'
import type { Nl3Session } from './session'

const { IDLE, SLEEP, BEFORE_START, FINISH_PROCESS, CANCEL_PROCESS, DRAIN, P_MEASURE } = PROCESSING_EVENT

/** States by the machine's answers to the question what it does. */
const STATES: Readonly<Record<string, Status | undefined>> = {
  P_SLEEP: SLEEP,
  P_IDLE: IDLE,
  P_WORK_DONE: FINISH_PROCESS,
}
/** States by the words that the machine says by itself. */
const WORDS: Readonly<Record<string, Status | undefined>> = { ...JOB_WORDS, IDLE, P_MEASURE, CLEAN_START: DRAIN }
const FREE = ['P_IDLE', 'P_SLEEP', 'P_ERROR']

const SETTINGS = [
  'fillLightBrightness',
  'purifierTimeout',
  'purifierSpeed',
  'purifierBlockAlarm',
  'workingMode',
  'airassistCut',
  'airassistGrave',
  'flameLevelHLSelect',
  'beepEnable',
  'taskId',
]

/** Some machines tell of the newer air pump by its firmware alone. */
const newerPump = ({ airassistCut = 100, airassistGrave = 0 }: Partial<Nl3Info>, packages: Nl3Info['packages']) =>
  packages?.some(({ contentId }) => contentId === ACCESSORY_FIRMWARE_ID.AirPump2) && {
    hasAirPump: true,
    airassistCut,
    airassistGrave,
  }

/** Whether the machine neither works nor measures. */
export const isFree = async ({ calls }: Nl3Session): Promise<boolean> =>
  FREE.includes((await calls.runningStatus()).mode)

/** Takes a word of the machine's about its state, which may be that of a frame or of a job. */
export function followState(session: Nl3Session, type: string): void {
  const word = WORDS[type]
  if (!word) return
  session.reportedStates++
  if (followFrame(session, word)) return
  const wasCancelled = session.isJobCancelled
  session.isJobCancelled = word === CANCEL_PROCESS || (wasCancelled && word !== FINISH_PROCESS && word !== BEFORE_START)
  session.machine.update({ status: word === FINISH_PROCESS && wasCancelled ? CANCEL_PROCESS : word })
}

/** Asks for settings and parts. Settings that come late are taken over all the same. */
export async function readParts({ machine, calls }: Nl3Session): Promise<void> {
  const [parts, packages] = await Promise.all([
    calls.parts(),
    unlessSilent(machine, calls.version()),
    unlessSilent(machine, readSettings(calls, SETTINGS).then(machine.update)),
  ])
  machine.update({
    ...parts,
    ...(packages && { packages }),
    ...(!parts.hasAirPump && newerPump(machine.info, packages)),
  })
}

/** Asks the machine what it does, and for all else that is shown of it. */
export async function readState(session: Nl3Session): Promise<void> {
  const { machine, calls } = session
  const before = session.reportedStates
  void followHead(session)
  const [{ mode, subMode }, hasLostHome, isHoming] = await Promise.all([
    calls.runningStatus(),
    unlessSilent(machine, calls.hasLostHome()),
    unlessSilent(machine, calls.isHoming()),
    unlessSilent(machine, readHeads(session)),
    readParts(session),
  ])
  const status = STATES[mode] ?? WORK_MODES[subMode]
  const isReturning = isHoming && mode !== 'P_ERROR'
  if (hasLostHome || isReturning) machine.update({ lostHome: { reason: reasonOf(machine.info), isReturning } })
  else if (hasLostHome === false) machine.update({ lostHome: undefined })
  if (status && before === session.reportedStates) machine.update({ status })
}
