import { PROCESSING_MODE as MODE, toFixedNumber } from '@lathmere/common'
import type { Page } from '@lathmere/framework'
import { subTypeOf } from './kinds'

/** Height over the slats where the head is in focus when it stands at its lowest (mm). */
export const HIGHEST_FOCUS = 25
/** Height of the honeycomb panel over the slats (mm). */
const PANEL_HEIGHT = -3
/** Lowest place under the slats where something can lie (mm), by the machine's build. */
const FLOOR = { '001': -40, '004': -50 }

type PageAbout = Pick<Page, 'mode' | 'form'>

/** Material on the slats is told by its thickness, all other by how far away it lies. */
export const lengthField = (mode: string) => (mode === MODE.LASER_PLANE ? 'thickness' : 'focalLength')

/** The height of the beam's target over the slats; nothing before the user has told its place. */
export function surfaceHeight({ mode, form }: PageAbout): number | undefined {
  const length = form[lengthField(mode)]
  if (typeof length !== 'number') return undefined
  return mode === MODE.LASER_PLANE ? length : HIGHEST_FOCUS - length
}

/** Place of the head on its axis at which the page's work is in focus (mm). */
export function focalLength(page: PageAbout): number | undefined {
  const height = surfaceHeight(page)
  return height === undefined ? undefined : toFixedNumber(HIGHEST_FOCUS - height, 3)
}

/** The deepest place that can be worked on. */
export function lowestSurface(mode: string, snCode: string): number {
  if (mode === MODE.LASER_PLANE || mode === MODE.LASER_CYLINDER) return 0
  return mode === MODE.HONEYCOMB_PANEL ? PANEL_HEIGHT : FLOOR[subTypeOf(snCode)]
}

/** Value that the page's form takes over from a measurement, or the reason why it can't. */
export function measuredLength(mode: string, height: number, snCode: string): { value: number } | { reason: string } {
  const isThick = mode === MODE.LASER_PLANE
  if (height > HIGHEST_FOCUS)
    return {
      reason: isThick ? 'device.measure_guide.measure_over_thick' : 'device.measure_guide.measure_under_distance',
    }
  if (height < lowestSurface(mode, snCode))
    return {
      reason: isThick ? 'device.measure_guide.measure_under_thick' : 'device.measure_guide.measure_over_distance',
    }
  return { value: toFixedNumber(isThick ? height : HIGHEST_FOCUS - height, 1) }
}
