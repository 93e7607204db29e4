import type { Accessories } from './accessories/accessories'
import { startBz1Device } from './bz1/bz1-device'
import type { Device, DeviceOptions } from './device'
import { startFlatbedDevice } from './flatbed/flatbed-device'
import type { FlatbedModelName } from './flatbed/models'
import { startHwDevice } from './hw/hw-device'
import { HW_MODELS, type HwModelName } from './hw/models'
import type { MachineOptions } from './machine'
import { startNl3Device } from './nl3/nl3-device'
import type { TkModelName } from './tk/models'
import { startTkDevice } from './tk/tk-device'
import type { Vr1ModelName, Vr3ModelName } from './vr/models'
import { startVr1Device } from './vr/vr1-device'
import { startVr3Device } from './vr/vr3-device'

export type StartedDevice = Pick<Device, 'machine' | 'panelUrl' | 'close'>

interface StartOptions extends MachineOptions, DeviceOptions<never> {
  /** All machines of a run share one set. */
  accessories?: Accessories
}

interface SimulatedModel {
  /** Names of the model in the cloud's lists and materials. Stored materials hold both: neither changes. */
  cloudId: number
  productId: string
  /** Watts of its light sources where people choose between them; else it takes the laser heads of the others. */
  lightSources?: { blue: number; red?: number }
  /** The watts of the one laser that it is built with. */
  watts?: number
  /** The beginning of its serial numbers; without one they begin with its name. */
  serial?: string
  /** Its knives share a mode, in which the material decides between them. */
  hasKnives?: boolean
  /** Accessories can be linked to it. */
  hasAccessories?: boolean
  start(options: StartOptions): Promise<StartedDevice>
}

const tk = (model: TkModelName, cloudId: number, productId: string): SimulatedModel => ({
  cloudId,
  productId,
  start: (options) => startTkDevice({ ...options, model }),
})

const vr1 = (model: Vr1ModelName, about: Omit<SimulatedModel, 'start'>): SimulatedModel => ({
  ...about,
  start: (options) => startVr1Device({ ...options, model }),
})

const vr3 = (model: Vr3ModelName, cloudId: number, productId: string): SimulatedModel => ({
  cloudId,
  productId,
  lightSources: { blue: 20, red: 20 },
  hasAccessories: true,
  start: (options) => startVr3Device({ ...options, model }),
})

const flatbed = (model: FlatbedModelName, cloudId: number, productId: string): SimulatedModel => ({
  cloudId,
  productId,
  start: (options) => startFlatbedDevice({ ...options, model }),
})

const hw = (model: HwModelName, about: Omit<SimulatedModel, 'start'>): SimulatedModel => ({
  ...about,
  watts: HW_MODELS[model].watts,
  serial: HW_MODELS[model].serials.later,
  start: (options) => startHwDevice({ ...options, model }),
})

/** Every model that can be simulated. */
export const MODELS: Record<string, SimulatedModel> = {
  TK1: tk('TK1', 101, 'PDX1'),
  TK2: tk('TK2', 102, 'KTW2'),
  TK3: tk('TK3', 103, 'KTW3'),
  VR1: vr1('VR1', { cloudId: 104, productId: 'PVX1', lightSources: { blue: 10, red: 2 } }),
  QX405: vr1('QX405', { cloudId: 105, productId: 'QX405', lightSources: { blue: 10 } }),
  VR3: vr3('VR3', 108, 'QX402'),
  QX403: vr3('QX403', 109, 'QX403'),
  NL1: flatbed('NL1', 106, 'QBT'),
  NL3: { cloudId: 113, productId: 'YP209', hasKnives: true, hasAccessories: true, start: startNl3Device },
  BZ1: { cloudId: 112, productId: 'BZ1', hasAccessories: true, start: startBz1Device },
  HW1: flatbed('HW1', 107, 'HVX1'),
  HW2: hw('HW2', { cloudId: 110, productId: 'PWX2' }),
  HW3: hw('HW3', { cloudId: 111, productId: 'RW527', hasAccessories: true }),
}
