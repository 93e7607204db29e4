import { ACCESSORY_FIRMWARE_ID, PROCESSING_EVENT } from '@lathmere/common'
import { JOB_WORDS, WORK_MODES, type Status } from '@lathmere/framework'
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

/** Asks the machine what it does, and for its settings, parts and heads. */
export async function readState(session: Nl3Session): Promise<void> {
  const { machine, calls } = session
  const before = session.reportedStates
  void followHead(session)
  const [{ mode, subMode }, settings, parts, hasLostHome, isHoming, packages] = await Promise.all([
    calls.runningStatus(),
    calls.getConfigs({ data: { kv: SETTINGS } }),
    calls.parts(),
    calls.hasLostHome(),
    calls.isHoming(),
    calls.version().catch(() => undefined),
    readHeads(session),
  ])
  const status = STATES[mode] ?? WORK_MODES[subMode]
  const isReturning = isHoming && mode !== 'P_ERROR'
  const lostHome = hasLostHome || isReturning ? { reason: reasonOf(parts), isReturning } : undefined
  machine.update({
    ...settings,
    ...parts,
    ...(!parts.hasAirPump && newerPump(settings, packages)),
    packages,
    lostHome,
    ...(status && before === session.reportedStates && { status }),
  })
}
