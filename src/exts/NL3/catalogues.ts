import {
  BITMAP_MODE,
  IMAGE_TYPE,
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
  MESH_SIZE,
  modeOption,
  movedForm,
  planeForm,
  speedLimits,
  TOOL_COLORS,
  type ModeOption,
  type SpeedLimit,
  type TypeOption,
  type PageForm,
  type ElementValues,
} from '@lathmere/framework'
import type { HeadName } from './heads'
import type { Nl3Info } from './info'
import { lastWatts } from './laser-change'
import { BLACK_PEN, penValues, type PenOption } from './pens/pens'

const { LASER_PLANE, LASER_CYLINDER, SCREEN_PRINT, KNIFE_COMBINE, PRESS_PRINT, BRUSH_PAINTING } = MODE
const { INK_PRINT, FREE_COMBINATION } = MODE

export const MODES: readonly ModeOption[] = [
  modeOption(LASER_PLANE, 'device.mode.laser_floor_plane', 'baseplate-flat'),
  modeOption(LASER_CYLINDER, 'device.mode.laser_cylindrical', 'laser-cylinder'),
  modeOption(KNIFE_COMBINE, 'device.mode.blade_mode', 'print'),
  modeOption(PRESS_PRINT, 'device.mode.active_press', 'active-press'),
  modeOption(BRUSH_PAINTING, 'device.mode.passive_brush', 'passive-brush'),
  modeOption(INK_PRINT, 'device.mode.ink_print', 'ink-print'),
  modeOption(FREE_COMBINATION, 'device.mode.user_defined', 'combination'),
  modeOption(SCREEN_PRINT, 'device.mode.screen_print', 'screen-print'),
]

/** Fields that the user chooses before the other parameters, as far as there is a choice. */
const DECIDING = ['processHead', 'laser', 'press', 'brush', 'processingType', 'materialType']

/** Materials have their values for each laser. */
const valuesFor = (records: readonly ElementValues[], { laser }: ElementValues) =>
  records.filter((record) => record.laser === laser)

const laserOption = {
  processHead: ['LASER'],
  decidedBy: DECIDING,
  filterPlanType: valuesFor,
} satisfies Partial<TypeOption>
const LASER_OPTIONS = {
  [TYPE.VECTOR_ENGRAVING]: laserOption,
  [TYPE.FILL_VECTOR_ENGRAVING]: laserOption,
  [TYPE.VECTOR_CUTTING]: laserOption,
  [TYPE.BITMAP_ENGRAVING]: laserOption,
}

const tool = (value: string, label: string, head: HeadName, mode: string, isFill = false): TypeOption => ({
  value,
  label,
  ...TOOL_COLORS,
  isFill,
  imageType: IMAGE_TYPE.VECTOR,
  modes: [mode, FREE_COMBINATION],
  processHead: [head],
  decidedBy: DECIDING,
  planType: ['standard', 'smaller', 'large'],
})

const CUTTING = [LASER_PLANE, FREE_COMBINATION]

export const TYPES: readonly TypeOption[] = [
  ...laserTypes({ cutting: CUTTING, engraving: [...CUTTING, LASER_CYLINDER, SCREEN_PRINT] }, LASER_OPTIONS),
  tool(TYPE.KNIFE_CUTTING, 'device.processing_type.passive_cut', 'PASSIVE_KNIFE', KNIFE_COMBINE),
  tool(TYPE.ACTIVE_KNIFE_CUT, 'device.processing_type.active_cut', 'ACTIVE_CUT', KNIFE_COMBINE),
  {
    ...tool(TYPE.ACTIVE_DISC_PRESS, 'device.processing_type.disc_press', 'ACTIVE_DISC', KNIFE_COMBINE),
    planType: undefined,
  },
  tool(TYPE.ACTIVE_PRESS, 'device.processing_type.line_transfer', 'ACTIVE_PRESS', PRESS_PRINT),
  tool(TYPE.ACTIVE_PRESS_FILL, 'device.processing_type.fill_transfer', 'ACTIVE_PRESS', PRESS_PRINT, true),
  tool(TYPE.BRUSH_PAINTING_LINE, 'device.processing_type.brush_line', 'BRUSH', BRUSH_PAINTING),
  tool(TYPE.BRUSH_PAINTING_BLOCK, 'device.processing_type.brush_block', 'BRUSH', BRUSH_PAINTING, true),
  { ...tool(TYPE.INK_PRINT, 'device.processing_type.ink_print', 'PRINTER', INK_PRINT), imageType: IMAGE_TYPE.BITMAP },
]

