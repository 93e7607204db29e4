import {
  LOCATE_MODE,
  MACHINE_INFO,
  type Driver,
  type FirmwareVersion,
  type Machine,
  type MachineInfo,
} from '@lathmere/framework'
import { AIR_GEARS, type AirGears } from './air'
import type { Axis, HOME } from './commands'
import type { Point, PointerWay } from './head'
import type { Probe } from './probe'

/** Millimetres; an axis that the machine does not tell is absent. */
export interface Place {
  readonly x?: number
  readonly y?: number
  readonly z?: number
  readonly u?: number
}

/** The place of the head, and the pointer, by which the user points at something. */
interface Pointing extends Pick<Bz1Info, 'place' | 'gMode'> {
  /** Places along Y (mm) at which the machine, and not the user, has left the head since. */
  readonly leftAt: readonly number[]
}

/** Facts about a BZ1. */
export interface Bz1Info extends MachineInfo {
  /** Its own number for what it does, which is finer than the common status. */
  readonly state: number
  /** Pointer by which a job is placed on the material: 0 is the red cross, 1 the weak beam. */
  readonly gMode: number
  /** Place of the head (mm), as it was read last; Z grows downwards. */
  readonly place: Readonly<Point> & { readonly z?: number }
  /** Place of the head when this browser sent its last job (mm): the job counts from there. */
  readonly sentFrom?: Readonly<Point> & { readonly jobId?: string }
  /** What the user had pointed at when the machine last began to drive its head for this browser. */
  readonly lastPointing?: Pointing
  /** The way from the beam to the measuring probe. */
  readonly probe: Readonly<Point>
  /** Way of the cross as the head sinks; absent when the machine was not calibrated. */
  readonly crossWay?: PointerWay
  /** Place at which the probe is reset (mm). */
  readonly probeRest?: Readonly<Point>
  /** False while the probe has to be reset, or is broken. */
  readonly canMeasure: boolean

  readonly usbKey: boolean
  readonly sdCard: boolean
  readonly coverIsClose: boolean
  /** Riser on which the machine stands, 0 for none; and the set of risers that it reports, 2 for one of four. */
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

  /** Settings that the phone keeps for it: gears of the older pump, and whether the feeder goes back after a job. */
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
export interface Bz1Driver extends Driver {
  /** Reads what a job depends on: place and light of the head, once it has arrived there, and whether air is blown. */
  readHead(): Promise<void>
  /** The machine doesn't tell by itself that it was put on its risers. */
  readRisers(): Promise<void>
  /** Follows the head until the machine is lost. */
  followHead(): Promise<void>
  /** Moves the head by millimetres at a speed in mm/s, as far as the bed's edge or focused material lets it. */
  jog(axis: Axis, distance: number, speed: number): Promise<unknown>
  /** Drives the head to the zero of its axes. */
  home(axes: keyof typeof HOME): Promise<unknown>
  locateBy(gMode: number): Promise<void>
  readonly probe: Probe
  /**
   * How far the head has to sink until the material at this place of the page is in focus, or what the pointer shows.
   */
  distanceTo(point?: Point): Promise<number>
  /** Brings a probe that hangs out back to its rest. */
  resetProbe(): Promise<void>
  readVersion(): Promise<readonly FirmwareVersion[] | undefined>
  hasCard(): Promise<boolean>
  /** Whether it has room for a job. */
  takesFiles(): Promise<boolean>
  probeState(): Promise<number | undefined>
  /** Bright light disturbs its flame sensor. */
  isBlinded(): Promise<boolean>
  fireLevel(): Promise<number | undefined>
  /** Number of phones and computers that are connected to it. */
  listeners(): Promise<number>
  testAirPump(): Promise<unknown>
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
