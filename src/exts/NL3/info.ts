import { HEAD_CODE, type ToolType } from '@lathmere/common'
import {
  MACHINE_INFO,
  type Around,
  type Driver,
  type Machine,
  type MachineInfo,
  type Transfer,
} from '@lathmere/framework'
import type { HeadRecords } from './head-records'
import type { Offsets } from './offsets'
import type { TestPlace } from './print-head'

/** Millimetres of the bed. */
export interface Place {
  readonly x: number
  readonly y: number
}

/** Place of the head on its axes: at Z 0 it is up, and free to go anywhere. */
export interface HeadPlace extends Place {
  /** NaN when the machine doesn't tell it. */
  readonly z: number
}

/** Heads on the carriage, by the codes of the machine. */
export interface FittedHeads {
  readonly active: number
  readonly passive: number
  /** The lever that holds the active head is closed. */
  readonly isLocked: boolean
}

/** Parts that are fitted, closed and plugged in; missing until the machine has told it. */
export interface Parts {
  readonly isCovered?: boolean
  readonly hasKey?: boolean
  /** Material lies on the board, or the machine stands on a riser, whose door has to be closed. */
  readonly hasBaseBoard?: boolean
  readonly hasRiser?: boolean
  readonly isRiserClosed?: boolean
  readonly hasFan?: boolean
  readonly hasPurifier?: boolean
  readonly hasAirPump?: boolean
}

/** Settings have the names under which the machine keeps them. */
export interface Nl3Info extends MachineInfo, FittedHeads, Parts {
  readonly offsets: Offsets
  /** Place of the red cross, as it was told last. */
  readonly place?: Place
  /** Hours for which it has worked and waited, and the number of its jobs. */
  readonly workTime?: number
  readonly standByTime?: number
  readonly workTimes?: number
  /** Brightness of the light over the bed, from 0 to 255. */
  readonly fillLightBrightness?: number
  /** Seconds that the purifier goes on after a job. */
  readonly purifierTimeout?: number
  /** Strength of the purifier, from 0 to 255. */
  readonly purifierSpeed?: number
  /** Whether it tells when the purifier is clogged. */
  readonly purifierBlockAlarm?: boolean
  /** "NORMAL" when it stops as soon as somebody moves it. */
  readonly workingMode?: string
  /** Strength of the air pump while the laser cuts, and while it engraves. */
  readonly airassistCut?: number
  readonly airassistGrave?: number
  /** The level of the flame alarm; 0 is off. */
  readonly flameLevelHLSelect?: number
  readonly beepEnable?: boolean
}

export interface Nl3Driver extends Driver {
  configure(values: object, key: string): Promise<unknown>
  /** Reads which heads are on the carriage. */
  readHeads(): Promise<FittedHeads>
  readonly headRecords: HeadRecords
  /** Counters of how often each head was fitted. */
  countHeads(): Promise<object>
  /** Place of the red cross (mm). */
  headPlace(): Promise<Place>
  /** Moves the head, and ends when it has arrived. */
  moveHead(place: Place): Promise<unknown>
  /** A program that is no job: the machine waits for its button, and then works with this tool. */
  sendProgram(path: string, tool: ToolType, transfer: Transfer, around?: Around): Promise<void>
  /** Neither works nor measures. */
  isFree(): Promise<boolean>
  isHoming(): Promise<boolean>
  /** Whether it was kept from finding its reference position. */
  hasLostHome(): Promise<boolean>
  /** Whether the ink head answers: its cable is plugged in by hand. */
  hasInkHead(): Promise<boolean>
  /** The distance from the head to the material below it, in millimetres; the head stays where it is. */
  measureHere(): Promise<number>
  /** Measures that distance at a place on the bed. */
  measureAt(place: Place): Promise<number>
  markPoints(onPoint: (place: Place) => void, signal: AbortSignal): Promise<void>
  /** All nozzles of the ink head spray once. */
  testInk(place: TestPlace): Promise<void>
  /** Drives the head some millimetres to the right, or downwards. */
  jog(axis: keyof Place, way: number): Promise<unknown>
  /** Takes over where the head is, once one that was driven so has arrived. False when it goes on moving. */
  awaitHead(): Promise<boolean>
  /** Drives it to its origin. */
  goHome(): Promise<unknown>
}
export type Nl3 = Machine<Nl3Info, Nl3Driver>

export const NL3_INFO: Nl3Info = {
  ...MACHINE_INFO,
  active: HEAD_CODE.NO_ACTIVE,
  passive: HEAD_CODE.NO_PASSIVE,
  isLocked: false,
  offsets: { laser: [], printer: [], active_cut: [] },
}
