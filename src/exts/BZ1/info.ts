import { LOCATE_MODE, MACHINE_INFO, type Machine, type MachineInfo } from '@lathmere/framework'
import { AIR_GEARS, type AirGears } from './air'
import type { Bz1Driver } from './driver'
import type { Point, PointerWay } from './head'

/** Millimetres; an axis that the machine does not tell is absent. */
export interface Place {
  readonly x?: number
  readonly y?: number
  readonly z?: number
  readonly u?: number
}

/** What is known of a BZ1. */
export interface Bz1Info extends MachineInfo {
  /** Its own number for what it does, which is finer than the common status. */
  readonly state: number
  /** How a job is placed on the material: by the red cross or the weak beam. */
  readonly gMode: number
  /** Where the head stands, as it was read last; Z grows downwards. */
  readonly place: Readonly<Point> & { readonly z?: number }
  /** Where the head stood when this browser sent its last job: the job counts from there. */
  readonly sentFrom?: Readonly<Point> & { readonly jobId?: string }
  /** The way from the beam to the measuring probe. */
  readonly probe: Readonly<Point>
  /** How the cross wanders as the head sinks; absent when the machine was not calibrated. */
  readonly crossWay?: PointerWay
  /** Where the probe is reset. */
  readonly probeRest?: Readonly<Point>
  /** False while the probe has to be reset, or is broken. */
  readonly canMeasure: boolean

  readonly usbKey: boolean
  readonly sdCard: boolean
  readonly coverIsClose: boolean
  /** Which riser the machine stands on, 0 for none; and the set of risers that it reports, 2 for one of four. */
  readonly floor: number
  readonly hasRiseUp?: number
  /** The laser's temperature in degrees Celsius. */
  readonly temperature?: number

  /** Its settings. */
  readonly flameAlarm?: number
  readonly moveStop?: boolean
  readonly beeperEnable?: boolean
  readonly fillLight?: number
  readonly smokingFan?: boolean
  /** Seconds for which the air assist goes on after a job. */
  readonly airAssistCloseDelay?: number

  /** Wired accessories. */
  readonly hasAirAssist?: boolean
  readonly airPump?: boolean
  readonly airPumpV2?: boolean
  readonly fireExtinguishingBox?: boolean
  /** The air of the newer pump while it cuts, in percent. */
  readonly airflow?: number

  /** What the phone keeps for it: gears of the older pump, and whether the feeder goes back after a job. */
  readonly airGears: AirGears
  readonly feederReturns: boolean
  /** The user wants to be told when the laser head needs cleaning. */
  readonly remindsOfCleaning: boolean

  /** The steps in which the user moves the head by hand, in mm/s and millimetres. */
  readonly steps: Readonly<Record<'xy_move_speed' | 'xy_move_distance' | 'z_move_distance', number>>

  /** Hours and jobs. */
  readonly workTime?: number
  readonly workTimes?: number
  readonly standByTime?: number
}
export type Bz1 = Machine<Bz1Info, Bz1Driver>

export const BZ1_INFO: Bz1Info = {
  ...MACHINE_INFO,
  state: 0,
  gMode: LOCATE_MODE.RED_CROSS,
  place: { x: 0, y: 0 },
  probe: { x: 0, y: 0 },
  canMeasure: true,
  usbKey: true,
  sdCard: true,
  coverIsClose: true,
  floor: 0,
  airGears: AIR_GEARS,
  feederReturns: true,
  remindsOfCleaning: true,
  steps: { xy_move_speed: 100, xy_move_distance: 50, z_move_distance: 10 },
}

/** The build of the main board's firmware: the third number of its version. */
export const buildOf = ({ version }: Bz1Info): number => Number(version.split('.')[2])
