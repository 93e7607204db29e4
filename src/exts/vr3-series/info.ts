import type { Machine } from '@lathmere/framework'
import { VR_INFO, type VrDriver, type VrInfo } from '../vr/info'

/** Settings have the names under which the machine keeps them. */
export interface Vr3Info extends VrInfo {
  /** Height of the head in millimetres, once the machine has told it. */
  readonly z?: number
  /** How long a drawn length comes out on the belt, in percent, and how far it runs askew. */
  readonly ConveyorURate: number
  readonly ConveyorAngleCompensate: number
  /** Millimetres by which the infrared source is in focus elsewhere. */
  readonly zPositionSecondCompensate?: number
  /** "NORMAL", or "HANDLE" where the user holds the work. */
  readonly workingMode?: string
  readonly beepEnable?: boolean
  /** Seconds. */
  readonly purifierTimeout?: number
  /** Parts that the machine has reported as broken since it was connected. */
  readonly faults: readonly Fault[]
}
export type Fault = 'height' | 'attachment' | 'fan'

export type Vr3Driver = VrDriver & {
  /** Sets its clock and asks which alarms are on. */
  greet(): Promise<unknown>
}
export type Vr3 = Machine<Vr3Info, Vr3Driver>

export const VR3_INFO: Vr3Info = {
  ...{ ...VR_INFO, power: [20, 20] },
  ...{ ConveyorURate: 100, ConveyorAngleCompensate: 0, faults: [] },
}
