import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { TransformRow } from '@/common/transform-row'

/** A job as the page describes it. Sizes are millimetres, powers tenths of a percent, speeds mm/min. */
export interface Manifest<Element extends JobElement = LaserElement> {
  head: string
  tail: string
  params: JobParams
  elements: Element[]
}

export interface JobParams {
  maxPower?: number
  enableRelative?: boolean
  transform?: TransformRow[]
  imageComposite?: string
  imageCompositeCoefficient?: number
  imagePlanning?: string
  /** Resting place of an axis that the design does not move. */
  start?: { x?: number; y?: number; z?: number }
  /** At Z0 the head is up. It sinks once it is over an element: clamps may stand on the way there. */
  sinksOverWork?: boolean
  /** Switches the laser on, once for the job. */
  openLaserStr?: string
  /** A blade beside the laser's head does the work: it has a depth axis of its own, and lies this far away. */
  isKnifeCut?: boolean
  /** Lines are burnt where no smoke lies over them. */
  enableAvoidSmoke?: boolean
  offset?: { x: number; y: number }
  /** Work on a measured surface: its file in the job's folder, and the heights at which the head works. */
  surfacePath?: string
  cylJsonPath?: string
  z_max?: number
  z_base?: number
  useSameArc?: boolean
}

interface ScanDirection {
  direct?: string
  angle?: number
}

/** Element of a job: the fields that all tools share. */
export interface JobElement {
  id: string | number
  filename: string
  type?: string
  x?: number
  y?: number
  width?: number
  height?: number
  speed: number
  repeat?: number
  layer_id?: number | null
  priority_id?: number | null
  head?: string
  tail?: string
}

/** Pictures have their width and height in pixels. */
export interface LaserElement extends JobElement {
  power: number
  merge_id?: number | null
  processingType?: string
  planningMode?: string
  overDist?: number | null
  /** Height of the head for this element. */
  z?: number | null
  processDirection?: ScanDirection
  tab_type?: string
  tab_num?: number
  tab_dist?: number
  tab_size?: number
  tab_S?: number
  /** The picture's size on the material. */
  cWidth?: number
  cHeight?: number
  dpi?: [number, number]
  bitmapMode?: string
  bitmapScanMode?: string
  bitmapEngraveMode?: string
  /** Time for which the laser stays on each dot (µs). */
  dotDuration?: number
  powerMinMaxRange?: [number, number]
  scanAngle?: number
  crossAngle?: boolean | number
  increaseAngle?: number
}

/** Blades, pens and presses. Depths grow into the material. */
export interface ToolElement extends JobElement {
  /** Positions of the depth axis for work and for travel (mm). */
  cutPressure: number
  empty_Z: number
  angleOffset?: number
  angleOffsetx?: number
  angleOffsety?: number
  pathOffset?: number
  closeOffset?: number
  angleThreshold?: number
  wStart?: number
  wFactor?: number
  wOffset?: number
  cut_times?: number
  pressure_step?: number
  fillMode?: number
  lineRangle?: number
  lineOffset?: number
  lineWidth?: number
  lineConnect?: boolean
  connectFactor?: number
  useBorder?: boolean
}

export interface InkElement extends JobElement {
  start_x: number
  start_y: number
  z_num: number
  cWidth?: number
  cHeight?: number
  widthDpi: number
  destWidthPixel: number
  destHeightPixel: number
  /** Height of a stripe. */
  pieces_h: number
  passNum?: number
  weave?: boolean
  reverse?: boolean
  retract_height?: number
  F0?: number
  F3?: number
  F4?: number
  clean_before_job?: boolean
  spit_x?: number
  spit_y?: number
  spit_z?: number
  backgroud_R?: number
  backgroud_G?: number
  backgroud_B?: number
  colorDensity?: number
  brightness?: number
  saturation?: number
}

interface ElementOf {
  laser: LaserElement
  tool: ToolElement
  ink: InkElement
}
export type Tool = keyof ElementOf