/** Tips of the press, under the names that projects keep: the text key, and how wide they are (mm). */
export const PRESSES: Readonly<Record<string, { label: string; width: number } | undefined>> = {
  bold: { label: 'device.nl2.bold', width: 0.7 },
  medium: { label: 'device.nl2.medium', width: 0.6 },
  regular: { label: 'device.nl2.regular', width: 0.5 },
}

const TOOL_FORM = { material: 0, pathPlanning: PATH_PLANNING.AUTO, fillPlanning: 'separate' } satisfies PageForm

/** Values for the tools of this machine. */
export interface Nl3Element extends ElementValues {
  /** Grams with which a pen is pressed down. */
  brushValue?: number
  /** The chosen pen, whether it is the maker's, and what is known of it. */
  brush?: string
  officeBrush?: boolean
  brushData?: PenOption
  /** The chosen press, and the width of what it leaves (mm). */
  press?: string
  pressWidth?: number
  /** Between the lines that fill an area (mm). */
  lineOffset?: number
  fillMode?: number
  cut_times?: number
  useBorder?: boolean
  /** The strength of prints, in percent. */
  colorDensity?: number
  brightness?: number
  saturation?: number
}

export interface Nl3Form extends PageForm {
  /** The way from the head to the material (mm). */
  focalLen?: number | null
  /** Height of the material as an earlier run has found it (mm). */
  measuredHeight?: number
  /** Resolution of the print (dots an inch), and number of times that the head passes each place. */
  widthDpi?: number
  passNum?: number
}
const DISTANCE: Nl3Form = { focalLen: null }

/** Values that each mode's form starts with. Nobody knows the distance to the material before it is measured. */
export const FORMS: Readonly<Record<string, Nl3Form>> = {
  [LASER_PLANE]: planeForm(DISTANCE),
  [LASER_CYLINDER]: movedForm({ ...DISTANCE, rotaryAttachmentType: ROTATE_MODE.ROLLER }),
  [SCREEN_PRINT]: planeForm({ ...DISTANCE, meshSize: MESH_SIZE.MESH_SIZE_SMALL }),
  [KNIFE_COMBINE]: TOOL_FORM,
  [PRESS_PRINT]: TOOL_FORM,
  [BRUSH_PAINTING]: TOOL_FORM,
  [INK_PRINT]: { material: 0, focalLen: null, widthDpi: 635, passNum: 4 },
  [FREE_COMBINATION]: { ...TOOL_FORM, isProcessByLayer: true },
}

/** Grams with which tools are pressed down. */
export const PRESSURES: Readonly<Record<string, { min: number; max: number } | undefined>> = {
  [TYPE.KNIFE_CUTTING]: { min: 50, max: 600 },
  [TYPE.ACTIVE_KNIFE_CUT]: { min: 100, max: 1200 },
  [TYPE.ACTIVE_DISC_PRESS]: { min: 200, max: 2000 },
  [TYPE.ACTIVE_PRESS]: { min: 100, max: 1200 },
  [TYPE.ACTIVE_PRESS_FILL]: { min: 100, max: 1200 },
  [TYPE.BRUSH_PAINTING_LINE]: { min: 30, max: 300 },
  [TYPE.BRUSH_PAINTING_BLOCK]: { min: 30, max: 300 },
}

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

const ELEMENT = { speed: 10, repeat: 1 } satisfies ElementValues
const knife = (type: string, processHead: HeadName): Nl3Element => ({
  ...ELEMENT,
  cutValue: PRESSURES[type]!.min,
  processHead,
})
/** The kit's fields by which areas are filled with lines. */
const FILLED = { fillMode: 3, importVector: true } satisfies Nl3Element
const press = (type: string): Nl3Element => ({
  ...knife(type, 'ACTIVE_PRESS'),
  fillMode: 0,
  press: 'medium',
  pressWidth: 0.6,
  lineOffset: 0.6,
})
const PEN = {
  ...ELEMENT,
  brushValue: PRESSURES[TYPE.BRUSH_PAINTING_LINE]!.min,
  processHead: 'BRUSH',
  fillMode: 0,
  lineOffset: BLACK_PEN.brushWidth,
  ...penValues(BLACK_PEN),
} satisfies Nl3Element

