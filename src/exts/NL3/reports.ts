import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Message, Report } from '@lathmere/framework'
import type { Nl3Info, Parts } from './info'

/** What is fitted, closed or plugged in after a report, by its module and type. */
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

/** What the user has to do before the head can drive home, by what has kept it from that. */
const HOMING: Readonly<Record<string, string | undefined>> = {
  'GAP OPEN': 'device.nl2.close_gap',
  'MACHINE_LOCK OPEN': 'device.nl2.install_usb_key',
  'DRAWER OPEN': 'device.nl2.install_border_heighten',
  'HEIGHTENDOOR OPEN': 'device.nl2.close_heighten_door',
}

export function factsOf({ module, type, info }: Report): Partial<Nl3Info> {
  if (module === 'BOARDS' && info === 'extperifier') return { hasPurifier: type === 'CONNECT' }
  if (module === 'MOTOR_HOME') {
    const reason = HOMING[String(info)]
    return reason ? { lostHome: { reason } } : {}
  }
  if (module !== 'STATUS_CONTROLLER') return FACTS[`${module}.${type}`] ?? {}
  if (type === 'AXIS_HOME_FINISHED') return { lostHome: undefined }
  const taskId = type === 'MODE_CHANGE' && typeof info !== 'string' ? info.taskId : undefined
  return typeof taskId === 'string' ? { taskId } : {}
}

/** Why the head has to be brought home, as far as the machine's parts tell it. */
export function reasonOf({ isCovered, hasKey, hasBaseBoard, hasRiser }: Parts): string {
  if (!isCovered) return HOMING['GAP OPEN']!
  if (!hasKey) return HOMING['MACHINE_LOCK OPEN']!
  return (!hasBaseBoard && HOMING[hasRiser ? 'HEIGHTENDOOR OPEN' : 'DRAWER OPEN']) || ''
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

/** What the user is told of a report that is no alarm. */
export function messageFor({ module, type, key }: Report, mode: string): Message | undefined {
  if (key === 'GAP.OPEN.not work') return { key: 'device.nl2.close_gap_process', type: 'warning' }
  if (module === 'MACHINE_LOCK' && type === 'CLOSE') return { key: 'device.nl2.usb_install', type: 'success' }
  return module === 'US_HEIGHT' ? RISER[mode]?.[type] : undefined
}

/** Someone has changed a head, or moved the lever that holds it. */
const HEAD_CHANGES = ['drivingLock', 'drivingUnLock', 'drived']
export const isHeadChange = ({ module, type, info }: Report): boolean =>
  module === 'LASER_HEAD' && type === 'VALUE_CHANGE' && HEAD_CHANGES.includes(String(info))
