import type { Alarm } from '@lathmere/framework'

const alarm = (code: string, name: string, more: Partial<Alarm> = {}): Alarm => ({
  code,
  msg: `device.error.${name}`,
  ...more,
})

/** Warnings that end a job, by the part of the machine that gives them. */
export const WARNINGS: readonly Alarm[] = [
  alarm('GYRO_SENSOR', 'err_moving_check'),
  alarm('FIRE_RECOGNITION', 'err_flame_check', { type: 'fire' }),
]

const NUMBERED = [
  'Qx06 0',
  'Qx10 2',
  'Qx14 1',
  'Qx14 2',
  'Qx14 3',
  'Qx14 4',
  'Qx14 5',
  'Qx14 6',
  'Qx14 7',
  'Qx16',
  'Qx21 1',
  'Qx20 1',
  'Qx20 2',
  'Qx20 3',
  'Qx20 4',
  'Qx20 5',
]

export const ERRORS: readonly Alarm[] = [
  ...WARNINGS,
  ...NUMBERED.map((code) => alarm(code, code.toLowerCase().replace(' ', '_'))),
  alarm('Wx13', 'wx13_new'),
]