const FINE = { density: 90 } satisfies ElementValues
export const ELEMENTS: Readonly<Record<string, Nl3Element>> = {
  ...laserElements(
    { laser: 'laser_10W', processHead: 'LASER' },
    {
      [VECTOR_CUTTING]: { cuttingDrop: false, cuttingDropValue: 1, ...BREAK_POINTS, ...KERF },
      [VECTOR_ENGRAVING]: KERF,
      [FILL_VECTOR_ENGRAVING]: FINE,
      [BITMAP_ENGRAVING]: FINE,
    },
  ),
  [TYPE.KNIFE_CUTTING]: knife(TYPE.KNIFE_CUTTING, 'PASSIVE_KNIFE'),
  [TYPE.ACTIVE_KNIFE_CUT]: { ...knife(TYPE.ACTIVE_KNIFE_CUT, 'ACTIVE_CUT'), cut_times: 1 },
  [TYPE.ACTIVE_DISC_PRESS]: knife(TYPE.ACTIVE_DISC_PRESS, 'ACTIVE_DISC'),
  [TYPE.ACTIVE_PRESS]: press(TYPE.ACTIVE_PRESS),
  [TYPE.ACTIVE_PRESS_FILL]: { ...press(TYPE.ACTIVE_PRESS_FILL), ...FILLED, useBorder: true },
  [TYPE.BRUSH_PAINTING_LINE]: PEN,
  [TYPE.BRUSH_PAINTING_BLOCK]: { ...PEN, ...FILLED },
  /** Percent, as the colours of the picture are taken. */
  [TYPE.INK_PRINT]: {
    repeat: 1,
    bitmapMode: BITMAP_MODE.Grayscale,
    notResize: true,
    processHead: 'PRINTER',
    colorDensity: 60,
    brightness: 100,
    saturation: 110,
  },
}

/** Lines a centimetre, and millimetres. */
const FOR_LASERS: Readonly<Record<string, ElementValues | undefined>> = {
  10: { laser: 'laser_10W', density: 90, cuttingDropValue: 2 },
  20: { laser: 'laser_20W', density: 60, cuttingDropValue: 3 },
}
export const valuesForLaser = ({ power }: Pick<Nl3Info, 'power'>): ElementValues =>
  FOR_LASERS[String(power || lastWatts())] ?? {}

const LASER_SPEEDS = speedLimits({
  [VECTOR_ENGRAVING]: 300,
  [FILL_VECTOR_ENGRAVING]: 400,
  [VECTOR_CUTTING]: 300,
  [BITMAP_ENGRAVING]: 400,
})
const KNIFE_SPEEDS = speedLimits({
  [TYPE.KNIFE_CUTTING]: 400,
  [TYPE.ACTIVE_KNIFE_CUT]: 100,
  [TYPE.ACTIVE_DISC_PRESS]: 100,
})
const PRESS_SPEEDS = speedLimits({ [TYPE.ACTIVE_PRESS]: 100, [TYPE.ACTIVE_PRESS_FILL]: 100 })
const PEN_SPEEDS = speedLimits({ [TYPE.BRUSH_PAINTING_LINE]: 400, [TYPE.BRUSH_PAINTING_BLOCK]: 400 })

export const SPEEDS: Readonly<Record<string, readonly SpeedLimit[]>> = {
  [LASER_PLANE]: LASER_SPEEDS,
  [LASER_CYLINDER]: LASER_SPEEDS,
  [SCREEN_PRINT]: LASER_SPEEDS,
  [KNIFE_COMBINE]: KNIFE_SPEEDS,
  [PRESS_PRINT]: PRESS_SPEEDS,
  [BRUSH_PAINTING]: PEN_SPEEDS,
  [FREE_COMBINATION]: [...LASER_SPEEDS, ...KNIFE_SPEEDS, ...PRESS_SPEEDS, ...PEN_SPEEDS],
}
