import type { Alarm } from '@lathmere/framework'

/** A fault by the key of the machine's report. */
export const fault = (key: string, name: string, more: Partial<Alarm> = {}): Alarm => ({
  key,
  code: key,
  msg: name.startsWith('device.') ? name : `device.error.${name}`,
  ...more,
})

/** Reports of one part that differ in their last word. */
export const faultsOf = (part: string, names: Readonly<Record<string, string>>): Alarm[] =>
  Object.entries(names).map(([info, name]) => fault(`${part}.${info}`, name))

const UNCOUNTED = { isCounted: false }

export const FIRE = 'FIRE_RECOGNITION.FIND_EXCEPTION.'

export const FAULTS: readonly Alarm[] = [
  fault('FIRMWARE.NOT_MATCHED.', 'qx30_0'),
  ...faultsOf('BOARDS.ELEMENT_NOT_FOUND', {
    '': 'qx30_1',
    motion_gd450: 'qx30_1_1',
    ui_gd330: 'qx30_1_2',
    wcb_gd330: 'qx30_1_3',
  }),
  fault('CONTROLLER.TMP_HIGH.', 'qx16'),
  // The same, so that who ignores the one isn't told the other.
  fault('CONTROLLER.TMP_HIGH.MASTER', 'qx16', { code: 'CONTROLLER.TMP_HIGH.' }),
  fault('WATER_TMP.ELEMENT_NOT_FOUND.', 'qx01_2'),
  fault('WATER_TMP.TMP_HIGH.', 'qx01_1', UNCOUNTED),
  fault('WATER_TMP.TMP_LOW.', 'qx01_0'),
  fault('WATER_LINE.VALUE_LOW.', 'qx30_2'),
  fault('WATER_FLOW.VALUE_LOW.', 'qx30_4'),
  ...faultsOf('MOTOR_DRIVER.ELEMENT_ABNORMAL', {
    'M23 S135': 'qx14_4',
    'M23 S136': 'qx14_5',
    'M23 S137': 'qx14_6',
    'M23 S138': 'qx14_7',
  }),
  fault('MOTOR_LIMIT.ELEMENT_NOT_FOUND.', 'qx14'),
  ...faultsOf('MOTOR_LIMIT.OPERATION_FAILED', {
    'M23 S140': 'qx14_1',
    'M23 S141': 'qx14_2',
    'M23 S142': 'qx14_3',
    'M23 S143': 'qx14_8',
    'M23 S148': 'qx30_5',
    'M23 S149': 'qx30_6',
    'M23 S150': 'qx30_7',
    'M23 S151': 'qx30_8',
  }),
  fault('SMOKING_FAN.CUR_LOW.', 'qx32_0', UNCOUNTED),
  fault('SMOKING_FAN.CUR_HIGH.', 'qx32_1', UNCOUNTED),
  fault('CAMERA.ELEMENT_NOT_FOUND.', 'qx17_0'),
  fault('CAMERA.OPERATION_FAILED.', 'qx17_1'),
  ...faultsOf('ELECTRONICLOCK.OPERATION_FAILED', { 'NOT OPEN': 'qx31_1', 'NOT CLOSE': 'qx31_0' }),
  fault('AIRPUMP.CUR_ABNORMAL.', 'qx31_2'),
  fault('GYRO_SENSOR.MACHINE_TILTED.', 'qx_x_1'),
  fault('SHORT_CIRCUIT_PROTECT.GND_SHORT_CIRCUTE.', 'qx_x_2'),
  fault(FIRE, 'qx_x_3', { type: 'fire' }),
]
