/*
 * Turns adjustment settings into an ordered list of pixel steps and runs these on RGBA data.
 * Settings pass a validity check, then those that differ from their neutral values become plain
 * name and value pairs, which can be sent to a worker. Each name is looked up in one table of
 * functions that change the pixels in place. A picture in bands is processed band by band unless a
 * step needs neighbouring pixels or positions; then the bands are joined first.
 */
import { isEqual } from 'es-toolkit'
import type { BitmapAttributes, DisplayAttributes } from '../display/types'
import {
  applyBrightness,
  applyContrast,
  applyGrayRange,
  applySaturation,
  applySharpness,
  applyThreshold,
  comicEffect,
  dotEffect,
  embossEffect,
  invertColors,
  measureMean,
  sketchEffect,
  type Pixels,
  type PixelStep,
} from './filters'

/** Values that leave a picture as it is. */
const IMAGE_ADJUST_DEFAULTS = {
  GRAY_VALUE: [0, 255],
  SHARPNESS: 50,
  BRIGHTNESS: 0,
  CONTRAST: 0,
  SATURATION: 0,
  COLOR_INVERTED: false,
} as const

export type ImageAdjustments = Pick<
  BitmapAttributes,
  | 'grayValue'
  | 'sharpness'
  | 'brightness'
  | 'contrast'
  | 'saturation'
  | 'colorInverted'
  | 'filterList'
  | 'filterAttrsMap'
>

/**
 * The grey range and the lists are built anew on each call, so changing one result leaves the
 * defaults and other results alone.
 */
export const createAdjustments = (): ImageAdjustments => ({
  grayValue: [...IMAGE_ADJUST_DEFAULTS.GRAY_VALUE],
  sharpness: IMAGE_ADJUST_DEFAULTS.SHARPNESS,
  brightness: IMAGE_ADJUST_DEFAULTS.BRIGHTNESS,
  contrast: IMAGE_ADJUST_DEFAULTS.CONTRAST,
  saturation: IMAGE_ADJUST_DEFAULTS.SATURATION,
  colorInverted: IMAGE_ADJUST_DEFAULTS.COLOR_INVERTED,
  filterList: [],
  filterAttrsMap: { emboss: { strength: 5 } },
})

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
const isListOf = (value: unknown, type: string): value is unknown[] =>
  Array.isArray(value) && value.every((item) => typeof item === type)

/**
 * The record type demands a check for each adjustment, and its keys also decide which fields
 * `pickAdjustments` looks at.
 */
const IS_VALID: Record<keyof ImageAdjustments, (value: any) => boolean> = {
  grayValue: (value) => isListOf(value, 'number') && value.length === 2 && value.every(isNumber),
  sharpness: isNumber,
  brightness: isNumber,
  contrast: isNumber,
  saturation: isNumber,
  colorInverted: (value) => typeof value === 'boolean',
  filterList: (value) => isListOf(value, 'string'),
  // Only the emboss strength is checked; without a finite one the whole map is left out.
  filterAttrsMap: (value) => isNumber(value?.emboss?.strength),
}

/** The adjustments of a record that make sense; stored files and panels may hold anything. */
export function pickAdjustments(record: DisplayAttributes): Partial<ImageAdjustments> {
  const keys = Object.keys(IS_VALID) as (keyof ImageAdjustments)[]
  return Object.fromEntries(keys.filter((key) => IS_VALID[key](record[key])).map((key) => [key, record[key]]))
}

export interface AdjustStep {
  name: string
  value?: unknown
}

const STEPS: Record<string, PixelStep<any>> = {
  grayValue: applyGrayRange,
  colorInverted: invertColors,
  sharpness: applySharpness,
  brightness: applyBrightness,
  contrast: applyContrast,
  saturation: applySaturation,
  comic: comicEffect,
  sketch: sketchEffect,
  dot: dotEffect,
  emboss: embossEffect,
  binary: applyThreshold,
}

/**
 * The order matters, as each step works on what the one before has written.
 */
const ORDER = [
  ['grayValue', 'GRAY_VALUE'],
  ['colorInverted', 'COLOR_INVERTED'],
  ['sharpness', 'SHARPNESS'],
  ['brightness', 'BRIGHTNESS'],
  ['contrast', 'CONTRAST'],
  ['saturation', 'SATURATION'],
] as const

/** Changes of the pixels, step by step: none for adjustments that are at rest. */
export function getPixelSteps(adjustments: ImageAdjustments): AdjustStep[] {
  const { filterList, filterAttrsMap } = adjustments
  // Compared by content, so a fresh [0, 255] still counts as neutral and yields no step.
  const steps: AdjustStep[] = ORDER.filter(
    ([name, neutral]) => !isEqual(adjustments[name], IMAGE_ADJUST_DEFAULTS[neutral]),
  ).map(([name]) => ({ name, value: adjustments[name] }))
  for (const name of filterList) {
    // Variants share one step and travel as its value: 'comic2' becomes { name: 'comic', value:
    // 'comic2' }.
    if (name.startsWith('comic')) steps.push({ name: 'comic', value: name })
    else if (name in STEPS) steps.push({ name, value: filterAttrsMap[name] })
  }
  return steps
}

export function runPixelSteps(pixels: Pixels, steps: readonly AdjustStep[], scale?: number): void {
  for (const { name, value } of steps) STEPS[name](pixels, value, scale)
}

/** Steps for which it matters what lies around a pixel, or where it is: they need the picture in one piece. */
const IN_ONE_PIECE = ['sharpness', 'comic', 'sketch', 'dot', 'emboss']

/** Adjusts a picture that comes in bands, whose pixels may be used up by it. */
export function adjustBands(bands: readonly Pixels[], steps: readonly AdjustStep[]): readonly Pixels[] {
  if (steps.some(({ name }) => IN_ONE_PIECE.includes(name))) {
    const whole = joinBands(bands)
    runPixelSteps(whole, steps)
    return [whole]
  }
  for (const { name, value } of steps) {
    // Measured after the earlier steps have changed all bands and before contrast changes the
    // first; a mean taken per band would leave visible seams.
    const mean = name === 'contrast' ? measureMean(bands) : undefined
    for (const band of bands) STEPS[name](band, value, 1, mean)
  }
  return bands
}

/**
 * Needs at least one band, all of equal width and in order from top to bottom. Bands 100 wide with
 * 30 and 20 rows give 20000 bytes, the second starting at 12000.
 */
function joinBands(bands: readonly Pixels[]): Pixels {
  const [{ width }] = bands
  const height = bands.reduce((sum, band) => sum + band.height, 0)
  const data = new Uint8ClampedArray(4 * width * height)
  let at = 0
  for (const band of bands) {
    data.set(band.data, at)
    at += band.data.length
  }
  return { data, width, height }
}
