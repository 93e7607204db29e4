import {
  BITMAP_ENGRAVE_MODE,
  FILL_PLANNING,
  PATH_PLANNING,
  PROCESSING_MODE as MODE,
  PROCESSING_TYPE as TYPE,
  ROTATE_MODE,
} from '@lathmere/common'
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
  type Values,
} from '@lathmere/framework'

export const MODES: readonly ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'laser_flat', 'baseplate-flat'),
  modeOption(MODE.LASER_CYLINDER, 'laser_cylindrical', 'laser-cylinder'),
  modeOption(MODE.CONVEYOR_EXTENSION, 'conveyor_extension', 'laser-ext-kit'),
]

export const TYPES: readonly TypeOption[] = laserTypes(
  { engraving: [MODE.LASER_PLANE, MODE.LASER_CYLINDER, MODE.CONVEYOR_EXTENSION], cutting: [MODE.LASER_PLANE] },
  {
    [TYPE.BITMAP_ENGRAVING]: {
      keyParameter: ['processingLightSource', 'dotDuration', 'power', 'speed', 'powerMinMaxRange', 'dpi'],
    },
  },
).map((type) => ({ keyParameter: ['processingLightSource', 'power', 'speed', 'repeat'], ...type }))

const COMMON = { lightSourceMode: 'blue', avoidSmokeModal: false }

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, Values>> = {
  [MODE.LASER_PLANE]: planeForm({ ...COMMON, dreedyTsp: false }),
  [MODE.LASER_CYLINDER]: movedForm({ ...COMMON, focalLength: null, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [MODE.CONVEYOR_EXTENSION]: movedForm({
    ...{ ...COMMON, pathPlanning: PATH_PLANNING.CUSTOM, fillPlanning: FILL_PLANNING.GROUP },
  }),
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

/** Durations of dots are in microseconds, frequencies in kilohertz. */
export const ELEMENTS: Readonly<Record<string, Values>> = laserElements(
  { processingLightSource: 'blue', frequency: 30 },
  {
    [VECTOR_CUTTING]: { ...BREAK_POINTS, ...KERF, wobbleEnable: false, wobbleDiameter: 0.05, wobbleSpacing: 0.1 },
    [VECTOR_ENGRAVING]: KERF,
    [FILL_VECTOR_ENGRAVING]: { bitmapEngraveMode: BITMAP_ENGRAVE_MODE.NORMAL, dotDuration: 10 },
    [BITMAP_ENGRAVING]: {
      ...{ power: 10, powerMinMaxRange: [1, 10], density: undefined, dpi: 500 },
      ...{ bitmapEngraveMode: BITMAP_ENGRAVE_MODE.DOT, dotDuration: 100 },
    },
  },
)

const PICTURES_AROUND = { [FILL_VECTOR_ENGRAVING]: [2, 400], [BITMAP_ENGRAVING]: [2, 400] } as const

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: speedLimits({
    ...{ [VECTOR_ENGRAVING]: [2, 10000], [FILL_VECTOR_ENGRAVING]: [2, 10000] },
    ...{ [VECTOR_CUTTING]: [2, 8000], [BITMAP_ENGRAVING]: [2, 8000] },
  }),
  [MODE.LASER_CYLINDER]: [
    ...speedLimits({ [VECTOR_ENGRAVING]: [2, 25], ...PICTURES_AROUND }, { [ROTATE_MODE.ROLLER]: true }),
    ...speedLimits({ [VECTOR_ENGRAVING]: [2, 120], ...PICTURES_AROUND }, { [ROTATE_MODE.CATCH]: true }),
  ],
  [MODE.CONVEYOR_EXTENSION]: speedLimits({
    ...{ [VECTOR_ENGRAVING]: [2, 160], [FILL_VECTOR_ENGRAVING]: [2, 3000], [BITMAP_ENGRAVING]: [2, 8000] },
  }),
}
