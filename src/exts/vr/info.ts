import {
  MACHINE_INFO,
  type Driver,
  type Job,
  type Machine,
  type MachineInfo,
  type PageForm,
  type Program,
} from '@lathmere/framework'
import type { DelayTables, LightSource } from './light'

/** Facts about an enclosed marker with two light sources. Settings have the names under which it keeps them. */
export interface VrInfo extends MachineInfo {
  /** The delays of the mirrors that lead the beam, by light source. */
  readonly delays: DelayTables
  readonly flameAlarm?: boolean
  /** Whether it stops, and takes no job, while its cover is open. */
  readonly gapCheck?: boolean
  readonly isCoverOpen?: boolean
  /** Whether newer models don't start at their pedal or button while the cover is open. */
  readonly gapCheckWithKey?: boolean
  /** Older machines have no safety key, and say nothing of one. */
  readonly hasKey?: boolean
  readonly purifierExist?: boolean
  /** Height of the head in millimetres, once the machine has told it. */
  readonly z?: number
  /** The piece for which its user has focused last, by the values of its page, and the height of the head then (mm). */
  readonly focused?: { readonly z?: number; readonly mode: string } & Pick<PageForm, 'thickness' | 'material'>
}

export interface VrDriver extends Driver {
  /** Whose outline it traces over and over. */
  readonly traced?: Job
  frame(program: Program, job: Job): Promise<unknown>
  configure(values: object, key: string): Promise<unknown>
  /** Answers both tables as they are then. */
  setDelays(light: LightSource, values?: DelayTables[LightSource]): Promise<DelayTables>
}
export type Vr<Info extends VrInfo = VrInfo, D extends VrDriver = VrDriver> = Machine<Info, D>

export const VR_INFO: VrInfo = { ...MACHINE_INFO, delays: { blue: {}, red: {} } }
