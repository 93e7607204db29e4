import {
  BITMAP_MODE,
  BITMAP_SCAN_MODE,
  BREAK_POINT_MODE,
  FILL_PLANNING,
  IMAGE_TYPE,
  PATH_PLANNING,
  PROCESS_PATH,
  PROCESS_START_POINT,
  PROCESSING_MODE as MODE,
  PROCESSING_TYPE as TYPE,
  ROTATE_MODE,
  SCAN_DIRECTION,
} from '@lathmere/common'
import type { ModeOption, TypeOption } from '@lathmere/framework'
import { RED_DOT_HEAD } from './constants'

const modeItem = (value: ModeOption['value'], label: string, icon: string): ModeOption => ({
  value,
  label: `device.mode.${label}`,
  icon: `new-device-group-${icon}-unselected`,
})

const SCREEN_PRINT = modeItem(MODE.SCREEN_PRINT, 'screen_print', 'screen-print')

const TK1_MODES: ModeOption[] = [
  modeItem(MODE.LASER_PLANE, 'laser_flat', 'baseplate-flat'),
  modeItem(MODE.LASER_CYLINDER, 'laser_cylindrical', 'laser-cylinder'),
  modeItem(MODE.SUPER_LASER_PLANE, 'super_laser_plane', 'laser-ext-kit'),
]
const NEWER_MODES: ModeOption[] = [...TK1_MODES, SCREEN_PRINT]

// Canvases of older projects may still be in modes that are no longer offered.
const CUTTING_MODES = [MODE.LASER_PLANE, MODE.PASS_THROUGH, MODE.SUPER_LASER_PLANE, MODE.LASER_CONVEYOR_FEEDER]
const ENGRAVING = { color: 16421416, fillColor: '#f9932b' }
const CUTTING = { color: 10036991, fillColor: '#9928ff' }

function typesFor(engravingModes: string[]): TypeOption[] {
  const engraving = (value: TypeOption['value'], label: string, isFill: boolean, imageType: string): TypeOption => ({
    value,
    label: `device.processing_type.${label}`,
    ...ENGRAVING,
    isFill,
    imageType,
    modes: engravingModes,
  })
  return [
    engraving(TYPE.VECTOR_ENGRAVING, 'line_engrave', false, IMAGE_TYPE.VECTOR),
    engraving(TYPE.FILL_VECTOR_ENGRAVING, 'fill_engrave', true, IMAGE_TYPE.VECTOR),
    {
      value: TYPE.VECTOR_CUTTING,
      label: 'device.processing_type.line_cut',
      ...CUTTING,
      isFill: false,
      imageType: IMAGE_TYPE.VECTOR,
      modes: CUTTING_MODES,
      ignorePower: [RED_DOT_HEAD],
    },
    engraving(TYPE.BITMAP_ENGRAVING, 'engrave', true, IMAGE_TYPE.BITMAP),
  ]
}

const TK1_TYPES = typesFor([...CUTTING_MODES, MODE.LASER_CYLINDER])
const NEWER_TYPES = typesFor([...CUTTING_MODES, MODE.LASER_CYLINDER, MODE.SCREEN_PRINT])

/** Values that a mode's form starts with. */
function formDefaults(own: object = {}) {
  const common = { material: 0, thickness: null, perimeter: null, diameter: null, ...own }
  const plane = {
    ...common,
    isProcessByLayer: false,
    pathPlanning: PATH_PLANNING.AUTO,
    fillPlanning: FILL_PLANNING.SEPARATE,
    scanDirection: SCAN_DIRECTION.TOP_TO_BOTTOM,
  }
  return {
    [MODE.LASER_PLANE]: plane,
    [MODE.LASER_CYLINDER]: {
      ...common,
      rotaryAttachmentType: ROTATE_MODE.ROLLER,
      processPath: PROCESS_PATH.AUTO,
      pathPlanning: PATH_PLANNING.NO_SUPPORT,
      fillPlanning: FILL_PLANNING.SEPARATE,
    },
    [MODE.SUPER_LASER_PLANE]: plane,
  }
}

const LINE = { processingLightSource: 'blue', power: 1, repeat: 1 }
const PICTURE = { ...LINE, speed: 80, density: 100, bitmapScanMode: BITMAP_SCAN_MODE.Z_MODE }

/** Percent, mm/s, lines a centimetre and millimetres. */
const PLAIN_DEFAULTS = {
  [TYPE.VECTOR_CUTTING]: { ...LINE, speed: 16 },
  [TYPE.VECTOR_ENGRAVING]: { ...LINE, speed: 20 },
  [TYPE.FILL_VECTOR_ENGRAVING]: PICTURE,
  [TYPE.BITMAP_ENGRAVING]: { ...PICTURE, bitmapMode: BITMAP_MODE.Grayscale },
}

const KERF = { enableKerf: false, kerfDistance: 0 }

const DETAILED_DEFAULTS = {
  ...PLAIN_DEFAULTS,
  [TYPE.VECTOR_CUTTING]: {
    ...PLAIN_DEFAULTS[TYPE.VECTOR_CUTTING],
    enableBreakPoint: false,
    breakPointSize: 0.5,
    breakPointCount: 2,
    breakPointMode: BREAK_POINT_MODE.COUNT,
    breakPointDistance: 100,
    breakPointPower: 0,
    ...KERF,
  },
  [TYPE.VECTOR_ENGRAVING]: { ...PLAIN_DEFAULTS[TYPE.VECTOR_ENGRAVING], ...KERF },
}

/** What a model lets the user do, and the values with which canvases and elements begin. */
export interface TkOffer {
  modes: ModeOption[]
  types: TypeOption[]
  /** By mode. */
  formDefaults: Record<string, object>
  /** By processing type. */
  elementDefaults: Record<string, object>
}

export const TK1_OFFER: TkOffer = {
  modes: TK1_MODES,
  types: TK1_TYPES,
  formDefaults: formDefaults(),
  elementDefaults: DETAILED_DEFAULTS,
}

export const TK2_OFFER: TkOffer = {
  modes: NEWER_MODES,
  types: NEWER_TYPES,
  formDefaults: formDefaults({ processStartPoint: PROCESS_START_POINT.RELATIVE }),
  elementDefaults: DETAILED_DEFAULTS,
}

export const TK3_OFFER: TkOffer = { ...TK2_OFFER, elementDefaults: PLAIN_DEFAULTS }
