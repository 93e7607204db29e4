import type { Alarm } from '@lathmere/framework'

const alarm = (code: string, msg: string, more: Partial<Alarm> = {}): Alarm => ({
  code,
  msg,
  ...more,
})

/** Warnings that end a job, by the part of the machine that gives them. */
export const WARNINGS: readonly Alarm[] = [
  alarm('GYRO_SENSOR', 'device.error.err_moving_check'),
  alarm('FIRE_RECOGNITION', 'device.error.err_flame_check', { type: 'fire' }),
]
