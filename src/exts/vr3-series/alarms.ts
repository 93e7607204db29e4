import type { Alarm, Report } from '@lathmere/framework'
import type { Fault } from './info'

const alarm = (key: string, code: string, msg: string, more: Partial<Alarm> = {}): Alarm => ({
  key,
  code,
  msg,
  canBeIgnored: false,
  ...more,
})

/**
 * The alarms by the machine's reports. The codes of the two axes are the other way round than their parts; users know
 * them so.
 */
export const ALARMS: readonly Alarm[] = [
  alarm('MOTOR_ALL.ELEMENT_ABNORMAL', 'MOTOR_DRIVER', 'device.error.z_axis_abnormality'),
  alarm('MOTOR_DRIVER.ELEMENT_ABNORMAL', 'MOTOR_ALL', 'device.error.u_axis_abnormality'),
  alarm('BOARD_FAN.VALUE_WARNING', 'BOARD_FAN', 'device.error.board_fan'),
  alarm('BOARDS.ELEMENT_NOT_FOUND', 'BOARDS', 'device.error.communication_abnormality'),
  alarm('CAMERA.OPERATION_FAILED', 'CAMERA', 'device.error.camera_abnormality'),
  alarm('GYRO_SENSOR.MACHINE_TILTED', 'GYRO_SENSOR', 'device.error.err_moving_check', { helpPage: 'tilted' }),
  alarm('FIRE_RECOGNITION.FIND_EXCEPTION', 'FIRE_RECOGNITION', 'device.error.err_flame_check', {
    type: 'fire',
    canBeIgnored: true,
    helpPage: 'flame',
  }),
  alarm('MACHINE_LOCK.OPEN', 'MACHINE_LOCK', 'device.error.err_key_lock', { helpPage: 'key' }),
]

const FAULTS: Readonly<Record<string, Fault | undefined>> = {
  'MOTOR_ALL.ELEMENT_ABNORMAL': 'height',
  'MOTOR_DRIVER.ELEMENT_ABNORMAL': 'attachment',
  'BOARD_FAN.VALUE_WARNING': 'fan',
}

/** A board that another report is about has no alarm. */
const MOTION_BOARD = 'motion_gd470'

/** Name of a report in these tables. */
export const nameOf = ({ module, type }: Report): string => `${module}.${type}`

export const faultOf = (report: Report): Fault | undefined => FAULTS[nameOf(report)]

export const alarmFor = (fault: Fault): Alarm => ALARMS.find(({ key }) => FAULTS[key!] === fault)!

/** Whether the user has to be told now. */
export function isAlarming(report: Report, isBurning: boolean, isWorking: boolean): boolean {
  const { module, level, info } = report
  if (module === 'MACHINE_LOCK') return isWorking
  if (level === 'notice' || level === 'info') return false
  if (module === 'FIRE_RECOGNITION') return isBurning
  return module !== 'BOARDS' || info === MOTION_BOARD
}
