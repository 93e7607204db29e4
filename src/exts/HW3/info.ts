import type { Machine } from '@lathmere/framework'
import { HW2_INFO, type Hw2Driver, type Hw2Info } from '../hw2-series/info'

/** Settings have the names under which the machine keeps them. */
interface Hw3Info extends Hw2Info {
  /** The least power for engraving and for cutting, and the speed of the exhaust fan, in percent. */
  readonly motionMinPowerCarve?: number
  readonly motionMinPowerCutting?: number
  readonly smokeFanSpeed?: number
}
export interface Hw3Driver extends Hw2Driver {
  lockLid(isLocked: boolean): Promise<unknown>
  /** Begins the job that it holds, without a hand at its button. The lid has to be locked. */
  start(): Promise<unknown>
}
export type Hw3 = Machine<Hw3Info, Hw3Driver>

export const HW3_INFO: Hw3Info = { ...HW2_INFO, hasProbe: true, airPumpConfig: { engrave: 10, cut: 100 } }