/** Numbers that an element must have for its tool, and those that it may lack. */
const NUMBERS: { [Name in Tool]: { needed: (keyof ElementOf[Name])[]; optional: (keyof ElementOf[Name])[] } } = {
  laser: { needed: ['power'], optional: ['cWidth', 'cHeight', 'overDist', 'z'] },
  tool: {
    needed: ['cutPressure', 'empty_Z'],
    optional: [
      'angleOffset',
      'angleOffsetx',
      'angleOffsety',
      'pathOffset',
      'closeOffset',
      'angleThreshold',
      'wStart',
      'wFactor',
      'wOffset',
      'cut_times',
      'pressure_step',
      'fillMode',
      'lineRangle',
      'lineOffset',
      'lineWidth',
      'connectFactor',
    ],
  },
  ink: {
    needed: ['start_x', 'start_y', 'z_num', 'widthDpi', 'destWidthPixel', 'destHeightPixel', 'pieces_h'],
    optional: [
      'passNum',
      'retract_height',
      'F0',
      'F3',
      'F4',
      'spit_x',
      'spit_y',
      'spit_z',
      'backgroud_R',
      'backgroud_G',
      'backgroud_B',
      'colorDensity',
      'brightness',
      'saturation',
    ],
  },
}

/** The slowest speed that any form offers (mm/min). A laser that hardly moves sets fire to what lies below it. */
const SLOWEST_MM_PER_MIN = 60
/** Whatever machine they are for, forms offer no more passes. */
const MOST_PASSES = 10_000

/** A job that cannot be made as it is described; told to the user, unlike a broken request. */
export class JobError extends Error {}

export const isPicture = ({ type, filename }: JobElement): boolean =>
  type ? type.toLowerCase() === 'bitmap' : filename.endsWith('.png')

/** Names a file of the job's own folder. */
export const isPlainName = (name: unknown): name is string =>
  typeof name === 'string' && !!name && !/[\\/]|^\.\.?$/.test(name)

/** Reads a job and refuses it where its tool would run wild. */
export function readManifest<Name extends Tool>(folder: string, name: string, tool: Name): Manifest<ElementOf[Name]> {
  const manifest = JSON.parse(readFileSync(join(folder, name), 'utf8')) as Manifest<ElementOf[Name]>
  const { params = {}, elements } = manifest
  if (!elements?.length) throw new JobError('no path in the manifest')
  for (const element of elements) {
    checkElement(element, tool, folder)
    if (tool === 'laser') checkPower(element as unknown as LaserElement, params.maxPower ?? 1000)
  }
  return { head: manifest.head ?? '', tail: manifest.tail ?? '', params, elements }
}

const refusalOf = ({ id }: JobElement, what: string) => new JobError(`element ${id}: ${what}`)

function checkElement(element: JobElement, tool: Tool, folder: string): void {
  const { filename, speed } = element
  const values = element as unknown as Record<string, unknown>
  const { needed, optional } = NUMBERS[tool]
  if (!(speed >= SLOWEST_MM_PER_MIN && Number.isFinite(speed)))
    throw refusalOf(element, `speed ${speed} is below ${SLOWEST_MM_PER_MIN}`)
  for (const key of needed) if (!Number.isFinite(values[key])) throw refusalOf(element, `${key} is no number`)
  for (const key of ['x', 'y', 'repeat', ...optional])
    if (values[key] != null && !Number.isFinite(values[key])) throw refusalOf(element, `${key} is no number`)
  for (const key of ['repeat', 'cut_times'])
    if (Number(values[key]) > MOST_PASSES) throw refusalOf(element, `${key} ${values[key]} is above ${MOST_PASSES}`)
  if (!isPlainName(filename)) throw refusalOf(element, 'bad file name')
  if (!existsSync(join(folder, filename))) throw refusalOf(element, `${filename} is missing`)
}

function checkPower(element: LaserElement, maxPower: number): void {
  const { power, powerMinMaxRange = [0, power], tab_S: tabPower } = element
  for (const value of [power, ...powerMinMaxRange, tabPower ?? 0])
    if (!(value >= 0 && value <= maxPower)) throw refusalOf(element, `power ${value} is not between 0 and ${maxPower}`)
}
