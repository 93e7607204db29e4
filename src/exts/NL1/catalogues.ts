/*
 * Holds the tables that describe work on this machine: modes, types of processing, starting
 * values, fields and speed limits. They are joined by shared keys: a mode picks its form and its
 * limits, a type picks its element's values and fields. A mode or type that is added therefore
 * needs its entry in each table that concerns it. The blade has a type and modes of its own, apart
 * from the laser's.
 */
import {
  IMAGE_TYPE,
  PATH_PLANNING,
  PROCESSING_MODE as MODE,
  PROCESSING_TYPE as TYPE,
  ROTATE_MODE,
} from '@lathmere/common'
import {
  BREAK_POINTS,
  closedMode,
  ELEMENT_FIELDS,
  type ElementValues,
  type FieldsMap,
  KERF,
  laserElements,
  laserTypes,
  modeOption,
  type ModeOption,
  movedForm,
  type PageForm,
  planeForm,
  type SpeedLimit,
  speedLimits,
  TOOL_COLORS,
  type TypeOption,
} from '@lathmere/framework'

/**
 * The closed modes have their types, forms and speeds below like the open ones.
 */
export const MODES: readonly ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'device.mode.bottom_laser_flat', 'baseplate-flat'),
  modeOption(MODE.LASER_CYLINDER, 'device.mode.laser_cylindrical', 'laser-cylinder'),
  modeOption(MODE.PASS_THROUGH, 'device.mode.open_plane', 'plane'),
  modeOption(MODE.KNIFE_CUT, 'device.mode.blade_cutting', 'blade-cut'),
  closedMode(MODE.PRINTER_KNIFE_CUT, 'device.mode.print_blade_cutting', 'print'),
  closedMode(MODE.SCREEN_PRINT, 'device.mode.screen_print', 'screen-print'),
]

/**
 * Modes in which the laser may cut. Engraving takes these too and adds the cylinder and screen
 * printing, so no cutting is offered in those two.
 */
const CUTTING = [MODE.LASER_PLANE, MODE.PASS_THROUGH]

export const TYPES: readonly TypeOption[] = [
  ...laserTypes({ cutting: CUTTING, engraving: [...CUTTING, MODE.LASER_CYLINDER, MODE.SCREEN_PRINT] }),
  {
    value: TYPE.KNIFE_CUTTING,
    label: 'device.processing_type.cut',
    ...TOOL_COLORS,
    isFill: false,
    imageType: IMAGE_TYPE.VECTOR,
    modes: [MODE.KNIFE_CUT, MODE.PRINTER_KNIFE_CUT],
  },
]

/**
 * `cushion` is optional because only the forms for the flat laser and for screen printing carry
 * it.
 */
export interface Nl1Form extends PageForm {
  /** Height of the prisms under the material (mm). */
  cushion?: number
}
const CUSHION: Nl1Form = { cushion: 0 }

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, PageForm>> = {
  [MODE.LASER_PLANE]: planeForm(CUSHION),
  [MODE.LASER_CYLINDER]: movedForm({ focalLength: null, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [MODE.PASS_THROUGH]: planeForm({ focalLength: null }),
  [MODE.KNIFE_CUT]: movedForm(),
  [MODE.PRINTER_KNIFE_CUT]: movedForm(),
  [MODE.SCREEN_PRINT]: planeForm({
    ...CUSHION,
    isProcessByLayer: true,
    pathPlanning: PATH_PLANNING.CUSTOM,
    fillPlanning: 'group',
  }),
}

/**
 * These serve as computed keys below. The blade's starting pressure of 45 is the least for which
 * bladeDepth works out a depth; below it the result is −21.
 */
const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING, KNIFE_CUTTING } = TYPE

/** The blade's pressure is in grams. */
export const ELEMENTS: Readonly<Record<string, ElementValues>> = {
  ...laserElements(
    {},
    {
      [VECTOR_CUTTING]: { cuttingDrop: false, cuttingDropValue: 1, ...BREAK_POINTS, ...KERF },
      [VECTOR_ENGRAVING]: KERF,
    },
  ),
  [KNIFE_CUTTING]: { cutPressure: 45, speed: 40, repeat: 1 },
}

/** Fields of an element's form. */
export const FIELDS: FieldsMap = {
  ...ELEMENT_FIELDS,
  [KNIFE_CUTTING]: ['processIgnore', 'processingType', 'materialType', 'cutPressure', 'speed', 'repeat'],
}

/**
 * Both kinds of picture keep this limit on the cylinder as well.
 */
const PICTURES = { [FILL_VECTOR_ENGRAVING]: 250, [BITMAP_ENGRAVING]: 250 }
const FLAT = speedLimits({ [VECTOR_ENGRAVING]: 160, [VECTOR_CUTTING]: 160, ...PICTURES })
/**
 * The blade starts at a speed of 40, half of what is allowed here.
 */
const BLADE = speedLimits({ [KNIFE_CUTTING]: 80 })

/**
 * Looked up by mode first, then by type. On the cylinder lines may go at 25 instead of 160, and
 * cutting has no entry because TYPES doesn't offer it there.
 */
export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: FLAT,
  [MODE.PASS_THROUGH]: FLAT,
  [MODE.SCREEN_PRINT]: FLAT,
  [MODE.LASER_CYLINDER]: speedLimits({ [VECTOR_ENGRAVING]: 25, ...PICTURES }),
  [MODE.KNIFE_CUT]: BLADE,
  [MODE.PRINTER_KNIFE_CUT]: BLADE,
}
