import type { MachineModel } from '../machine'
import { HW_FAMILY } from './family'
import type { Faults } from '../faults'
import { COMMON_FAULTS, LATER_FAULTS } from './faults'

export type HwModelName = 'HW2' | 'HW3'

/** Later ones measure with a probe, and have a feeder. */
export type Build = 'later' | 'first'

export interface HwModel extends MachineModel {
  /** The beginnings of its builds' serial numbers. The last three digits tell what lies below the bed. */
  serials: Record<Build, string>
  watts: number
  /** Burns and measures only with its safety key. */
  hasKey: boolean
  faults: Faults
}

const common: Omit<HwModel, 'version' | 'serials' | 'hasKey' | 'faults'> = {
  area: { width: 610, height: 305 },
  family: HW_FAMILY,
  watts: 55,
  limits: { vectorAcceleration: 420, rasterAcceleration: 3200, stopAngle: 174 },
}

export const HW_MODELS: Record<HwModelName, HwModel> = {
  HW2: {
    ...common,
    version: '40.21.022',
    hasKey: false,
    faults: COMMON_FAULTS,
    serials: { later: 'KVQJ309004', first: 'KVQJ301001' },
  },
  HW3: {
    ...common,
    version: '40.22.004',
    hasKey: true,
    serials: { later: 'KVQJ501004', first: 'KVQJ501001' },
    faults: { ...COMMON_FAULTS, ...LATER_FAULTS },
  },
}
