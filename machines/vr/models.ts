import type { MachineModel } from '../machine'
import { VR_FAMILY } from './family'

export type VrModelName = 'VR1' | 'QX405'

export interface VrModel extends MachineModel {
  /** The name that people know. */
  soldAs: string
  /** Watts of the infrared and of the blue source. */
  powers: [infrared: number, blue: number]
  /** Jobs can be started by foot. */
  hasPedal: boolean
}

const first: Omit<VrModel, 'version' | 'hasPedal' | 'soldAs'> = {
  area: { width: 115, height: 115 },
  limits: { vectorAcceleration: 3000, rasterAcceleration: 3000, stopAngle: 1 },
  family: VR_FAMILY,
  powers: [2, 10],
}

export const VR_MODELS: Record<VrModelName, VrModel> = {
  VR1: { ...first, version: '40.51.012', soldAs: 'VR1', hasPedal: false },
  QX405: { ...first, version: '40.55.006', soldAs: 'VR2', hasPedal: true },
}
