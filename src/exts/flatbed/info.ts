import { MACHINE_INFO, type Driver, type Machine, type MachineInfo } from '@lathmere/framework'

/** Facts about an enclosed machine with a camera over its bed. */
export interface FlatbedInfo extends MachineInfo {
  /** Hours, and jobs. */
  readonly workTime?: number
  readonly standByTime?: number
  readonly workTimes?: number
  /** Whether it takes no job without its purifier. */
  readonly purifierCheck?: boolean
  /** Nothing before the machine has told it. */
  readonly isLidOpen?: boolean
  /** Power of the light that shows the place (%). */
  readonly laserPower?: number
}

/** A part of the bed, in millimetres. */
interface Place {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface FlatbedDriver extends Driver {
  /** Neither waits a job there nor does one run. */
  isFree(): Promise<boolean>
  /** Counts as sent what this uploads. */
  handOver(upload: () => Promise<unknown>): Promise<void>
  /** What the camera sees, and the grid by which it is laid straight. */
  photo(request: object): Promise<{ photo: Blob; grid: string }>
  /** How high lies what is there; fails when the machine cannot tell. */
  measure(place: Place): Promise<number>
}
export type Flatbed = Machine<FlatbedInfo, FlatbedDriver>

export const FLATBED_INFO: FlatbedInfo = MACHINE_INFO
