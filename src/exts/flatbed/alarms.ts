import type { Alarm } from '@lathmere/framework'

/** By the names of their texts. */
const alarm = (code: string): Alarm => ({
  code,
  msg: `device.error.${code === 'Wx13' ? 'wx13_new' : code.toLowerCase().replace(' ', '_')}`,
})

const each = (group: string, ...numbers: number[]) => numbers.map((number) => alarm(`${group} ${number}`))

/** Of all these machines. */
export const COMMON_ALARMS: readonly Alarm[] = [
  ...[...each('Qx06', 0), ...each('Qx10', 2), ...each('Qx14', 1, 2, 3, 4, 5, 6, 7), ...each('Qx20', 1, 2, 3, 4, 5)],
  ...[alarm('Qx16'), alarm('Wx13')],
]

/** Of those whose laser is cooled by water. */
export const COOLED_ALARMS: readonly Alarm[] = [
  ...[...each('Qx01', 0, 1, 2), ...each('Qx02', 0), ...each('Qx03', 0), ...each('Qx05', 0, 2)],
  ...[...each('Qx08', 0), ...each('Qx09', 0, 1), ...each('Qx11', 2), ...each('Qx14', 8), alarm('Qx17')],
]
