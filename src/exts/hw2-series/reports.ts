import { PROCESSING_EVENT } from '@lathmere/common'
import { JOB_WORDS, outdateBedPhoto, readReport, surfaceOf, type Report, type Status } from '@lathmere/framework'
import { FIRE } from './alarms'
import { sendFireRecords } from './fire'
import type { Hw2, Hw2Info } from './info'
import type { Hw2Session } from './session'

/** States by the words in which the machine reports them. */
const STATE_WORDS: Readonly<Record<string, Status | undefined>> = {
  ...JOB_WORDS,
  CLEAN_START: PROCESSING_EVENT.DRAIN,
  IDLE: PROCESSING_EVENT.IDLE,
}

/** Takes a line that the machine has sent by itself. */
export function readLine(session: Hw2Session, line: string): void {
  const report = readReport(line)
  if (!report) return
  const { machine, speech } = session
  const { module, type, key } = report
  machine.alarms.report(key, speech.faults)
  machine.update(factsOf(report))
  if (module === 'GAP' && type === 'CLOSE') noteClosedLid(machine)
  if (key === FIRE) followFire(session).catch((error) => machine.app.log.warn('the flame', error))
  const status = module === 'STATUS_CONTROLLER' ? STATE_WORDS[type] : undefined
  if (!status) return
  session.reportedStates++
  machine.update({ status })
}

/** Facts that a report tells besides the state of a job. */
function factsOf({ module, type, info }: Report): Partial<Hw2Info> {
  if (module === 'DRAWER') return { isDrawerOpen: type === 'OPEN' }
  if (module === 'GAP') return { isLidOpen: type === 'OPEN' }
  const isTask = module === 'STATUS_CONTROLLER' && type === 'MODE_CHANGE' && typeof info !== 'string'
  return isTask && typeof info.taskId === 'string' ? { taskId: info.taskId } : {}
}

/** Acts on a closed lid: whoever has opened it may have moved what lies there. */
function noteClosedLid(machine: Hw2): void {
  const { info, app } = machine
  const isMeasured = app.editor.machine === machine && surfaceOf(info, app.editor.page)
  if (isMeasured) app.showToast('device.measure.move_tip')
  else outdateBedPhoto(machine)
}

/** Counts how sure the machine is of a flame, which only the list of its alarms tells, and sends its records. */
async function followFire({ machine, calls }: Hw2Session): Promise<void> {
  const { alarms } = await calls.runningStatus()
  const alarm = alarms.find(({ key }) => key === FIRE)
  if (!alarm) return
  machine.app.track('getFireLevel', { x: alarm.level === 'fatal' ? 2 : 1 })
  await sendFireRecords(machine)
}
