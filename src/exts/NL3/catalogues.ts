import { BITMAP_MODE, IMAGE_TYPE, PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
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
  TOOL_COLORS,
  type FieldsMap,
  type ModeOption,
  type SpeedLimit,
  type TypeOption,
  type Values,
} from '@lathmere/framework'
import type { FormItem } from '@lathmere/kit'

export const MODES: readonly ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'laser_floor_plane', 'baseplate-flat'),
  modeOption(MODE.INK_PRINT, 'ink_print', 'ink-print'),
]

export const TYPES: readonly TypeOption[] = [
  ...laserTypes({ cutting: [MODE.LASER_PLANE], engraving: [MODE.LASER_PLANE] }),
  {
    ...{ value: TYPE.INK_PRINT, label: 'device.processing_type.ink_print', ...TOOL_COLORS, isFill: false },
    ...{ imageType: IMAGE_TYPE.BITMAP, modes: [MODE.INK_PRINT] },
  },
]

/** Values that each mode's form starts with. Nobody knows the distance to the material before it is measured. */
export const FORMS: Readonly<Record<string, Values>> = {
  [MODE.LASER_PLANE]: planeForm({ focalLen: null }),
  [MODE.INK_PRINT]: { material: 0, focalLen: null, widthDpi: 635, passNum: 4 },
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

const FINE = { density: 90 }
export const ELEMENTS: Readonly<Record<string, Values>> = {
  ...laserElements(
    { laser: 'laser_10W', processHead: 'LASER' },
    {
      [VECTOR_CUTTING]: { cuttingDrop: false, cuttingDropValue: 1, ...BREAK_POINTS, ...KERF },
      [VECTOR_ENGRAVING]: KERF,
      ...{ [FILL_VECTOR_ENGRAVING]: FINE, [BITMAP_ENGRAVING]: FINE },
    },
  ),
  /** Percent, as the colours of the picture are taken. */
  [TYPE.INK_PRINT]: {
    ...{ repeat: 1, bitmapMode: BITMAP_MODE.Grayscale, notResize: true, processHead: 'PRINTER' },
    ...{ colorDensity: 60, brightness: 100, saturation: 110 },
  },
}

const INTENSITY: FormItem = {
  ...{ name: 'colorDensity', label: 'device.nl2.intensity', widget: 'slider' },
  widgetAttrs: { min: 10, max: 100, step: 10, digits: 0, parentEle: '.q-form' },
}

/** What the user sets for an element. */
export const FIELDS: FieldsMap = {
  ...ELEMENT_FIELDS,
  [VECTOR_CUTTING]: [...ELEMENT_FIELDS[VECTOR_CUTTING]!, ...dropFields(4)],
  [TYPE.INK_PRINT]: ['processIgnore', 'processingType', 'materialType', INTENSITY, 'repeat'],
}

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: speedLimits({
    ...{ [VECTOR_ENGRAVING]: 300, [FILL_VECTOR_ENGRAVING]: 400, [VECTOR_CUTTING]: 300, [BITMAP_ENGRAVING]: 400 },
  }),
}
