import type { Alarm } from '@lathmere/framework'

/** An alarm by the machine's report: its module, its type and what it says. */
const alarm = (code: string, name: string): Alarm => ({ code, msg: `device.error.${name}` })

/** Several with one module and type, by what they say. */
const alarms = (report: string, names: Readonly<Record<string, string>>): Alarm[] =>
  Object.entries(names).map(([info, name]) => alarm(`${report}.${info}`, name))

const flame = (level: string, name: string): Alarm => ({
  ...alarm(`FIRE_RECOGNITION.FIND_EXCEPTION.${level}`, name),
  type: 'fire',
})

/** Why it refuses a job: the heads are not those that its programs want. */
const WRONG_HEADS = [
  'NO LASER',
  'NO KNIFE_DRIVED',
  'NO KNIFE_DRIVING',
  'NO PRINTER',
  'NO BRUSH',
  'NO BRUSH_CUSTOM',
  'BRUSH_CUSTOM && KNIFE_DRIVING',
  'COMBINE TOOL ERROR',
]

export const ALARMS: readonly Alarm[] = [
  alarm('FIRMWARE.NOT_MATCHED.', 'qx30_0'),
  ...alarms('BOARDS.ELEMENT_NOT_FOUND', { motion_gd450: 'qx30_1_1', wcb_gd330: 'qx30_1_3' }),
  alarm('BOARDS.EEPROM_ABNORMAL.ZCT', 'qx30_1_4'),
  alarm('CONTROLLER.TMP_HIGH.MASTER', 'qx16'),
  ...alarms('MOTOR_DRIVER.ELEMENT_ABNORMAL', {
    'M23 S135': 'qx14_4',
    'M23 S136': 'qx14_5',
    'M23 S155': 'qx14_155',
    'M23 S137': 'qx14_137',
    'M23 S138': 'qx14_7',
    'M23 S139': 'qx14_9',
  }),
  alarm('MOTOR_LIMIT.ELEMENT_NOT_FOUND.', 'qx14'),
  ...alarms('MOTOR_LIMIT.OPERATION_FAILED', {
    'M23 S140': 'qx14_1',
    'M23 S141': 'qx14_2',
    'M23 S142': 'qx14_3',
    'M23 S156': 'qx14_33',
    'M23 S143': 'qx14_8',
    'M23 S144': 'qx14_10',
    'M23 S148': 'qx30_5',
    'M23 S149': 'qx30_6',
    'M23 S153': 'qx30_7_1',
    'M23 S154': 'qx30_7_2',
    'M23 S151': 'qx30_8',
    'M23 S152': 'qx30_9',
  }),
  alarm('SMOKING_FAN.NEED_MAINTAIN.', 'err_smoking_fan_block'),
  alarm('AIRPUMP.CUR_ABNORMAL.', 'qx31_2'),
  alarm('GYRO_SENSOR.MACHINE_TILTED.', 'err_incline'),
  alarm('GYRO_SENSOR.MACHINE_MOVING.', 'err_device_moving'),
  flame('1', 'err_flame_check_error'),
  flame('2', 'err_flame_check_fatal'),
  ...alarms('BLTOUCH.FIND_EXCEPTION', {
    'M310 E1': 'err_ink_bltouch',
    'M310 E2': 'err_ink_bltouch',
    'M310 E3': 'err_ink_bltouch',
    'M310 E5': 'err_ink_bltouch',
    '': 'err_laser_bltouch',
  }),
  alarm('LASER_HEAD.EEPROM_ABNORMAL.', 'err_laser_eeppom'),
  alarm('DRIVING_KNIFE.EEPROM_ABNORMAL.', 'err_knife_eeppom'),
  alarm('INKJETPRINTER.EEPROM_ABNORMAL.', 'err_ink_eeppom'),
  alarm('LASER_HEAD.FIND_EXCEPTION.', 'err_laser_head'),
  alarm('GYRO_SENSOR.ELEMENT_ABNORMAL.', 'err_gyro'),
  alarm('FIRE_RECOGNITION.VALUE_WARNNING.', 'error_flame'),
  alarm('US_HEIGHT.DISCONNECT.not work', 'err_heighten'),
  alarm('DRAWER.OPEN.not work', 'err_drawer'),
  alarm('US_HEIGHT.OPEN.not work', 'err_heighten_open'),
  alarm('SMOKING_FAN.DISCONNECT.not work', 'err_smoking_fan'),
  alarm('INKJETPRINTER.FIND_EXCEPTION.', 'err_ink_dis'),
  ...WRONG_HEADS.map((info) => ({
    code: `LASER_HEAD.VALUE_WARNNING.${info}`,
    msg: 'device.nl2.error.err_header_no',
  })),
]
