import { toFixedNumber } from '@lathmere/common'

/** Place of the blade's axis when it leaves the factory (mm); depths in programs count from there. */
export const BLADE_BASE = 21

/** The depth of the blade's axis for a pressure in grams, as it was measured: the two stretches do not meet. */
export function bladeDepth(pressure: number): number {
  if (pressure >= 45 && pressure < 100) return toFixedNumber((pressure + 204.83) / 11.873 - BLADE_BASE, 1)
  if (pressure >= 100 && pressure <= 360) return toFixedNumber((pressure + 1530.8) / 65.186 - BLADE_BASE, 1)
  return -BLADE_BASE
}
