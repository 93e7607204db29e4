import {
  BITMAP_ENGRAVE_MODE,
  BREAK_POINT_MODE,
  FILL_PLANNING,
  PATH_PLANNING,
  PROCESS_PATH,
  PROCESSING_TYPE as TYPE,
  SCAN_DIRECTION,
  SCAN_ORDER,
  TAB_TYPE,
} from '@/common/enums'

/**
 * Values of a page's form: what its material is like, and in which order its elements are worked. Lengths are
 * millimetres, and null until somebody tells them. Models add fields of their own by extending it.
 */
export interface PageForm {
  /** Number of the chosen material; 0 is none. */
  material?: number
  thickness?: number | null
  diameter?: number | null
  perimeter?: number | null
  /** From the head to the material, in models that call it so. */
  focalLength?: number | null
  rotaryAttachmentType?: string
  pathPlanning?: string
  fillPlanning?: string
  processPath?: string
  scanDirection?: string
  isProcessByLayer?: boolean
  /** Where the job begins: at the head, or at the machine's origin. */
  processStartPoint?: string
  /** Which printing screen is mounted, and whether its layers are burnt one after another. */
  meshSize?: number
  segmentedProcessing?: boolean
  /** Filled shapes are scanned one after the other on the shortest way, where the model can do that. */
  dreedyTsp?: boolean
  supportDreedyTsp?: boolean
  /** Which light sources the page uses, in models that have several. */
  lightSourceMode?: string
  /** How pictures are dithered, whatever their elements say. */
  requiredBitmapMode?: string
}

/** The form of the open page, which knows its mode. */
export interface OpenForm extends PageForm {
  mode: string
}

/**
 * The parameters of an element or of a group, as the processing data holds them or as the job needs them: each model
 * has its own.
 */
export type ElementParams = Record<string, any>

/** Types whose elements share one record when all their parameters are equal. */
export const VECTOR_GROUP_TYPES: string[] = [
  TYPE.VECTOR_ENGRAVING,
  TYPE.VECTOR_CUTTING,
  TYPE.KNIFE_CUTTING,
  TYPE.ACTIVE_DISC_PRESS,
  TYPE.ACTIVE_KNIFE_CUT,
  TYPE.ACTIVE_PRESS,
]
export const FILL_TYPES: string[] = [TYPE.FILL_VECTOR_ENGRAVING, TYPE.BITMAP_ENGRAVING]

const MERGE_FIELDS = [
  'bitmapScanMode',
  'speed',
  'repeat',
  'processingLightSource',
  'processIgnore',
  'bitmapMode',
  'processingType',
  'frequency',
  'power',
  'scanAngle',
  'angleType',
  'crossAngle',
]

const LIGHT_SOURCE_PRIORITY: Record<string, number> = { blue: 20, red: 10 }
const TYPE_PRIORITY: Record<string, number> = {
  [TYPE.VECTOR_CUTTING]: 2,
  [TYPE.VECTOR_ENGRAVING]: 1,
  [TYPE.FILL_VECTOR_ENGRAVING]: 1,
  [TYPE.BITMAP_ENGRAVING]: 1,
  [TYPE.KNIFE_CUTTING]: 1,
  [TYPE.BRUSH_PAINTING_LINE]: 1,
  [TYPE.BRUSH_PAINTING_BLOCK]: 1,
  [TYPE.RELIEF]: 1,
  [TYPE.INTAGLIO]: 1,
}

/** Engraving comes before cutting, the red light before the blue. NaN for a type without a place. */
export const priorityOf = ({ processingLightSource = 'blue', processingType }: ElementParams): number =>
  LIGHT_SOURCE_PRIORITY[processingLightSource] + TYPE_PRIORITY[processingType]

export const defaultJobParams = (): ElementParams => ({
  processMode: 'LASER_PLANE',
  start: { x: 0, y: 0, z: 0 },
  size: { w: 0, h: 0 },
  offset: { x: 0, y: 0 },
  rotate: false,
  processDirection: { direct: SCAN_ORDER.LEFT_TO_RIGHT, angle: 0 },
  accel: 2000,
  maxPower: 1000,
  overScan: false,
  version: 'unknow',
  delta: 0.1,
  neg_sign: 0,
  swap_xy: 0,
  enableRelative: false,
  surfacePath: 'surface.txt',
  cylJsonPath: 'cyl_json.txt',
})

