/*
 * Lists the alarms of the machine, pairing the code of a report with the key of the text for it. A
 * code is made of three parts joined by dots, and the helpers differ in how they fill them: alarm
 * takes the code whole, alarms adds the third part from the keys of a record, and flame adds it
 * from a level and marks the entry as fire. ALARMS spreads their results into one flat list,
 * together with an entry for each of the wrong heads.
 */
import type { Alarm } from '@lathmere/framework'

/** An alarm by the machine's report: its module, its type and what it says. */
const alarm = (code: string, msg: string): Alarm => ({ code, msg })

/** Several with one module and type, by what they say. */
const alarms = (report: string, texts: Readonly<Record<string, string>>): Alarm[] =>
  Object.entries(texts).map(([info, msg]) => alarm(`${report}.${info}`, msg))

/**
 * Level '1' gives the code FIRE_RECOGNITION.FIND_EXCEPTION.1. The type is added here because alarm
 * sets nothing but code and msg.
 */
const flame = (level: string, msg: string): Alarm => ({
  ...alarm(`FIRE_RECOGNITION.FIND_EXCEPTION.${level}`, msg),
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

/**
 * A code that ends in a dot has an empty third part, and the dot belongs to it; the key '' under
 * BLTOUCH gives BLTOUCH.FIND_EXCEPTION. in the same way. Spelling, blanks and capitals are part of
 * a code too, so VALUE_WARNNING must not be tidied up here alone. Several codes may share a text,
 * as M310 E1, E2, E3 and E5 do, but a code should stand here once.
 */
export const ALARMS: readonly Alarm[] = [
  alarm('FIRMWARE.NOT_MATCHED.', 'device.error.qx30_0'),
  ...alarms('BOARDS.ELEMENT_NOT_FOUND', { motion_gd450: 'device.error.qx30_1_1', wcb_gd330: 'device.error.qx30_1_3' }),
  alarm('BOARDS.EEPROM_ABNORMAL.ZCT', 'device.error.qx30_1_4'),
  alarm('CONTROLLER.TMP_HIGH.MASTER', 'device.error.qx16'),
  ...alarms('MOTOR_DRIVER.ELEMENT_ABNORMAL', {
    'M23 S135': 'device.error.qx14_4',
    'M23 S136': 'device.error.qx14_5',
    'M23 S155': 'device.error.qx14_155',
    'M23 S137': 'device.error.qx14_137',
    'M23 S138': 'device.error.qx14_7',
    'M23 S139': 'device.error.qx14_9',
  }),
  alarm('MOTOR_LIMIT.ELEMENT_NOT_FOUND.', 'device.error.qx14'),
  ...alarms('MOTOR_LIMIT.OPERATION_FAILED', {
    'M23 S140': 'device.error.qx14_1',
    'M23 S141': 'device.error.qx14_2',
    'M23 S142': 'device.error.qx14_3',
    'M23 S156': 'device.error.qx14_33',
    'M23 S143': 'device.error.qx14_8',
    'M23 S144': 'device.error.qx14_10',
    'M23 S148': 'device.error.qx30_5',
    'M23 S149': 'device.error.qx30_6',
    'M23 S153': 'device.error.qx30_7_1',
    'M23 S154': 'device.error.qx30_7_2',
    'M23 S151': 'device.error.qx30_8',
    'M23 S152': 'device.error.qx30_9',
  }),
  alarm('SMOKING_FAN.NEED_MAINTAIN.', 'device.error.err_smoking_fan_block'),
  alarm('AIRPUMP.CUR_ABNORMAL.', 'device.error.qx31_2'),
  alarm('GYRO_SENSOR.MACHINE_TILTED.', 'device.error.err_incline'),
  alarm('GYRO_SENSOR.MACHINE_MOVING.', 'device.error.err_device_moving'),
  flame('1', 'device.error.err_flame_check_error'),
  flame('2', 'device.error.err_flame_check_fatal'),
  ...alarms('BLTOUCH.FIND_EXCEPTION', {
    'M310 E1': 'device.error.err_ink_bltouch',
    'M310 E2': 'device.error.err_ink_bltouch',
    'M310 E3': 'device.error.err_ink_bltouch',
    'M310 E5': 'device.error.err_ink_bltouch',
    '': 'device.error.err_laser_bltouch',
  }),
  alarm('LASER_HEAD.EEPROM_ABNORMAL.', 'device.error.err_laser_eeppom'),
  alarm('DRIVING_KNIFE.EEPROM_ABNORMAL.', 'device.error.err_knife_eeppom'),
  alarm('INKJETPRINTER.EEPROM_ABNORMAL.', 'device.error.err_ink_eeppom'),
  alarm('LASER_HEAD.FIND_EXCEPTION.', 'device.error.err_laser_head'),
  alarm('GYRO_SENSOR.ELEMENT_ABNORMAL.', 'device.error.err_gyro'),
  alarm('FIRE_RECOGNITION.VALUE_WARNNING.', 'device.error.error_flame'),
  alarm('US_HEIGHT.DISCONNECT.not work', 'device.error.err_heighten'),
  alarm('DRAWER.OPEN.not work', 'device.error.err_drawer'),
  alarm('US_HEIGHT.OPEN.not work', 'device.error.err_heighten_open'),
  alarm('SMOKING_FAN.DISCONNECT.not work', 'device.error.err_smoking_fan'),
  alarm('INKJETPRINTER.FIND_EXCEPTION.', 'device.error.err_ink_dis'),
  ...WRONG_HEADS.map((info) => ({
    code: `LASER_HEAD.VALUE_WARNNING.${info}`,
    msg: 'device.nl2.error.err_header_no',
  })),
]
