import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE, ROTATE_MODE } from '@lathmere/common'
import {
  BREAK_POINTS,
  KERF,
  laserElements,
  laserTypes,
  modeOption,
  movedForm,
  planeForm,
  speedLimits,
  type ModeOption,
  type SpeedLimit,
  type TypeOption,
  type PageForm,
  type ElementValues,
} from '@lathmere/framework'

export const MODES: readonly ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'device.mode.bottom_laser_flat', 'baseplate-flat'),
  modeOption(MODE.LASER_CYLINDER, 'device.mode.laser_cylindrical', 'laser-cylinder'),
]

const FLAT = [MODE.LASER_PLANE, MODE.SUPER_LASER_PLANE]
export const TYPES: readonly TypeOption[] = laserTypes({ cutting: FLAT, engraving: [...FLAT, MODE.LASER_CYLINDER] })

/** Form with the rollers that hold a cylinder: how far apart they stand, and how high (mm). */
export interface Hw1Form extends PageForm {
  gear?: number
  zOffset?: number
}
const ROLLERS: Hw1Form = { rotaryAttachmentType: ROTATE_MODE.ROLLER, gear: 1, zOffset: 0 }

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, PageForm>> = {
  [MODE.LASER_PLANE]: planeForm(),
  [MODE.LASER_CYLINDER]: movedForm(ROLLERS),
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

export const ELEMENTS: Readonly<Record<string, ElementValues>> = laserElements(
  {},
  {
    [VECTOR_CUTTING]: { cuttingDrop: false, cuttingDropValue: 1, ...BREAK_POINTS, ...KERF },
    [VECTOR_ENGRAVING]: KERF,
  },
)

const PICTURES = { [FILL_VECTOR_ENGRAVING]: 330, [BITMAP_ENGRAVING]: 330 }
export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: speedLimits({ [VECTOR_ENGRAVING]: 80, [VECTOR_CUTTING]: 80, ...PICTURES }),
  [MODE.LASER_CYLINDER]: speedLimits({ [VECTOR_ENGRAVING]: 25, ...PICTURES }),
}