export function fillBitmapDefaults(element: ElementParams): void {
  element.dpi ??= element.density * 2.54
  element.density ??= element.dpi / 2.54
  element.bitmapMode ??= ''
  element.powerMinMaxRange ??= [0, element.power]
}

export function fillVectorDefaults(element: ElementParams): void {
  element.enableBreakPoint ??= false
  element.planningMode ??= 'Default'
}

const tenths = (power: number) => Math.round(power * 10)

/** Turns the units of the forms into the job's: power in tenths of a percent, speed in mm/min. */
export function normalizeElementValues(element: ElementParams): void {
  if (element.power) element.power = tenths(element.power)
  if (element.speed) element.speed *= 60
  if (element.powerMinMaxRange) element.powerMinMaxRange = element.powerMinMaxRange.map(tenths)
}

/** Pixels for a length in millimetres at so many lines a centimetre; a sliver of a pixel is dropped. */
export function pixelCount(length: number, density: number): number {
  const exact = (length * density) / 10
  const whole = Math.floor(exact)
  return Math.max(exact - whole > 0.1 ? whole + 1 : whole, 1)
}

const USUAL_DENSITY = 100

/** Lines a centimetre and an inch, along and across. What is printed or painted has no density of its own. */
export function resolveDensity({ bitmapEngraveMode, dpi, dpiY, density = USUAL_DENSITY, densityY }: ElementParams) {
  if (bitmapEngraveMode === BITMAP_ENGRAVE_MODE.DOT)
    return { density: dpi / 2.54, densityY: (dpiY || dpi) / 2.54, dpi, dpiY: dpiY || dpi }
  const across = densityY || density
  return { density, densityY: across, dpi: density * 2.54, dpiY: across * 2.54 }
}

export function isGroupByLayer({ pathPlanning, processPath, isProcessByLayer = false }: PageForm): boolean {
  if (pathPlanning === PATH_PLANNING.CUSTOM) return isProcessByLayer
  return pathPlanning !== PATH_PLANNING.AUTO && processPath === PROCESS_PATH.LAYER
}

export function toImageComposite(pathPlanning?: string, fillPlanning: string = FILL_PLANNING.SEPARATE): string {
  if (pathPlanning === PATH_PLANNING.AUTO) return FILL_PLANNING.SMART
  return pathPlanning === PATH_PLANNING.CUSTOM ? fillPlanning : FILL_PLANNING.SEPARATE
}

export function toImagePlanning(scanDirection?: string, fillPlanning?: string): string {
  if (scanDirection === SCAN_DIRECTION.BOTTOM_TO_TOP) return 'leftBottom'
  return fillPlanning === FILL_PLANNING.GROUP ? 'yFirst' : 'default'
}

/** The parameters in which pictures must agree to be scanned together. */
export function mergeIdFields(params: ElementParams): string[] {
  const usesRange =
    params.powerMinMaxRange &&
    (params.bitmapMode === 'grayscale' || params.processingType === TYPE.FILL_VECTOR_ENGRAVING)
  const fields = usesRange
    ? [...MERGE_FIELDS.filter((field) => field !== 'power'), 'powerMinMaxRange']
    : [...MERGE_FIELDS]
  return params.bitmapEngraveMode === BITMAP_ENGRAVE_MODE.DOT
    ? [...fields, 'dotDuration', 'dpi']
    : [...fields, 'density']
}

/** Turns an element's break points into the bridges that the job generator knows. */
export function breakPointToTab(element: ElementParams): void {
  const { processingType, enableBreakPoint = false, breakPointMode } = element
  element.tab_num = element.breakPointCount
  element.tab_dist = element.breakPointDistance
  element.tab_size = element.breakPointSize
  element.tab_S = element.breakPointPower * 10
  const hasTabs = processingType === TYPE.VECTOR_CUTTING && enableBreakPoint
  const type = breakPointMode === BREAK_POINT_MODE.COUNT ? TAB_TYPE.TAB_NUM : TAB_TYPE.TAB_DIST
  element.tab_type = hasTabs ? type : TAB_TYPE.NONE
}
