import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Page } from '@lathmere/framework'
import type { Nl1Form } from './catalogues'

/** Room between the bed and the head (mm). */
export const HEAD_CLEARANCE = 16
/** Height of the head for a sharp beam on the bare bed (mm). */
const FOCUS_HEIGHT = 17
/** Thickness of the sheets that the blade cuts (mm). */
const BLADE_SHEET_THICKNESS = 0.6

/** Heights in millimetres. Those that follow from a value of the form are missing until it is there. */
interface Distances {
  /** Height of the surface that the camera sees. */
  readonly surface: number
  /** Way from the surface to the head's lowest place. */
  readonly distance?: number
  /** Height of the head for the job. */
  readonly head?: number
  readonly thickness?: number
}

export const isBladeMode = (mode: string): boolean => mode === MODE.KNIFE_CUT || mode === MODE.PRINTER_KNIFE_CUT

/** Whether the page tells how thick its material is, or how far away. */
export const hasThickness = (mode: string): boolean => mode === MODE.LASER_PLANE || mode === MODE.SCREEN_PRINT

const isEmpty = (value: unknown) => value === undefined || value === null || value === ''

export function distancesOf({ mode, form }: Pick<Page, 'mode' | 'form'>): Distances {
  if (isBladeMode(mode)) return { surface: BLADE_SHEET_THICKNESS }
  if (!hasThickness(mode)) {
    const distance = Number(form.focalLength ?? 0)
    const head = isEmpty(form.focalLength) ? undefined : FOCUS_HEIGHT - HEAD_CLEARANCE + distance
    return { surface: HEAD_CLEARANCE - distance, distance, head }
  }
  const { cushion = 0 }: Nl1Form = form
  const thickness = Number(form.thickness ?? 0)
  const surface = thickness + cushion
  return {
    surface,
    distance: HEAD_CLEARANCE - surface,
    thickness: thickness < 0 ? surface : thickness,
    head: isEmpty(form.thickness) ? undefined : FOCUS_HEIGHT - surface,
  }
}
