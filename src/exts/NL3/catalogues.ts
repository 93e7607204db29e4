import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import {
  BREAK_POINTS,
  dropFields,
  ELEMENT_FIELDS,
  KERF,
  laserElements,
  laserTypes,
  modeOption,
  planeForm,
  speedLimits,
  type FieldsMap,
  type ModeOption,
  type SpeedLimit,
  type TypeOption,
  type Values,
} from '@lathmere/framework'

export const MODES: readonly ModeOption[] = [modeOption(MODE.LASER_PLANE, 'laser_floor_plane', 'baseplate-flat')]

export const TYPES: readonly TypeOption[] = laserTypes({ cutting: [MODE.LASER_PLANE], engraving: [MODE.LASER_PLANE] })

/** Values that each mode's form starts with. Nobody knows the distance to the material before it is measured. */
export const FORMS: Readonly<Record<string, Values>> = { [MODE.LASER_PLANE]: planeForm({ focalLen: null }) }

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

const FINE = { density: 90 }
export const ELEMENTS: Readonly<Record<string, Values>> = laserElements(
  { laser: 'laser_10W', processHead: 'LASER' },
  {
    [VECTOR_CUTTING]: { cuttingDrop: false, cuttingDropValue: 1, ...BREAK_POINTS, ...KERF },
    [VECTOR_ENGRAVING]: KERF,
    ...{ [FILL_VECTOR_ENGRAVING]: FINE, [BITMAP_ENGRAVING]: FINE },
  },
)

/** What the user sets for an element. */
export const FIELDS: FieldsMap = {
  ...ELEMENT_FIELDS,
  [VECTOR_CUTTING]: [...ELEMENT_FIELDS[VECTOR_CUTTING]!, ...dropFields(4)],
}

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: speedLimits({
    ...{ [VECTOR_ENGRAVING]: 300, [FILL_VECTOR_ENGRAVING]: 400, [VECTOR_CUTTING]: 300, [BITMAP_ENGRAVING]: 400 },
  }),
}
