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
import type { TransformRow } from '@/common/transform-row'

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
  /** The way from the head to the material, in models that call it so. */
  focalLength?: number | null
  rotaryAttachmentType?: string
  pathPlanning?: string
  fillPlanning?: string
  processPath?: string
  scanDirection?: string
  isProcessByLayer?: boolean
  /** Start of the job: at the head, or at the machine's origin. */
  processStartPoint?: string
  /** Mesh of the printing screen that is mounted, and whether its layers are burnt one after another. */
  meshSize?: number
  segmentedProcessing?: boolean
  /** Filled shapes are scanned one after the other on the shortest way, where the model can do that. */
  dreedyTsp?: boolean
  supportDreedyTsp?: boolean
  /** Light sources that the page uses, in models that have several. */
  lightSourceMode?: string
  /** Dithering of pictures, whatever their elements say. */
  requiredBitmapMode?: string
}

/** The form of the open page, which knows its mode. */
export interface OpenForm extends PageForm {
  mode: string
}

/**
 * Processing values of an element, as its form shows them: power in percent, speed in mm/s, pressures in grams, lengths
 * in millimetres. Models add fields of their own by extending it.
 */
export interface ElementValues {
  processingType?: string
  /** The element is left out of the job. */
  processIgnore?: boolean
  planType?: string
  /** The tool, in models that have several, and the laser that is meant. */
  processHead?: string
  laser?: string
  processingLightSource?: string
  power?: number
  /** Grey pictures are burnt between these two. */
  powerMinMaxRange?: number[]
  speed?: number
  repeat?: number
  cutPressure?: number
  cutValue?: number
  /** Lines a centimetre, and an inch. */
  density?: number
  densityY?: number
  dpi?: number
  dpiY?: number
  bitmapMode?: string
  bitmapScanMode?: string
  bitmapEngraveMode?: string
  /** Time that the laser stays on each dot (µs). */
  dotDuration?: number
  /** Pulse frequency of the laser (kHz). */
  frequency?: number
  scanAngle?: number
  angleType?: string
  crossAngle?: number
  /** The head goes so far beside the line, for the width that the beam takes away. */
  enableKerf?: boolean
  kerfDistance?: number
  enableBreakPoint?: boolean
  breakPointMode?: string
  breakPointCount?: number
  breakPointDistance?: number
  breakPointSize?: number
  breakPointPower?: number
  /** The focus lies so far inside the material, which is then cut through more easily. */
  cuttingDrop?: boolean
  cuttingDropValue?: number
  /** The beam circles along its line. */
  wobbleEnable?: boolean
  wobbleDiameter?: number
  /** Areas are handed to the kit as lines, which it fills by itself. */
  importVector?: boolean
  /** A picture keeps its own pixels. */
  notResize?: boolean
}

/** The values of elements that are burnt together, and their place in the job. */
export interface GroupValues extends ElementValues {
  processingType: string
  id?: string
  isClosePath?: boolean
  keepAlpha?: boolean
  layerTag?: string
  layer_id?: number
  priority_id?: number
  merge_id?: number
}

/** Direction in which pictures are scanned. */
interface ProcessDirection {
  direct: string
  angle: number
}

/**
 * An element as a job holds it for the kit: power in tenths of a percent, speed in mm/min. Its names are the kit's;
 * models add what theirs wants.
 */
export interface JobElement extends Omit<GroupValues, 'dpi' | 'dpiY' | 'processingType'> {
  id: string
  /** Missing for a frame. */
  processingType?: string
  /** "bitmap" or "Vector". */
  type?: string
  /** The name of its drawing, in the job's folder. */
  filename: string
  x: number
  y: number
  /** Pixels of a picture, whose size on the material follows; for lines these are millimetres. */
  width?: number
  height?: number
  cWidth?: number
  cHeight?: number
  oWidth?: number
  oHeight?: number
  /** Dots an inch, along the scanned lines and across. */
  dpi?: readonly number[]
  planningMode?: string
  processDirection?: ProcessDirection
  /** The way beside a picture on which the head gets up to speed (mm). */
  overDist?: number
  /** Lines before it and after it. */
  head?: string
  tail?: string
  /** Height of the head (mm). */
  z?: number
  /** Guidance of a tool: angles (°), overlap at closed lines, and its lift between lines (mm). */
  angleOffset?: number
  angleThreshold?: number
  closeOffset?: number
  empty_Z?: number
  test_z?: number
  tab_type?: string
  tab_num?: number
  tab_dist?: number
  tab_size?: number
  tab_S?: number
}

