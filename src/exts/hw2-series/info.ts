import { MACHINE_INFO, type Driver, type Machine, type MachineInfo } from '@lathmere/framework'
import { DEFAULT_LASER_WATTS } from './config'
import type { Sight } from './sight'

/** Percent of the air pump's strength. */
export interface AirAssist {
  readonly engrave: number
  readonly cut: number
}

/** Settings have the names under which the machine keeps them. */
export interface Hw2Info extends MachineInfo {
  /** Hours, and jobs. */
  readonly workTime?: number
  readonly standByTime?: number
  readonly workTimes?: number
  readonly isLidOpen?: boolean
  readonly isDrawerOpen?: boolean
  /** 0 off, 1 low, 3 high. */
  readonly flameLevelHLSelect?: number
  /** The exhaust fan runs, and for how many seconds after a job. */
  readonly purifierEnable?: boolean
  readonly purifierTimeout?: number
  /** Brightness of the light over the bed, from 0 to 255. */
  readonly fillLightBrightness?: number
  /** "M37S" and a number from 1 to 10. */
  readonly motionPowerCut?: string
  readonly beepEnable?: boolean
  /** Whether the head has a probe, which only newer models tell; with others the serial number does. */
  readonly hasProbe?: boolean
  /** Whether the safety key of newer models is in. */
  readonly hasKey?: boolean
  /** The way from the laser spot to the place that the probe measures, as "X68Y-0.6Z0". */
  readonly laserMeasureOffset?: string
  /** Jobs that it offers without the application. */
  readonly offlineProtoModeEnable?: boolean
  readonly offlineProtoProModeEnable?: boolean
  readonly offlineOptionModeEnable?: boolean

  // What the application keeps for each machine

  readonly isCheckDrawer: boolean
  /** The feeder drives back after a job. */
  readonly isFinishReset: boolean
  readonly airPumpConfig: AirAssist
  /** Photos of dark material are brighter. */
  readonly isExposureIncrease: boolean
  /** Whether newer models speed up twice as fast along the bed. */
  readonly isXAxisAccelBoost?: boolean
}
/** Values that the application keeps for machines that don't. */
export type Kept = Pick<
  Hw2Info,
  'isCheckDrawer' | 'isFinishReset' | 'airPumpConfig' | 'isExposureIncrease' | 'isXAxisAccelBoost'
>

/** Purposes of the head: to rest, to measure one place after another, or to be left alone by others. */
export type HeadMode = 'P_IDLE' | 'P_MEASURE' | 'P_WORK_BUSY'

export interface Hw2Driver extends Driver, Sight {
  configure(values: object, key: string): Promise<unknown>
  /** Neither works nor measures. */
  isFree(): Promise<boolean>
  isLidOpen(): Promise<boolean>
  /** Gets a machine that rests ready for its user. */
  greet(): Promise<unknown>
  switchMode(mode: HeadMode): Promise<unknown>
  /** Drives the head, and ends when it is there; the place is in millimetres of the bed. */
  driveHead(place: Point & { readonly z?: number }, feed?: number): Promise<unknown>
  driveHome(): Promise<unknown>
  headPlace(): Promise<Point>
  /** Records that it has kept of a flame. */
  fireRecords(): Promise<Blob>
  removeFireRecords(): Promise<unknown>
}
export interface Point {
  readonly x: number
  readonly y: number
}

export type Hw2<Info extends Hw2Info = Hw2Info, D extends Hw2Driver = Hw2Driver> = Machine<Info, D>

export const HW2_INFO: Hw2Info = {
  ...MACHINE_INFO,
  power: DEFAULT_LASER_WATTS,
  isCheckDrawer: true,
  isFinishReset: true,
  isExposureIncrease: false,
  airPumpConfig: { engrave: 100, cut: 100 },
}
