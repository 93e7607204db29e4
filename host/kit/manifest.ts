import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { TransformRow } from '@/common/transform-row'

/** A job as the page describes it. Sizes are millimetres, powers tenths of a percent, speeds mm/min. */
export interface Manifest {
  head: string
  tail: string
  params: JobParams
  elements: JobElement[]
}

export interface JobParams {
  maxPower?: number
  enableRelative?: boolean
  transform?: TransformRow[]
  imageComposite?: string
  imageCompositeCoefficient?: number
  imagePlanning?: string
}

export interface ScanDirection {
  direct?: string
  angle?: number
}

export interface JobElement {
  id: string | number
  filename: string
  type?: string
  x?: number
  y?: number
  power: number
  speed: number
  repeat?: number
  layer_id?: number | null
  priority_id?: number | null
  merge_id?: number | null
  processingType?: string
  planningMode?: string
  head?: string
  tail?: string
  overDist?: number | null
  processDirection?: ScanDirection
  tab_type?: string
  tab_num?: number
  tab_dist?: number
  tab_size?: number
  tab_S?: number
  /** Pixels. */
  width?: number
  height?: number
  /** The picture's size on the material. */
  cWidth?: number
  cHeight?: number
  dpi?: [number, number]
  bitmapMode?: string
  bitmapScanMode?: string
  bitmapEngraveMode?: string
  /** Microseconds. */
  dotDuration?: number
  powerMinMaxRange?: [number, number]
  scanAngle?: number
  crossAngle?: boolean | number
  increaseAngle?: number
}

/** A job that cannot be made as it is described; told to the user, unlike a broken request. */
export class JobError extends Error {}

export const isPicture = ({ type, filename }: JobElement): boolean =>
  type ? type.toLowerCase() === 'bitmap' : filename.endsWith('.png')

export function readManifest(folder: string, name: string): Manifest {
  const manifest = JSON.parse(readFileSync(join(folder, name), 'utf8')) as Manifest
  const { params = {}, elements } = manifest
  if (!elements?.length) throw new JobError('no path in the manifest')
  for (const element of elements) checkElement(element, params.maxPower ?? 1000, folder)
  return { head: manifest.head ?? '', tail: manifest.tail ?? '', params, elements }
}

function checkElement(element: JobElement, maxPower: number, folder: string): void {
  const refuse = (what: string) => new JobError(`element ${element.id}: ${what}`)
  const { filename, power, speed, powerMinMaxRange = [0, power] } = element
  for (const value of [power, ...powerMinMaxRange])
    if (!(value >= 0 && value <= maxPower)) throw refuse(`power ${value} is not between 0 and ${maxPower}`)
  if (!(speed > 0 && Number.isFinite(speed))) throw refuse(`speed ${speed} is not above 0`)
  for (const key of ['x', 'y', 'cWidth', 'cHeight', 'overDist', 'repeat'] as const) {
    const value = element[key]
    if (value != null && !Number.isFinite(value)) throw refuse(`${key} is no number`)
  }
  if (typeof filename !== 'string' || !filename || /[\\/]|^\.\.?$/.test(filename)) throw refuse('bad file name')
  if (!existsSync(join(folder, filename))) throw refuse(`${filename} is missing`)
}
