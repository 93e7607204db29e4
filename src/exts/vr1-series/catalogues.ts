import { BITMAP_ENGRAVE_MODE, PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE, ROTATE_MODE } from '@lathmere/common'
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
  modeOption(MODE.FREE_PLANE, 'device.mode.open_plane', 'plane'),
  modeOption(MODE.LASER_EXTENDER, 'device.mode.laser_extender', 'laser-ext-kit'),
]

const CUTTING_MODES = [MODE.LASER_PLANE, MODE.FREE_PLANE, MODE.SUPER_LASER_PLANE, MODE.LASER_EXTENDER]

export const TYPES: readonly TypeOption[] = laserTypes(
  { cutting: CUTTING_MODES, engraving: [...CUTTING_MODES, MODE.LASER_CYLINDER] },
  {
    [TYPE.BITMAP_ENGRAVING]: {
      keyParameter: ['processingLightSource', 'dotDuration', 'power', 'powerMinMaxRange', 'dpi'],
    },
  },
).map((type): TypeOption => ({
  keyParameter: ['processingLightSource', 'power', 'speed', 'repeat'],
  planType: ['blue', 'red'],
  ...type,
}))

const LIGHT = { lightSourceMode: 'blue' } satisfies PageForm
const PLANE = planeForm({ ...LIGHT, supportDreedyTsp: true, dreedyTsp: false })

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, PageForm>> = {
  [MODE.LASER_PLANE]: PLANE,
  [MODE.LASER_CYLINDER]: movedForm({ ...LIGHT, focalLength: null, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [MODE.FREE_PLANE]: { ...PLANE, focalLength: null },
  [MODE.LASER_EXTENDER]: movedForm(LIGHT),
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

/** Durations of dots are in microseconds. */
export const ELEMENTS: Readonly<Record<string, ElementValues>> = laserElements(
  { processingLightSource: 'blue' },
  {
    [VECTOR_CUTTING]: { ...BREAK_POINTS, ...KERF },
    [VECTOR_ENGRAVING]: KERF,
    [FILL_VECTOR_ENGRAVING]: { bitmapEngraveMode: BITMAP_ENGRAVE_MODE.NORMAL, dotDuration: 10 },
    [BITMAP_ENGRAVING]: {
      power: 10,
      powerMinMaxRange: [1, 10],
      density: undefined,
      dpi: 500,
      bitmapEngraveMode: BITMAP_ENGRAVE_MODE.DOT,
      dotDuration: 100,
    },
  },
)

const SLOW_CUTS = { [VECTOR_CUTTING]: [2, 20] } as const
const PICTURES_AROUND = { [FILL_VECTOR_ENGRAVING]: [2, 400], [BITMAP_ENGRAVING]: 400 } as const
const BY_MIRRORS = speedLimits({
  [VECTOR_ENGRAVING]: [2, 4000],
  [FILL_VECTOR_ENGRAVING]: [2, 4000],
  ...SLOW_CUTS,
  [BITMAP_ENGRAVING]: 4000,
})

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: BY_MIRRORS,
  [MODE.FREE_PLANE]: BY_MIRRORS,
  [MODE.LASER_CYLINDER]: [
    ...speedLimits({ [VECTOR_ENGRAVING]: [2, 25], ...PICTURES_AROUND }, { [ROTATE_MODE.ROLLER]: true }),
    ...speedLimits({ [VECTOR_ENGRAVING]: [2, 120], ...PICTURES_AROUND }, { [ROTATE_MODE.CATCH]: true }),
  ],
  [MODE.LASER_EXTENDER]: speedLimits({
    [VECTOR_ENGRAVING]: [2, 160],
    [FILL_VECTOR_ENGRAVING]: [2, 160],
    ...SLOW_CUTS,
    [BITMAP_ENGRAVING]: 160,
  }),
}
