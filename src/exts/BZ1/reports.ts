import { PROCESSING_MODE } from '@lathmere/common'
import { numberAfter } from '@lathmere/framework'
import { ALARMS, pumpAlarm } from './alarms'
import { noteRest } from './head-moves'
import type { Bz1, Bz1Info } from './info'
import { pumpFaults, readMark, readTaskId, readWired } from './answers'
import type { Bz1Session } from './session'
import { isDriving, isIdle, STATE, takeState } from './state'
import { pauseWork } from './stopping'

type Action = (session: Bz1Session, argument: string, line: string) => void

/** Least length of a dongle's version; a shorter text is none. */
const DONGLE_LENGTH = 5
const DONGLE = 'bluetooth_dongle_gr5513'
/** Temperatures between which the user is told that the laser gets hot (°C). */
const WARM = [38, 40]

/** Facts about parts of the machine, by the arguments of "M53". */
const FACTS: Readonly<Record<string, Partial<Bz1Info> | undefined>> = {
  S0: { usbKey: false, canMeasure: false },
  S1: { usbKey: true },
  T0: { sdCard: false },
  T1: { sdCard: true },
  B0: { coverIsClose: true },
  B1: { coverIsClose: false },
  C0: { floor: 0 },
  C1: { floor: 1 },
  C2: { floor: 2 },
}
/** States of the probe in which it cannot measure. */
const PROBE_FAULTS = ['S0', 'S2', 'S3']

const forAccessories: Action = ({ accessories }, _argument, line) => accessories?.read({ type: '', info: line })

/** Actions by the first word of a report. */
const ACTIONS: Readonly<Record<string, Action | undefined>> = {
  M53: ({ machine }, argument) => machine.update(FACTS[argument] ?? {}),
  M363: ({ machine }, argument) => PROBE_FAULTS.includes(argument) && machine.update({ canMeasure: false }),
  M810: ({ machine }, _argument, line) => machine.update({ taskId: readTaskId(line.slice('M810'.length)) }),
  M372({ onMark }, argument) {
    const mark = readMark(argument)
    if (mark) onMark?.(mark)
  },
  M1104(session, argument) {
    const temperature = numberAfter('T', argument)
    if (temperature === undefined) return
    const { machine } = session
    machine.update({ temperature })
    const isWarm = temperature >= WARM[0] && temperature < WARM[1]
    if (isWarm && machine.info.state === STATE.WORKING) reportAlarm(session, 'M53 W0')
  },
  M9006(session, argument) {
    const faults = pumpFaults(numberAfter('B', argument) ?? 0)
    if (!faults.length) return
    void pauseWork(session)
    session.machine.alarms.raise(pumpAlarm(faults))
  },
  M1098({ machine, accessories }, _argument, line) {
    const parts = line.slice('M1098'.length).replaceAll('"', '').split(',')
    machine.update(readWired(parts.map((part) => part.trim())))
    const hasDongle = (parts[5]?.trim().length ?? 0) >= DONGLE_LENGTH
    accessories?.read({ type: hasDongle ? 'CONNECT' : 'DISCONNECT', info: DONGLE })
  },
  M9064: forAccessories,
  M9039: forAccessories,
  M9098: forAccessories,
}

/** Actions that follow an alarm, besides that the user is told. */
const AFTER_ALARM: Readonly<Record<string, ((session: Bz1Session) => unknown) | undefined>> = {
  'M53 F5'(session) {
    void pauseWork(session)
    session.machine.app.track('flameAlarm', { value: 5, name: 'flameRisk' })
  },
  async 'M222 S9'({ machine: { app, driver } }) {
    app.track('flameAlarm', { level: await driver?.fireLevel() })
  },
}

/** Shows the user an alarm: whatever goes on with the machine has come to an end. */
function reportAlarm(session: Bz1Session, code: string): void {
  const { machine, task } = session
  if (!machine.alarms.report(code, ALARMS)) return
  task.abort(new Error(code))
  Promise.resolve(AFTER_ALARM[code]?.(session)).catch((error) => machine.app.log.error('after the alarm', code, error))
}

/** The feeder lies on risers: there they are no fault. */
const isExpected = ({ app }: Bz1, line: string) =>
  app.editor.page.mode === PROCESSING_MODE.LASER_CONVEYOR_FEEDER && /^M53 C[12]$/.test(line)

/** Takes over what the machine does now, and looks where a program of this page's has left the head. */
function followState(session: Bz1Session, state: number): void {
  const { machine, hasProgram } = session
  const { state: before } = machine.info
  takeState(machine, state)
  if (isIdle(state) && !isIdle(before)) session.hasProgram = false
  if (hasProgram && isDriving(before) && !isDriving(state))
    noteRest(session).catch((error) => machine.app.log.warn('nobody knows where the head was left', error))
}

/** Takes a line of the machine's; answers to questions are among them. */
export function readLine(session: Bz1Session, given: string): void {
  const { machine } = session
  const line = given.replace(/[\r\n]/g, '')
  if (isExpected(machine, line)) return
  reportAlarm(session, line)
  // Other signs may stand before it.
  const [, state] = /M222 S(\d+)$/.exec(line) ?? []
  if (state !== undefined) return followState(session, Number(state))
  const [word, argument = ''] = line.split(' ', 2)
  ACTIONS[word]?.(session, argument, line)
}
