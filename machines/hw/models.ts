import type { MachineModel } from '../machine'
import { HW_FAMILY } from './family'
import { COMMON_FAULTS, type Faults, LATER_FAULTS } from './faults'

export type HwModelName = 'HW2' | 'HW3'

export interface HwModel extends MachineModel {
  /** With what its serial numbers begin: two letters and the build of the measuring head, then that of the bed. */
  serial: string
  watts: number
  /** Burns and measures only with its safety key. */
  hasKey: boolean
  faults: Faults
}

const common: Omit<HwModel, 'version' | 'serial' | 'hasKey' | 'faults'> = {
  ...{ area: { width: 610, height: 305 }, family: HW_FAMILY, watts: 55 },
  limits: { vectorAcceleration: 420, rasterAcceleration: 3200, stopAngle: 174 },
}

export const HW_MODELS: Record<HwModelName, HwModel> = {
  HW2: { ...common, version: '40.21.022', serial: 'KVQJ309004', hasKey: false, faults: COMMON_FAULTS },
  HW3: {
    ...{ ...common, version: '40.22.004', serial: 'KVQJ501004', hasKey: true },
    faults: { ...COMMON_FAULTS, ...LATER_FAULTS },
  },
}
