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
