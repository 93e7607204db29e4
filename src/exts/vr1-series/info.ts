import type { Machine } from '@lathmere/framework'
import { VR_INFO, type VrDriver, type VrInfo } from '../vr/info'

/** Settings have the names under which the machine keeps them. */
export interface Vr1Info extends VrInfo {
  /** The move that the head is at; one that follows takes its place. */
  readonly move?: object
  /** Whether it knows where its head is. */
  readonly isHomed: boolean
  readonly isHoming: boolean
  /** The speed of the extender's platform while it shows a frame, in mm/s. */
  readonly platformSpeed?: number
  /** The infrared source is brought to its temperature before a job that uses it. */
  readonly enablePreheat?: boolean
  /** "NORMAL", or "HANDLE" where the user holds the work. */
  readonly workingMode?: string
  readonly homeAfterPowerOn?: boolean
  /** Seconds for which the purifier goes on after a job. */
  readonly purifierTimeout?: number
  readonly beepEnable?: boolean
}

export interface Vr1Driver extends VrDriver {
  /** Asks where the head is, as far as the machine knows. */
  readHeight(): Promise<unknown>
  /** Moves the head, and ends when it is there; without a reference position it looks for that first. */
  moveTo(z: number): Promise<unknown>
  /** The platform shows the frame at this speed from now on, in mm/s. */
  setPlatformSpeed(speed: number): Promise<unknown>
  /** Moves the extender's platform; for its installation. */
  movePlatform(request: object): Promise<unknown>
  /** Traces a program that is no job's. */
  trace(program: string, mode: string): Promise<unknown>
}
export type Vr1 = Machine<Vr1Info, Vr1Driver>

export const VR1_INFO: Vr1Info = { ...VR_INFO, power: [10, 2], isHomed: false, isHoming: false }
