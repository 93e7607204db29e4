import { PROCESS_START_POINT, PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE, ROTATE_MODE } from '@lathmere/common'
import {
  BREAK_POINTS,
  closedMode,
  type ElementValues,
  KERF,
  LASER_POWER,
  laserElements,
  laserTypes,
  modeOption,
  type ModeOption,
  movedForm,
  type PageForm,
  planeForm,
  type SpeedLimit,
  speedLimits,
  type TypeOption,
} from '@lathmere/framework'
import { RED_DOT_HEAD } from './process-settings'

const TK1_MODES: ModeOption[] = [
  modeOption(MODE.LASER_PLANE, 'device.mode.laser_flat', 'baseplate-flat'),
  modeOption(MODE.LASER_CYLINDER, 'device.mode.laser_cylindrical', 'laser-cylinder'),
  modeOption(MODE.SUPER_LASER_PLANE, 'device.mode.super_laser_plane', 'laser-ext-kit'),
]
const NEWER_MODES = [...TK1_MODES, closedMode(MODE.SCREEN_PRINT, 'device.mode.screen_print', 'screen-print')]

// Canvases of older projects may still be in modes that are no longer offered.
const CUTTING_MODES = [MODE.LASER_PLANE, MODE.PASS_THROUGH, MODE.SUPER_LASER_PLANE, MODE.LASER_CONVEYOR_FEEDER]
const typesFor = (...more: string[]) =>
  laserTypes(
    { cutting: CUTTING_MODES, engraving: [...CUTTING_MODES, MODE.LASER_CYLINDER, ...more] },
    { [TYPE.VECTOR_CUTTING]: { ignorePower: [RED_DOT_HEAD] } },
  )

const formDefaults = (own: PageForm = {}) => ({
  [MODE.LASER_PLANE]: planeForm(own),
  [MODE.LASER_CYLINDER]: movedForm({ ...own, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [MODE.SUPER_LASER_PLANE]: planeForm(own),
})

const BLUE = { processingLightSource: 'blue' } satisfies ElementValues
const DETAILED_DEFAULTS = laserElements(BLUE, {
  [TYPE.VECTOR_CUTTING]: { ...BREAK_POINTS, ...KERF },
  [TYPE.VECTOR_ENGRAVING]: KERF,
})

/** The modes and processing types of a model, and the values with which canvases and elements begin. */
export interface TkOffer {
  modes: ModeOption[]
  types: TypeOption[]
  /** The values of pages by mode. */
  formDefaults: Record<string, PageForm>
  /** The values of elements by processing type. */
  elementDefaults: Record<string, ElementValues>
}

export const TK1_OFFER: TkOffer = {
  modes: TK1_MODES,
  types: typesFor(),
  formDefaults: formDefaults(),
  elementDefaults: DETAILED_DEFAULTS,
}

export const TK2_OFFER: TkOffer = {
  modes: NEWER_MODES,
  types: typesFor(MODE.SCREEN_PRINT),
  formDefaults: formDefaults({ processStartPoint: PROCESS_START_POINT.RELATIVE }),
  elementDefaults: DETAILED_DEFAULTS,
}

export const TK3_OFFER: TkOffer = { ...TK2_OFFER, elementDefaults: laserElements(BLUE) }

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE
const PICTURES = { [FILL_VECTOR_ENGRAVING]: 180, [BITMAP_ENGRAVING]: 180 }
const ON_PLANE = [
  ...speedLimits({ [VECTOR_ENGRAVING]: 80, [VECTOR_CUTTING]: 20, ...PICTURES }),
  ...speedLimits({ [VECTOR_CUTTING]: 60 }, { power: [LASER_POWER.FORTY] }),
]

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [MODE.LASER_PLANE]: ON_PLANE,
  [MODE.SUPER_LASER_PLANE]: ON_PLANE,
  [MODE.LASER_CYLINDER]: [
    ...speedLimits({ [VECTOR_ENGRAVING]: 25, ...PICTURES }, { [ROTATE_MODE.ROLLER]: true }),
    ...speedLimits({ [VECTOR_ENGRAVING]: 120, ...PICTURES }, { [ROTATE_MODE.CATCH]: true }),
  ],
}
