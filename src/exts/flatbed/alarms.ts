import { CLEAN_LENS, type Alarm } from '@lathmere/framework'

/** An alarm by the name of its text. */
export const alarm = (code: string, msg = code.toLowerCase().replace(' ', '_')): Alarm => ({
  code,
  msg: `device.error.${msg}`,
})

const each = (group: string, ...numbers: number[]) => numbers.map((number) => alarm(`${group} ${number}`))

/** The alarms of all these machines. */
export const COMMON_ALARMS: readonly Alarm[] = [
  ...each('Qx06', 0),
  ...each('Qx10', 2),
  ...each('Qx14', 1, 2, 3, 4, 5, 6, 7),
  ...each('Qx20', 1, 2, 3, 4, 5),
  alarm('Qx16'),
  { ...alarm('Wx13', 'wx13_new'), img: CLEAN_LENS },
]

/** The alarms of machines whose laser is cooled by water. */
export const COOLED_ALARMS: readonly Alarm[] = [
  ...each('Qx01', 0, 1, 2),
  ...each('Qx02', 0),
  ...each('Qx03', 0),
  ...each('Qx05', 0, 2),
  ...each('Qx08', 0),
  ...each('Qx09', 0, 1),
  ...each('Qx11', 2),
  ...each('Qx14', 8),
  alarm('Qx17'),
]
