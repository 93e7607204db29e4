import { toFixedNumber } from '@lathmere/common'

/** Way of the belt's axis for a millimetre, as it leaves the factory. */
const NOMINAL = 0.7459

/** Users see how long a drawn length comes out, in percent; the machine keeps the multiple of its axis. */
export const beltMultiple = (percent: number): number => toFixedNumber((100 / percent) * NOMINAL, 6)
export const beltRate = (multiple: unknown): number => toFixedNumber(100 / ((Number(multiple) || NOMINAL) / NOMINAL), 3)
