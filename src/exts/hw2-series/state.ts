import { PROCESSING_EVENT } from '@lathmere/common'
import { readSettings, unlessSilent, WORK_MODES, type Report, type Status } from '@lathmere/framework'
import { keptSettings } from './kept-settings'
import type { Hw2Session } from './session'

const { IDLE, SLEEP, FINISH_PROCESS } = PROCESSING_EVENT

/** States by the machine's modes, when it is asked; within its work the sub-mode tells more. */
const STATES: Readonly<Record<string, Status | undefined>> = {
  P_SLEEP: SLEEP,
  P_IDLE: IDLE,
  P_WORK_DONE: FINISH_PROCESS,
}

/** The settings that all these machines keep for their users. */
const SETTINGS = [
  'offlineProtoModeEnable',
  'offlineProtoProModeEnable',
  'offlineOptionModeEnable',
  'flameLevelHLSelect',
  'fillLightBrightness',
  'purifierTimeout',
  'purifierEnable',
  'beepEnable',
  'laserMeasureOffset',
  'taskId',
]

/** Whether a machine in this mode neither works nor measures. */
export const isFreeMode = (mode: string): boolean => Object.keys(STATES).includes(mode)

/** Takes a report apart that tells of several boards. */
const splitReport = (alarm: Report): Report[] =>
  typeof alarm.info === 'string' && alarm.info.includes(':')
    ? alarm.info.split(':').map((info) => ({ ...alarm, info, key: [alarm.module, alarm.type, info].join('.') }))
    : [alarm]

/** Asks the machine what it does, which alarms are on, and for its settings and parts: those it may keep to itself. */
export async function readState(session: Hw2Session): Promise<void> {
  const { machine, calls, speech } = session
  const before = session.reportedStates
  const [{ mode, subMode, alarms }] = await Promise.all([
    calls.runningStatus(),
    unlessSilent(machine, readSettings(calls, [...SETTINGS, ...speech.ownSettings]).then(machine.update)),
    unlessSilent(machine, calls.parts().then(machine.update)),
  ])
  const status = STATES[mode] ?? WORK_MODES[subMode]
  session.wasFree = isFreeMode(mode)
  const { snCode, version } = machine.info
  const packages = [{ contentId: machine.model.firmwareContentId ?? '', contentVersion: version }]
  const known = { ...keptSettings(snCode), packages }
  machine.update({ ...known, ...(status && before === session.reportedStates && { status }) })
  for (const { key } of alarms.filter(({ level }) => level === 'fatal').flatMap(splitReport))
    machine.alarms.report(key, speech.faults)
}