/** Motion of a machine for a job. The names are the kit's. */
export interface JobParams {
  id?: string | number
  processMode: string
  /** Acceleration (mm/s²). */
  accel: number
  start: { x: number; y?: number; z: number }
  size: { w: number; h: number }
  offset: { x: number; y: number }
  processDirection: ProcessDirection
  /** The axes by which the machine follows the design. */
  transform?: readonly TransformRow[]
  /** Turn of a rotary axis for a millimetre of the design. */
  rotateMultiple?: number
  uMultiple?: number
  focalLen?: number
  delta?: number
  neg_sign?: number
  swap_xy?: number
  rotate?: boolean
  maxPower?: number
  overScan?: boolean
  version?: string
  enableRelative?: boolean
  vectorAccel?: number
  bitmapAccel?: number
  thresholdAngle?: number
  surfacePath?: string
  cylJsonPath?: string
  z_base?: number
  z_max?: number
  useSameArc?: boolean
  imageComposite?: string
  imageCompositeCoefficient?: number
  imagePlanning?: string
  dreedyTsp?: boolean
  scanDirection?: string
  requiredBitmapMode?: string
  isKnifeCut?: boolean
  openLaserStr?: string
  /** At Z0 the head is up, and it sinks once it is over an element. */
  sinksOverWork?: boolean
  checkFocal?: boolean | null
  enableAvoidSmoke?: boolean
}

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

const MERGE_FIELDS: readonly (keyof ElementValues)[] = [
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
export const priorityOf = ({ processingLightSource = 'blue', processingType }: GroupValues): number =>
  LIGHT_SOURCE_PRIORITY[processingLightSource] + TYPE_PRIORITY[processingType]

export const defaultJobParams = (): JobParams => ({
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

export function fillBitmapDefaults(element: JobElement): void {
  element.bitmapMode ??= ''
  element.powerMinMaxRange ??= [0, element.power ?? 0]
}

export function fillVectorDefaults(element: JobElement): void {
  element.enableBreakPoint ??= false
  element.planningMode ??= 'Default'
}

const tenths = (power: number) => Math.round(power * 10)

/** Turns the units of the forms into the job's: power in tenths of a percent, speed in mm/min. */
export function normalizeElementValues(element: JobElement): void {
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
export function resolveDensity({ bitmapEngraveMode, dpi, dpiY, density = USUAL_DENSITY, densityY }: ElementValues) {
  if (bitmapEngraveMode === BITMAP_ENGRAVE_MODE.DOT && dpi) {
    const across = dpiY || dpi
    return { density: dpi / 2.54, densityY: across / 2.54, dpi, dpiY: across }
  }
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
export function mergeIdFields(params: ElementValues): (keyof ElementValues)[] {
  const usesRange =
    params.powerMinMaxRange &&
    (params.bitmapMode === 'grayscale' || params.processingType === TYPE.FILL_VECTOR_ENGRAVING)
  const fields: (keyof ElementValues)[] = usesRange
    ? [...MERGE_FIELDS.filter((field) => field !== 'power'), 'powerMinMaxRange']
    : [...MERGE_FIELDS]
  if (params.bitmapEngraveMode === BITMAP_ENGRAVE_MODE.DOT) fields.push('dotDuration', 'dpi')
  else fields.push('density')
  return fields
}

/** Turns an element's break points into the bridges that the job generator knows. */
export function breakPointToTab(element: JobElement): void {
  const { processingType, enableBreakPoint = false, breakPointMode } = element
  element.tab_num = element.breakPointCount
  element.tab_dist = element.breakPointDistance
  element.tab_size = element.breakPointSize
  element.tab_S = (element.breakPointPower ?? 0) * 10
  const hasTabs = processingType === TYPE.VECTOR_CUTTING && enableBreakPoint
  const type = breakPointMode === BREAK_POINT_MODE.COUNT ? TAB_TYPE.TAB_NUM : TAB_TYPE.TAB_DIST
  element.tab_type = hasTabs ? type : TAB_TYPE.NONE
}
