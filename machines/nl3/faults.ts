import { details, type Faults, motors } from '../faults'

/** What people choose from to have the machine complain. */
export const FAULTS: Faults = {
  'FIRE_RECOGNITION.FIND_EXCEPTION.1': 'Flame, first level',
  'FIRE_RECOGNITION.FIND_EXCEPTION.2': 'Flame, second level',
  'FIRE_RECOGNITION.VALUE_WARNNING.': 'Flame sensor fault',
  'FIRMWARE.NOT_MATCHED.': 'Firmware does not match',
  ...details('BOARDS.ELEMENT_NOT_FOUND', {
    motion_gd450: 'Motion board is missing',
    wcb_gd330: 'Carriage board is missing',
  }),
  'BOARDS.EEPROM_ABNORMAL.ZCT': 'Carriage has lost its data',
  'CONTROLLER.TMP_HIGH.MASTER': 'Main board too hot',
  ...motors('MOTOR_DRIVER.ELEMENT_ABNORMAL', {
    ...{ 135: 'X motor fault', 136: 'Y motor fault', 155: 'Second Y motor fault', 137: 'Z motor fault' },
    ...{ 138: 'U motor fault', 139: 'W motor fault' },
  }),
  'MOTOR_LIMIT.ELEMENT_NOT_FOUND.': 'A limit switch is missing',
  ...motors('MOTOR_LIMIT.OPERATION_FAILED', {
    ...{ 140: 'X switch not reached', 141: 'Y switch not reached', 142: 'Z switch not reached' },
    ...{ 156: 'Second Z switch not reached', 143: 'U switch not reached', 144: 'W switch not reached' },
    ...{ 148: 'X switch stuck', 149: 'Y switch stuck', 153: 'Z switch stuck', 154: 'Second Z switch stuck' },
    ...{ 151: 'U switch stuck', 152: 'W switch stuck' },
  }),
  'SMOKING_FAN.NEED_MAINTAIN.': 'Exhaust fan is clogged',
  'AIRPUMP.CUR_ABNORMAL.': 'Air pump fault',
  ...details('BLTOUCH.FIND_EXCEPTION', {
    '': 'Probe fault beside a laser',
    ...{ 'M310 E1': 'Probe does not come out', 'M310 E2': 'Probe does not go in' },
    ...{ 'M310 E3': 'Probe finds nothing', 'M310 E5': 'Probe was touched' },
  }),
  'LASER_HEAD.EEPROM_ABNORMAL.': 'Laser has lost its data',
  'DRIVING_KNIFE.EEPROM_ABNORMAL.': 'Rotating head has lost its data',
  'INKJETPRINTER.EEPROM_ABNORMAL.': 'Ink-jet head has lost its data',
  'LASER_HEAD.FIND_EXCEPTION.': 'Laser fault',
  'GYRO_SENSOR.ELEMENT_ABNORMAL.': 'Tilt sensor fault',
}
