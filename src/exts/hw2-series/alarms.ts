/*
 * Lists the faults that a machine of this series can report, each with the key of its report and
 * the text for the user. Single faults are built by fault, and groups with a common beginning by
 * faultsOf, which calls fault for each ending. The code equals the key unless an entry overrides
 * it, because the additions are spread last.
 */
import type { Alarm } from '@lathmere/framework'

/** A fault by the key of the machine's report. */
export const fault = (key: string, msg: string, more: Partial<Alarm> = {}): Alarm => ({
  key,
  code: key,
  msg,
  ...more,
})

/** Reports of one part that differ in their last word. */
export const faultsOf = (part: string, texts: Readonly<Record<string, string>>): Alarm[] =>
  Object.entries(texts).map(([info, msg]) => fault(`${part}.${info}`, msg))

/**
 * Goes in as the last argument of fault, so it adds its field and leaves key, code and text as
 * they are.
 */
const UNCOUNTED = { isCounted: false } satisfies Partial<Alarm>

/**
 * The whole key, with its final dot: it is passed to fault directly, which adds nothing to it.
 */
export const FIRE = 'FIRE_RECOGNITION.FIND_EXCEPTION.'

/**
 * Keys given to fault must be complete, while faultsOf puts the dot in itself:
 * "MOTOR_LIMIT.OPERATION_FAILED" with "M23 S140" becomes "MOTOR_LIMIT.OPERATION_FAILED.M23 S140".
 * A dot at the end of the part would be doubled.
 */
export const FAULTS: readonly Alarm[] = [
  fault('FIRMWARE.NOT_MATCHED.', 'device.error.qx30_0'),
  ...faultsOf('BOARDS.ELEMENT_NOT_FOUND', {
    '': 'device.error.qx30_1',
    motion_gd450: 'device.error.qx30_1_1',
    ui_gd330: 'device.error.qx30_1_2',
    wcb_gd330: 'device.error.qx30_1_3',
  }),
  fault('CONTROLLER.TMP_HIGH.', 'device.error.qx16'),
  // The same, so that who ignores the one isn't told the other.
  fault('CONTROLLER.TMP_HIGH.MASTER', 'device.error.qx16', { code: 'CONTROLLER.TMP_HIGH.' }),
  fault('WATER_TMP.ELEMENT_NOT_FOUND.', 'device.error.qx01_2'),
  fault('WATER_TMP.TMP_HIGH.', 'device.error.qx01_1', UNCOUNTED),
  fault('WATER_TMP.TMP_LOW.', 'device.error.qx01_0'),
  fault('WATER_LINE.VALUE_LOW.', 'device.error.qx30_2'),
  fault('WATER_FLOW.VALUE_LOW.', 'device.error.qx30_4'),
  ...faultsOf('MOTOR_DRIVER.ELEMENT_ABNORMAL', {
    'M23 S135': 'device.error.qx14_4',
    'M23 S136': 'device.error.qx14_5',
    'M23 S137': 'device.error.qx14_6',
    'M23 S138': 'device.error.qx14_7',
  }),
  fault('MOTOR_LIMIT.ELEMENT_NOT_FOUND.', 'device.error.qx14'),
  ...faultsOf('MOTOR_LIMIT.OPERATION_FAILED', {
    'M23 S140': 'device.error.qx14_1',
    'M23 S141': 'device.error.qx14_2',
    'M23 S142': 'device.error.qx14_3',
    'M23 S143': 'device.error.qx14_8',
    'M23 S148': 'device.error.qx30_5',
    'M23 S149': 'device.error.qx30_6',
    'M23 S150': 'device.error.qx30_7',
    'M23 S151': 'device.error.qx30_8',
  }),
  fault('SMOKING_FAN.CUR_LOW.', 'device.error.qx32_0', UNCOUNTED),
  fault('SMOKING_FAN.CUR_HIGH.', 'device.error.qx32_1', UNCOUNTED),
  fault('CAMERA.ELEMENT_NOT_FOUND.', 'device.error.qx17_0'),
  fault('CAMERA.OPERATION_FAILED.', 'device.error.qx17_1'),
  ...faultsOf('ELECTRONICLOCK.OPERATION_FAILED', {
    'NOT OPEN': 'device.error.qx31_1',
    'NOT CLOSE': 'device.error.qx31_0',
  }),
  fault('AIRPUMP.CUR_ABNORMAL.', 'device.error.qx31_2'),
  fault('GYRO_SENSOR.MACHINE_TILTED.', 'device.error.qx_x_1'),
  fault('SHORT_CIRCUIT_PROTECT.GND_SHORT_CIRCUTE.', 'device.error.qx_x_2'),
  fault(FIRE, 'device.error.qx_x_3', { type: 'fire' }),
]
