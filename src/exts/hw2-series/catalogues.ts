import {
  BITMAP_MODE,
  FILL_PLANNING,
  PATH_PLANNING,
  PROCESSING_MODE as MODE,
  PROCESSING_TYPE as TYPE,
  ROTATE_MODE,
} from '@lathmere/common'
import {
  BREAK_POINTS,
  closedMode,
  type ElementValues,
  laserElements,
  laserTypes,
  type MachineInfo,
  modeOption,
  type ModeOption,
  movedForm,
  type PageForm,
  planeForm,
  type SpeedLimit,
  speedLimits,
  type TypeOption,
} from '@lathmere/framework'
import { subTypeOf, type SubType } from './kinds'

const builtAs = (subType: SubType) => (info: MachineInfo) => subTypeOf(info.snCode) === subType

export const COMMON_MODES: readonly ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'device.mode.slats_flat', 'baseplate-flat'),
  modeOption(MODE.LASER_CYLINDER, 'device.mode.laser_cylindrical', 'laser-cylinder'),
  // One build stands open without its slats, the other on its floor.
  { ...modeOption(MODE.FREE_PLANE, 'device.mode.open_plane', 'plane'), isFor: builtAs('004') },
  { ...modeOption(MODE.FREE_PLANE, 'device.mode.floor_plane', 'baseplate2-flat'), isFor: builtAs('001') },
  {
    ...closedMode(MODE.LASER_CONVEYOR_FEEDER, 'device.mode.laser_conveyor_feeder', 'conveyor-feeder'),
    isFor: builtAs('004'),
  },
]

export const HONEYCOMB = modeOption(MODE.HONEYCOMB_PANEL, 'device.hw3.honeycomb_panel', 'screen-print')

export const MODES: readonly ModeOption[] = [
  ...COMMON_MODES,
  closedMode(MODE.CURVE_PROCESS, 'device.mode.curve_process', 'beta'),
  closedMode(MODE.SCREEN_PRINT, 'device.mode.screen_print', 'screen-print'),
  { ...HONEYCOMB, isUnavailable: true, lacksJobs: true },
]

/** The modes in which many pieces can lie side by side. */
export const FLAT_MODES = [
  MODE.LASER_PLANE,
  MODE.FREE_PLANE,
  MODE.LASER_CONVEYOR_FEEDER,
  MODE.SCREEN_PRINT,
  MODE.HONEYCOMB_PANEL,
]

export const CUTTING_MODES = [
  MODE.LASER_PLANE,
  MODE.FREE_PLANE,
  MODE.PASS_THROUGH,
  MODE.SUPER_LASER_PLANE,
  MODE.LASER_CONVEYOR_FEEDER,
]
const PICTURE_MODES = [...CUTTING_MODES, MODE.LASER_CYLINDER, MODE.CURVE_PROCESS]

export const TYPES: readonly TypeOption[] = laserTypes(
  { cutting: CUTTING_MODES, engraving: [...PICTURE_MODES, MODE.SCREEN_PRINT] },
  { [TYPE.BITMAP_ENGRAVING]: { modes: PICTURE_MODES } },
)

export interface Hw2Form extends PageForm {
  /** Least likeness of pieces that are filled with one design, up to 1. */
  matchThresh?: number
}
const LIKENESS: Hw2Form = { matchThresh: 0.7 }
const DISTANCE = { focalLength: null } satisfies PageForm
const OPEN_PLANE = planeForm({ ...DISTANCE, ...LIKENESS })

/** Values that each mode's form starts with. */
export const FORMS: Readonly<Record<string, Hw2Form>> = {
  [MODE.LASER_PLANE]: planeForm(LIKENESS),
  [MODE.LASER_CYLINDER]: movedForm({ ...DISTANCE, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [MODE.LASER_CONVEYOR_FEEDER]: movedForm(DISTANCE),
  [MODE.FREE_PLANE]: OPEN_PLANE,
  [MODE.CURVE_PROCESS]: movedForm(),
  [MODE.SCREEN_PRINT]: planeForm({
    ...DISTANCE,
    isProcessByLayer: true,
    segmentedProcessing: true,
    pathPlanning: PATH_PLANNING.CUSTOM,
    fillPlanning: FILL_PLANNING.GROUP,
  }),
  [MODE.HONEYCOMB_PANEL]: OPEN_PLANE,
  [MODE.BATCH_PROCESS]: OPEN_PLANE,
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

const JARVIS = { bitmapMode: BITMAP_MODE.Jarvis } satisfies ElementValues
export const ELEMENTS: Readonly<Record<string, ElementValues>> = laserElements(
  {},
  { [VECTOR_CUTTING]: BREAK_POINTS, [BITMAP_ENGRAVING]: JARVIS },
)

const PICTURES = { [FILL_VECTOR_ENGRAVING]: 600, [BITMAP_ENGRAVING]: 600 }
const FLAT = speedLimits({ [VECTOR_ENGRAVING]: 250, [VECTOR_CUTTING]: 250, ...PICTURES })
const PICTURES_AROUND = { [FILL_VECTOR_ENGRAVING]: 250, [BITMAP_ENGRAVING]: 250 }

const CURVED = speedLimits({
  [VECTOR_ENGRAVING]: 100,
  [FILL_VECTOR_ENGRAVING]: 100,
  [VECTOR_CUTTING]: 250,
  [BITMAP_ENGRAVING]: 100,
})

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: FLAT,
  [MODE.LASER_CYLINDER]: [
    ...speedLimits({ [VECTOR_ENGRAVING]: 25, ...PICTURES_AROUND }, { [ROTATE_MODE.ROLLER]: true }),
    ...speedLimits({ [VECTOR_ENGRAVING]: 120, ...PICTURES_AROUND }, { [ROTATE_MODE.CATCH]: true }),
  ],
  [MODE.FREE_PLANE]: FLAT,
  [MODE.LASER_CONVEYOR_FEEDER]: speedLimits({ [VECTOR_ENGRAVING]: 160, [VECTOR_CUTTING]: 160, ...PICTURES }),
  [MODE.PASS_THROUGH]: FLAT,
  [MODE.CURVE_PROCESS]: CURVED,
  [MODE.LASER_CYLINDER_CURVED_SURFACE]: CURVED,
  [MODE.SCREEN_PRINT]: FLAT,
  [MODE.HONEYCOMB_PANEL]: FLAT,
  [MODE.BATCH_PROCESS]: FLAT,
}
