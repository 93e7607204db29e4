import {
  BITMAP_ENGRAVE_MODE,
  BITMAP_MODE,
  BITMAP_SCAN_MODE,
  BREAK_POINT_MODE,
  FILL_PLANNING,
  IMAGE_TYPE,
  PATH_PLANNING,
  PROCESS_PATH,
  PROCESSING_MODE as MODE,
  PROCESSING_TYPE as TYPE,
  ROTATE_MODE,
  SCAN_DIRECTION,
} from '@lathmere/common'
import type { ModeOption, SpeedLimit, TypeOption, Values } from '@lathmere/framework'

const mode = (value: string, label: string, icon: string): ModeOption => ({
  value,
  label: `device.mode.${label}`,
  icon: `new-device-group-${icon}-unselected`,
})

export const MODES: readonly ModeOption[] = [
  mode(MODE.LASER_PLANE, 'bottom_laser_flat', 'baseplate-flat'),
  mode(MODE.LASER_CYLINDER, 'laser_cylindrical', 'laser-cylinder'),
  mode(MODE.FREE_PLANE, 'open_plane', 'plane'),
  mode(MODE.LASER_EXTENDER, 'laser_extender', 'laser-ext-kit'),
]

const CUTTING_MODES = [MODE.LASER_PLANE, MODE.FREE_PLANE, MODE.SUPER_LASER_PLANE, MODE.LASER_EXTENDER]
const ENGRAVING_MODES = [...CUTTING_MODES, MODE.LASER_CYLINDER]
const ENGRAVING = { color: 16421416, fillColor: '#f9932b', modes: ENGRAVING_MODES }
const CUTTING = { color: 10036991, fillColor: '#9928ff', modes: CUTTING_MODES }

const type = (value: string, label: string, more: Omit<TypeOption, 'value' | 'label' | 'imageType'>): TypeOption => ({
  ...{ value, label: `device.processing_type.${label}`, imageType: IMAGE_TYPE.VECTOR },
  keyParameter: ['processingLightSource', 'power', 'speed', 'repeat'],
  ...more,
})

export const TYPES: readonly TypeOption[] = [
  type(TYPE.VECTOR_ENGRAVING, 'line_engrave', { ...ENGRAVING, isFill: false }),
  type(TYPE.FILL_VECTOR_ENGRAVING, 'fill_engrave', { ...ENGRAVING, isFill: true }),
  type(TYPE.VECTOR_CUTTING, 'line_cut', { ...CUTTING, isFill: false }),
  {
    ...type(TYPE.BITMAP_ENGRAVING, 'engrave', { ...ENGRAVING, isFill: true }),
    imageType: IMAGE_TYPE.BITMAP,
    keyParameter: ['processingLightSource', 'dotDuration', 'power', 'powerMinMaxRange', 'dpi'],
  },
]

const FORM = {
  ...{ material: 0, lightSourceMode: 'blue', thickness: null, perimeter: null, diameter: null },
  fillPlanning: FILL_PLANNING.SEPARATE,
}
const PLANE = {
  ...FORM,
  isProcessByLayer: false,
  pathPlanning: PATH_PLANNING.AUTO,
  ...{ supportDreedyTsp: true, dreedyTsp: false },
  scanDirection: SCAN_DIRECTION.TOP_TO_BOTTOM,
}
const ATTACHED = { ...FORM, processPath: PROCESS_PATH.AUTO, pathPlanning: PATH_PLANNING.NO_SUPPORT }

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, Values>> = {
  [MODE.LASER_PLANE]: PLANE,
  [MODE.LASER_CYLINDER]: { ...ATTACHED, focalLength: null, rotaryAttachmentType: ROTATE_MODE.ROLLER },
  [MODE.FREE_PLANE]: { ...PLANE, focalLength: null },
  [MODE.LASER_EXTENDER]: ATTACHED,
}

const LINE = { processingLightSource: 'blue', power: 1, repeat: 1 }
const KERF = { enableKerf: false, kerfDistance: 0 }
const PICTURE = { ...LINE, speed: 80, bitmapScanMode: BITMAP_SCAN_MODE.Z_MODE }

/** Percent, mm/s, lines a centimetre and millimetres. */
export const ELEMENTS: Readonly<Record<string, Values>> = {
  [TYPE.VECTOR_CUTTING]: {
    ...{ ...LINE, ...KERF, speed: 16 },
    ...{ enableBreakPoint: false, breakPointSize: 0.5, breakPointCount: 2, breakPointMode: BREAK_POINT_MODE.COUNT },
    ...{ breakPointDistance: 100, breakPointPower: 0 },
  },
  [TYPE.VECTOR_ENGRAVING]: { ...LINE, ...KERF, speed: 20 },
  [TYPE.FILL_VECTOR_ENGRAVING]: {
    ...{ ...PICTURE, density: 100, dotDuration: 10 },
    bitmapEngraveMode: BITMAP_ENGRAVE_MODE.NORMAL,
  },
  [TYPE.BITMAP_ENGRAVING]: {
    ...{ ...PICTURE, power: 10, powerMinMaxRange: [1, 10], dotDuration: 100, dpi: 500 },
    ...{ bitmapMode: BITMAP_MODE.Grayscale, bitmapEngraveMode: BITMAP_ENGRAVE_MODE.DOT },
  },
}

const speed = (type: string, min: number, max: number, defaultValue: number, more: object = {}): SpeedLimit => ({
  ...{ type, power: [], min, max, defaultValue },
  ...more,
})
const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: [
    ...[speed(VECTOR_ENGRAVING, 2, 4000, 1), speed(FILL_VECTOR_ENGRAVING, 2, 4000, 1)],
    ...[speed(VECTOR_CUTTING, 2, 20, 1), speed(BITMAP_ENGRAVING, 1, 4000, 1)],
  ],
  [MODE.LASER_CYLINDER]: [
    speed(VECTOR_ENGRAVING, 2, 25, 2, { roller: true }),
    speed(FILL_VECTOR_ENGRAVING, 2, 400, 2, { roller: true }),
    speed(BITMAP_ENGRAVING, 1, 400, 1, { roller: true }),
    speed(VECTOR_ENGRAVING, 2, 120, 2, { catch: true }),
    speed(FILL_VECTOR_ENGRAVING, 2, 400, 2, { catch: true }),
    speed(BITMAP_ENGRAVING, 1, 400, 2, { catch: true }),
  ],
  [MODE.FREE_PLANE]: [
    ...[speed(VECTOR_ENGRAVING, 2, 4000, 2), speed(FILL_VECTOR_ENGRAVING, 2, 4000, 2)],
    ...[speed(VECTOR_CUTTING, 2, 20, 2), speed(BITMAP_ENGRAVING, 1, 4000, 1)],
  ],
  [MODE.LASER_EXTENDER]: [
    ...[speed(VECTOR_ENGRAVING, 2, 160, 2), speed(FILL_VECTOR_ENGRAVING, 2, 160, 2)],
    ...[speed(VECTOR_CUTTING, 2, 20, 2), speed(BITMAP_ENGRAVING, 1, 160, 1)],
  ],
}
