import type { Point } from '@/geometry/points'
import type { MachineModel } from '../machine'
import { FLATBED_FAMILY } from './family'

export type FlatbedModelName = 'NL1' | 'HW1'

export interface FlatbedModel extends MachineModel {
  watts: number
  /** Place of the Z axis for a sharp beam on the bare bed, in millimetres. */
  focus: number
  /** A short program with this line shows where a job will lie, and starts by itself. */
  frameHead?: string
  /** Way from the laser to the blade (mm). */
  blade?: Point
  /** Height of the top of a cylinder of 50 mm in its holder (mm). */
  cylinderTop: number
  camera: {
    /** The point of the picture under the lens, in millimetres. */
    under: Point
    /** Whether it sees the bed from behind. */
    isTurned: boolean
  }
  /** Faults that its sensors report, with their labels. */
  faults: Record<string, string>
}

const family = FLATBED_FAMILY
const FAULTS = { 'Qx14 4': 'Motor fault', Qx16: 'Electronics too hot', Wx13: 'Laser head wants cleaning' }

export const FLATBED_MODELS: Record<FlatbedModelName, FlatbedModel> = {
  NL1: {
    version: '40.18.012',
    area: { width: 400, height: 300 },
    family,
    watts: 10,
    focus: 17,
    limits: { vectorAcceleration: 1000, rasterAcceleration: 1200, stopAngle: 91 },
    frameHead: '# nl1 HEAD',
    isPushedUnnoticed: true,
    blade: { x: 21.5, y: 0.5 },
    cylinderTop: 6,
    camera: { under: { x: 200, y: 150 }, isTurned: false },
    faults: FAULTS,
  },
  HW1: {
    version: '40.15.008',
    area: { width: 490, height: 290 },
    family,
    watts: 40,
    focus: 21,
    limits: { vectorAcceleration: 800, rasterAcceleration: 3600, stopAngle: 175 },
    cylinderTop: 16.97,
    camera: { under: { x: 255, y: 155 }, isTurned: true },
    faults: { ...FAULTS, 'Qx01 1': 'Cooling water too hot', Qx17: 'Camera fault' },
  },
}
