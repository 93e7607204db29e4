import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { readReport, type Alarm, type Message, type Report } from '@lathmere/framework'
import { ALARMS } from './alarms'
import { readHeads } from './fitted-heads'
import { placeIn } from './head-moves'
import { stepBeforeHoming } from './homing'
import type { Nl3Info, Parts } from './info'
import { followMarking } from './marking'
import type { Nl3Session } from './session'
import { followState, readParts } from './state'

const KEY_LOST = { code: 'MACHINE_LOCK.OPEN.', msg: 'device.error.err_usb_unlock' } satisfies Alarm

/** Parts that are fitted, closed or plugged in after a report, by its module and type. */
const FACTS: Readonly<Record<string, Parts | undefined>> = {
  'GAP.CLOSE': { isCovered: true },
  'GAP.OPEN': { isCovered: false },
  'MACHINE_LOCK.CLOSE': { hasKey: true },
  'MACHINE_LOCK.OPEN': { hasKey: false },
  'DRAWER.CLOSE': { hasBaseBoard: true },
  'DRAWER.OPEN': { hasBaseBoard: false },
  'SMOKING_FAN.CONNECT': { hasFan: true },
  'SMOKING_FAN.DISCONNECT': { hasFan: false },
  'US_HEIGHT.CONNECT': { hasRiser: true },
  'US_HEIGHT.DISCONNECT': { hasRiser: false },
  'US_HEIGHT.CLOSE': { isRiserClosed: true },
  'US_HEIGHT.OPEN': { isRiserClosed: false },
}

/** Facts that a report tells of the machine, besides its state. */
function factsOf(report: Report): Partial<Nl3Info> {
  const { module, type, info } = report
  if (module === 'BOARDS' && info === 'extperifier') return { hasPurifier: type === 'CONNECT' }
  if (module === 'MOTOR_HOME') {
    const reason = stepBeforeHoming(info)
    return reason ? { lostHome: { reason } } : {}
  }
  if (module === 'LASER_HEAD' && type === 'MODE_REPORT') {
    const place = placeIn(report)
    return place ? { place } : {}
  }
  if (module !== 'STATUS_CONTROLLER') return FACTS[`${module}.${type}`] ?? {}
  if (type === 'AXIS_HOME_FINISHED') return { lostHome: undefined }
  const taskId = type === 'MODE_CHANGE' && typeof info !== 'string' ? info.taskId : undefined
  return typeof taskId === 'string' ? { taskId } : {}
}

/** Messages when the riser comes or goes: the distance to the material changes, or what turns it is carried. */
const RISER: Readonly<Record<string, Readonly<Record<string, Message | undefined>> | undefined>> = {
  [MODE.LASER_PLANE]: {
    CONNECT: { key: 'device.nl2.heighten_install_success_distance', type: 'success' },
    DISCONNECT: { key: 'device.nl2.heighten_remove', type: 'warning' },
  },
  [MODE.LASER_CYLINDER]: {
    CONNECT: { key: 'device.nl2.heighten_install_success', type: 'success' },
    DISCONNECT: { key: 'device.nl2.heighten_remove_install', type: 'warning' },
  },
}

/** Message for the user about a report that is no alarm. */
function messageFor({ module, type, key }: Report, mode: string): Message | undefined {
  if (key === 'GAP.OPEN.not work') return { key: 'device.nl2.close_gap_process', type: 'warning' }
  if (module === 'MACHINE_LOCK' && type === 'CLOSE') return { key: 'device.nl2.usb_install', type: 'success' }
  return module === 'US_HEIGHT' ? RISER[mode]?.[type] : undefined
}

/** Someone has changed a head, or moved the lever that holds it. */
const HEAD_CHANGES = ['drivingLock', 'drivingUnLock', 'drived']
const isHeadChange = ({ module, type, info }: Report): boolean =>
  module === 'LASER_HEAD' && type === 'VALUE_CHANGE' && HEAD_CHANGES.includes(String(info))

/** The air pump was plugged in or out; how strongly it blows is among the settings. */
const isPumpChange = ({ module, info }: Report): boolean => module === 'BOARDS' && info === 'airassistV2_app'

/** Takes a line that the machine has said by itself. */
export function readLine(session: Nl3Session, line: string): void {
  const { machine, accessories } = session
  const { app } = machine
  const report = readReport(line)
  if (!report) return
  const { module, type, info, key } = report
  machine.alarms.report(key, ALARMS)
  if (module === 'MACHINE_LOCK' && type !== 'CLOSE') machine.alarms.raise(KEY_LOST)
  machine.update(factsOf(report))
  followMarking(session, report)
  const message = messageFor(report, app.editor.page.mode)
  if (message) app.showToast(message.key, message.type)
  if (isHeadChange(report)) readHeads(session).catch((error) => app.log.warn('the heads were not read', error))
  if (isPumpChange(report)) void readParts(session)
  if (module === 'STATUS_CONTROLLER') followState(session, type)
  if (typeof info === 'string') accessories.read({ type, info })
}
