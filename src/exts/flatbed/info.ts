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
  /** Whether neither a job waits there nor one runs. */
  isFree(): Promise<boolean>
  /** Runs an upload, after which a job waits for the button. */
  handOver(upload: () => Promise<unknown>): Promise<void>
  /** Takes a photo of the bed, with the grid by which it is laid straight. */
  photo(request: object): Promise<{ photo: Blob; grid: string }>
  /** Measures the height of what lies there (mm); not a number when the machine sees no surface. */
  measure(place: Place): Promise<number>
}
export type Flatbed = Machine<FlatbedInfo, FlatbedDriver>

export const FLATBED_INFO: FlatbedInfo = MACHINE_INFO
