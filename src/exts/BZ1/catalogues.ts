import { BITMAP_MODE, PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE, ROTATE_MODE } from '@lathmere/common'
import {
  BREAK_POINTS,
  closedMode,
  type ElementValues,
  KERF,
  LASER_POWER,
  laserElements,
  laserTypes,
  MESH_SIZE,
  modeOption,
  type ModeOption,
  movedForm,
  type PageForm,
  planeForm,
  type SpeedLimit,
  speedLimits,
  type TypeOption,
} from '@lathmere/framework'
import { isWeak } from './air'
import type { Bz1Info } from './info'

export const MODES: readonly ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'device.mode.laser_flat', 'baseplate-flat'),
  modeOption(MODE.LASER_CYLINDER, 'device.mode.laser_cylindrical', 'laser-cylinder'),
  closedMode(MODE.LASER_CONVEYOR_FEEDER, 'device.mode.laser_conveyor_feeder', 'conveyor'),
  closedMode(MODE.CURVE_PROCESS, 'device.mode.curve_process', 'beta'),
  modeOption(MODE.SCREEN_PRINT, 'device.mode.screen_print', 'screen-print'),
]

const CUTTING = [MODE.LASER_PLANE, MODE.LASER_CONVEYOR_FEEDER]

export const TYPES: readonly TypeOption[] = laserTypes(
  { cutting: CUTTING, engraving: [...CUTTING, MODE.LASER_CYLINDER, MODE.CURVE_PROCESS, MODE.SCREEN_PRINT] },
  { [TYPE.VECTOR_CUTTING]: { ignorePower: [LASER_POWER.TWO] } },
)

/** Millimetres for which the head sinks: nobody knows them before they are measured. */
const DISTANCE = { focalLength: null } satisfies PageForm

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, PageForm>> = {
  [MODE.LASER_PLANE]: planeForm(DISTANCE),
  [MODE.LASER_CYLINDER]: movedForm({ ...DISTANCE, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [MODE.LASER_CONVEYOR_FEEDER]: movedForm(DISTANCE),
  [MODE.CURVE_PROCESS]: movedForm(),
  [MODE.SCREEN_PRINT]: planeForm({ ...DISTANCE, meshSize: MESH_SIZE.MESH_SIZE_BIG }),
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

export const ELEMENTS: Readonly<Record<string, ElementValues>> = laserElements(
  { processingLightSource: 'blue' },
  {
    [VECTOR_CUTTING]: { cuttingDrop: false, cuttingDropValue: 1, ...BREAK_POINTS, ...KERF },
    [VECTOR_ENGRAVING]: KERF,
  },
)

/** Weak heads burn dots better than shades. */
export const valuesForHead = (info: Bz1Info): ElementValues => (isWeak(info) ? { bitmapMode: BITMAP_MODE.Jarvis } : {})

const PICTURES = { [FILL_VECTOR_ENGRAVING]: 400, [BITMAP_ENGRAVING]: 400 }
const FLAT = speedLimits({ [VECTOR_ENGRAVING]: 160, [VECTOR_CUTTING]: 100, ...PICTURES })

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: FLAT,
  [MODE.SCREEN_PRINT]: FLAT,
  [MODE.LASER_CONVEYOR_FEEDER]: FLAT,
  [MODE.CURVE_PROCESS]: FLAT,
  [MODE.LASER_CYLINDER]: [
    ...speedLimits({ [VECTOR_ENGRAVING]: 25, ...PICTURES }, { [ROTATE_MODE.ROLLER]: true }),
    ...speedLimits({ [VECTOR_ENGRAVING]: 120, ...PICTURES }, { [ROTATE_MODE.CATCH]: true }),
  ],
}
