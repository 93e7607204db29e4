import {
  BITMAP_ENGRAVE_MODE,
  BITMAP_SCAN_MODE,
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
  type PageForm,
  type ElementValues,
} from '@lathmere/framework'

export const MODES: readonly ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'device.mode.laser_flat', 'baseplate-flat'),
  modeOption(MODE.LASER_CYLINDER, 'device.mode.laser_cylindrical', 'laser-cylinder'),
  modeOption(MODE.CONVEYOR_EXTENSION, 'device.mode.conveyor_extension', 'laser-ext-kit'),
  modeOption(MODE.RELIEF_PROCESS, 'device.mode.relief', 'relief'),
]

const BEAM_MODES = [MODE.LASER_PLANE, MODE.LASER_CYLINDER, MODE.CONVEYOR_EXTENSION]

const laser = laserTypes(
  { engraving: [...BEAM_MODES, MODE.RELIEF_PROCESS], cutting: [MODE.LASER_PLANE] },
  {
    [TYPE.BITMAP_ENGRAVING]: {
      modes: BEAM_MODES,
      keyParameter: ['processingLightSource', 'dotDuration', 'power', 'speed', 'powerMinMaxRange', 'dpi'],
    },
  },
)
const picture = laser.find(({ value }) => value === TYPE.BITMAP_ENGRAVING)!
const relief: TypeOption = {
  ...picture,
  value: TYPE.RELIEF,
  label: 'device.processing_type.relief',
  modes: [MODE.RELIEF_PROCESS],
  keyParameter: undefined,
}

export const TYPES: readonly TypeOption[] = [...laser, relief].map((type): TypeOption => ({
  ...type,
  keyParameter: type.keyParameter ?? ['processingLightSource', 'power', 'speed', 'repeat'],
  planType: ['blue', 'red'],
}))

export interface Vr3Form extends PageForm {
  /** The beam takes a path on which the smoke is less in its way. */
  avoidSmokeModal?: boolean
}
const COMMON: Vr3Form = { lightSourceMode: 'blue', avoidSmokeModal: false }

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, PageForm>> = {
  [MODE.LASER_PLANE]: planeForm({ ...COMMON, dreedyTsp: false }),
  [MODE.LASER_CYLINDER]: movedForm({ ...COMMON, focalLength: null, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [MODE.CONVEYOR_EXTENSION]: movedForm({
    ...COMMON,
    pathPlanning: PATH_PLANNING.CUSTOM,
    fillPlanning: FILL_PLANNING.GROUP,
  }),
  [MODE.RELIEF_PROCESS]: movedForm({ ...COMMON, isProcessByLayer: false }),
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

/**
 * Values of an element. A relief is burnt away in so many layers, each turned by an angle, while the head sinks after
 * some of them.
 */
export interface Vr3Element extends ElementValues {
  sliceNumber?: number
  processAngle?: number
  zAxisMove?: boolean
  zLayers?: number
  /** Millimetres. */
  zDecline?: number
  wobbleSpacing?: number
}

const WOBBLE: Vr3Element = { wobbleEnable: false, wobbleDiameter: 0.05, wobbleSpacing: 0.1 }

/** Durations of dots are in microseconds, frequencies in kilohertz. */
const LASER = laserElements(
  { processingLightSource: 'blue', frequency: 30 },
  {
    [VECTOR_CUTTING]: { ...BREAK_POINTS, ...KERF, ...WOBBLE },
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

export const ELEMENTS: Readonly<Record<string, Vr3Element>> = {
  ...LASER,
  [TYPE.RELIEF]: {
    processingLightSource: 'blue',
    frequency: 30,
    power: 1,
    repeat: 1,
    speed: 80,
    density: 100,
    bitmapScanMode: BITMAP_SCAN_MODE.Z_MODE,
    sliceNumber: 256,
    processAngle: 15,
    zAxisMove: false,
    zLayers: 1,
    zDecline: 0.01,
  },
}

const PICTURES_AROUND = { [FILL_VECTOR_ENGRAVING]: [2, 400], [BITMAP_ENGRAVING]: [2, 400] } as const

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: speedLimits({
    [VECTOR_ENGRAVING]: [2, 10000],
    [FILL_VECTOR_ENGRAVING]: [2, 10000],
    [VECTOR_CUTTING]: [2, 8000],
    [BITMAP_ENGRAVING]: [2, 8000],
  }),
  [MODE.LASER_CYLINDER]: [
    ...speedLimits({ [VECTOR_ENGRAVING]: [2, 25], ...PICTURES_AROUND }, { [ROTATE_MODE.ROLLER]: true }),
    ...speedLimits({ [VECTOR_ENGRAVING]: [2, 120], ...PICTURES_AROUND }, { [ROTATE_MODE.CATCH]: true }),
  ],
  [MODE.RELIEF_PROCESS]: speedLimits({
    [VECTOR_ENGRAVING]: [2, 10000],
    [FILL_VECTOR_ENGRAVING]: [2, 10000],
    [TYPE.RELIEF]: [2, 10000],
  }),
  [MODE.CONVEYOR_EXTENSION]: speedLimits({
    [VECTOR_ENGRAVING]: [2, 160],
    [FILL_VECTOR_ENGRAVING]: [2, 3000],
    [BITMAP_ENGRAVING]: [2, 8000],
  }),
}
