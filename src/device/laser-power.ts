import type { MachineInfo } from '@/extension-framework'

/** Watts of a machine's laser, or of each of its lasers. */
export type Power = MachineInfo['power']

export const sortPower = (power?: Power, direction = 1) =>
  Array.isArray(power) ? [...power].sort((a, b) => (a - b) * direction) : power

/** Whether values for one laser suit the other, too. Those for an unknown one suit any. */
export const isSamePower = (current: Power, next: Power): boolean =>
  !current || String(sortPower(current)) === String(sortPower(next))
