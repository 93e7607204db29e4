import { PROCESSING_EVENT, PROCESSING_MODE } from '@lathmere/common'
import { readReport, type Report, type Status } from '@lathmere/framework'
import { hasJob, nextState, WORD } from '../vr/words'
import { WARNINGS } from './alarms'
import { focusRange } from './focus'
import type { Vr1Info } from './info'
import type { Vr1Session } from './session'

const PURIFIER = 'purifier_gd330'

/** Height of the head at its reference position (mm). */
const HOME = focusRange(PROCESSING_MODE.LASER_PLANE).lowest

/** Takes a line that the machine has sent by itself. */
export function readLine(session: Vr1Session, line: string): void {
  const report = readReport(line)
  if (!report) return
  const { machine, rules } = session
  const { module, level } = report
  rules.onReport?.(machine, report)
  if (level === WORD.WARNING && machine.alarms.report(module, WARNINGS)) {
    // The machine has stopped by itself.
    if (hasJob(machine.info.status)) takeState(session, PROCESSING_EVENT.CANCEL_PROCESS)
    return
  }
  machine.update(factsOf(report))
  const status = module === 'STATUS_CONTROLLER' ? nextState(machine.info.status, report) : undefined
  if (status) takeState(session, status)
}

/** Facts that a report tells besides the state of a job or of a frame. */
function factsOf({ module, type, info }: Report): Partial<Vr1Info> {
  const record = typeof info === 'string' ? {} : info
  if (info === PURIFIER) return { purifierExist: type === WORD.CONNECTED }
  if (module === 'GAP') return { isCoverOpen: type === 'OPEN' }
  if (module === 'MACHINE_LOCK') return { hasKey: type === 'CLOSE' }
  if (module === 'LASER_HEAD' && typeof record.z === 'number') return { z: record.z }
  if (module !== 'STATUS_CONTROLLER') return {}
  if (type === 'AXIS_HOME_STARTED') return { isHoming: true, isHomed: false, z: HOME }
  if (type === 'AXIS_HOME_FINISHED') return { isHoming: false, isHomed: true, z: HOME }
  return type === 'MODE_CHANGE' && typeof record.taskId === 'string' ? { taskId: record.taskId } : {}
}

function takeState(session: Vr1Session, status: Status): void {
  session.reportedStates++
  if (status !== PROCESSING_EVENT.FRAME_WORKING) session.explanation.abort()
  session.machine.update({ status })
}
