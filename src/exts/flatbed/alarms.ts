import { CLEAN_LENS, type Alarm } from '@lathmere/framework'

/** The alarms of all these machines. */
export const COMMON_ALARMS: readonly Alarm[] = [
  { code: 'Qx06 0', msg: 'device.error.qx06_0' },
  { code: 'Qx10 2', msg: 'device.error.qx10_2' },
  { code: 'Qx14 1', msg: 'device.error.qx14_1' },
  { code: 'Qx14 2', msg: 'device.error.qx14_2' },
  { code: 'Qx14 3', msg: 'device.error.qx14_3' },
  { code: 'Qx14 4', msg: 'device.error.qx14_4' },
  { code: 'Qx14 5', msg: 'device.error.qx14_5' },
  { code: 'Qx14 6', msg: 'device.error.qx14_6' },
  { code: 'Qx14 7', msg: 'device.error.qx14_7' },
  { code: 'Qx20 1', msg: 'device.error.qx20_1' },
  { code: 'Qx20 2', msg: 'device.error.qx20_2' },
  { code: 'Qx20 3', msg: 'device.error.qx20_3' },
  { code: 'Qx20 4', msg: 'device.error.qx20_4' },
  { code: 'Qx20 5', msg: 'device.error.qx20_5' },
  { code: 'Qx16', msg: 'device.error.qx16' },
  { code: 'Wx13', msg: 'device.error.wx13_new', img: CLEAN_LENS },
]

/** The alarms of machines whose laser is cooled by water. */
export const COOLED_ALARMS: readonly Alarm[] = [
  { code: 'Qx01 0', msg: 'device.error.qx01_0' },
  { code: 'Qx01 1', msg: 'device.error.qx01_1' },
  { code: 'Qx01 2', msg: 'device.error.qx01_2' },
  { code: 'Qx02 0', msg: 'device.error.qx02_0' },
  { code: 'Qx03 0', msg: 'device.error.qx03_0' },
  { code: 'Qx05 0', msg: 'device.error.qx05_0' },
  { code: 'Qx05 2', msg: 'device.error.qx05_2' },
  { code: 'Qx08 0', msg: 'device.error.qx08_0' },
  { code: 'Qx09 0', msg: 'device.error.qx09_0' },
  { code: 'Qx09 1', msg: 'device.error.qx09_1' },
  { code: 'Qx11 2', msg: 'device.error.qx11_2' },
  { code: 'Qx14 8', msg: 'device.error.qx14_8' },
  { code: 'Qx17', msg: 'device.error.qx17' },
]
