import { PROCESSING_EVENT } from '@lathmere/common'
import { isFraming, isWorking, outdateBedPhoto, readReport, type Report, type Status } from '@lathmere/framework'
import { isPedalIgnored } from '../vr/pedal'
import { beltRate } from './conveyor'
import { readLid } from './enclosure'
import { ALARMS, faultOf, isAlarming, nameOf } from './alarms'
import { followKeys } from './focus'
import type { Vr3, Vr3Info } from './info'
import { followHeight, forgetHeight, restoreHeight } from './job-height'
import { recordFlame } from './safety'
import type { Vr3Session } from './session'
import { stateAfter } from './state'

const { BEFORE_START, START_PROCESS, FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT

const PURIFIER = 'purifier_gd330'

/** Buttons at the machine that move its head. */
const FOCUS_KEYS: readonly unknown[] = ['3', '4']

/** The maker's codes for what an extinguisher lacks, by its report. */
const EXTINGUISHER: Readonly<Record<string, string | undefined>> = { 2: 'F4', 3: 'F3' }

/** Takes a line that the machine has sent by itself. */
export function readLine(session: Vr3Session, line: string): void {
  const report = readReport(line)
  if (!report) return
  const { machine, head, accessories } = session
  const { status } = machine.info
  machine.update(report.module === 'GAP' ? readLid(machine.info, report) : factsOf(report))
  if (report.module === 'LASER_HEAD' && status === BEFORE_START) followHeight(machine)
  followState(session, report)
  noteFault(machine, report)
  raiseAlarm(session, report, status)
  head.read(report)
  informUser(machine, report)
  const { type, info } = report
  if (typeof info === 'string') accessories.read({ type, info })
}

/** Facts that a report tells besides the state of a job or of a frame. */
function factsOf({ module, type, info }: Report): Partial<Vr3Info> {
  const record = typeof info === 'string' ? {} : info
  if (module === 'CAMERA' && record.globalOffsetZ) return { globalOffsetZ: Number(record.globalOffsetZ) || 0 }
  if (info === PURIFIER) return { purifierExist: type === 'CONNECT' }
  if (module === 'MACHINE_LOCK') return { hasKey: type === 'CLOSE' }
  if (module === 'LASER_HEAD' && typeof record.z === 'number') return { z: record.z }
  if (module === 'CONVEYOR' && type === 'U_RATE') return { ConveyorURate: beltRate(info) }
  if (module === 'CONVEYOR' && type === 'U_ANGLE') return { ConveyorAngleCompensate: Number(info) || 0 }
  const isTask = module === 'STATUS_CONTROLLER' && type === 'MODE_CHANGE' && typeof record.taskId === 'string'
  return isTask ? { taskId: record.taskId as string } : {}
}

/** Takes over the state that a report tells, and sees to the head when a job has ended with it. */
function followState(session: Vr3Session, report: Report): void {
  const { machine } = session
  const status = stateAfter(machine.info.status, report)
  if (!status) return
  session.reportedStates++
  machine.update({ status })
  if (status === FINISH_PROCESS) forgetHeight(machine)
  if (status === CANCEL_PROCESS)
    restoreHeight(session, true).catch((error) => machine.app.log.warn('the height was not restored', error))
}

/** Remembers which part is broken. */
export function noteFault(machine: Vr3, report: Report): void {
  const fault = faultOf(report)
  const { faults } = machine.info
  if (fault && !faults.includes(fault)) machine.update({ faults: [...faults, fault] })
}

/** Shows the alarm of a report, or takes it back; the state is that from before the report. */
function raiseAlarm(session: Vr3Session, report: Report, status: Status): void {
  const { machine } = session
  const isKey = report.module === 'MACHINE_LOCK'
  if (isKey && report.type === 'CLOSE') machine.alarms.withdraw(report.module)
  if (isKey && report.type !== 'OPEN') return
  if (!isAlarming(report, status === START_PROCESS, isWorking(machine) || isFraming(machine))) return
  machine.alarms.report(nameOf(report), ALARMS)
  if (report.module === 'FIRE_RECOGNITION') void recordFlame(session, report)
}

function informUser(machine: Vr3, report: Report): void {
  const { module, type, info } = report
  if (isPedalIgnored(machine.info, report)) machine.app.showToast('device.process.gap_check_close_tips', 'warning')
  const code = module === 'FIREBOX_V1_5' && type === 'NEED_MAINTAIN' && EXTINGUISHER[String(info)]
  if (code) machine.app.track('getFireBox', { code })
  if (module !== 'BUTTON' || type !== 'PRESS_UP' || !FOCUS_KEYS.includes(info)) return
  void followKeys(machine)
  // The camera has moved with the head.
  if (machine.app.editor.isPhotoShown) outdateBedPhoto(machine)
}
