import type { MachineModel } from '../machine'
import { VR_FAMILY } from './family'

export type Vr1ModelName = 'VR1' | 'QX405'
export type Vr3ModelName = 'VR3' | 'QX403'
export type VrModelName = Vr1ModelName | Vr3ModelName

export interface VrModel extends MachineModel {
  /** The name that people know. */
  soldAs: string
  /** Watts of the infrared and of the blue source. */
  powers: [infrared: number, blue: number]
  /** Jobs can be started by foot. */
  hasPedal: boolean
  /** Heights of the head after homing, when it is sharp on the bare bed, and at most (mm). */
  head: { rest: number; highest: number }
  /** Words of its reports, spelt as it sends them. */
  words: { note: string; warning: string; plugged: string }
  /** The sensors that watch the lid, where each speaks for itself. */
  lidSensors: string[]
}

const first: Omit<VrModel, 'version' | 'hasPedal' | 'soldAs'> = {
  area: { width: 115, height: 115 },
  limits: { vectorAcceleration: 3000, rasterAcceleration: 3000, stopAngle: 1 },
  family: VR_FAMILY,
  powers: [2, 10],
  head: { rest: 23.5, highest: 140 },
  words: { note: 'info', warning: 'warnning', plugged: 'CONNNECT' },
  lidSensors: [''],
}

const second: Omit<VrModel, 'version' | 'lidSensors'> = {
  soldAs: 'VR3',
  area: { width: 220, height: 220 },
  powers: [20, 20],
  hasPedal: true,
  limits: { vectorAcceleration: 5000, rasterAcceleration: 5000, stopAngle: 1 },
  family: VR_FAMILY,
  head: { rest: 8, highest: 158 },
  words: { note: 'notice', warning: 'warning', plugged: 'CONNECT' },
}

export const VR_MODELS: Record<VrModelName, VrModel> = {
  VR1: { ...first, version: '40.51.012', soldAs: 'VR1', hasPedal: false },
  QX405: { ...first, version: '40.55.006', soldAs: 'VR2', hasPedal: true },
  VR3: { ...second, version: '40.52.009', lidSensors: [''] },
  QX403: { ...second, version: '40.53.004', lidSensors: ['MCU', 'H3'] },
}
