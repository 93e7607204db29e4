import { PROCESSING_MODE, toFixedNumber } from '@lathmere/common'
import type { Page } from '@lathmere/framework'
import type { Hw1Form } from './catalogues'

/** Millimetres from the bed to the lens when the beam is sharp on it. */
export const FOCUS_HEIGHT = 21
/** The size of the rollers, and the spaces between them in each gear. */
const ROLLER = 17
export const GEARS = [
  { gap: 20, thinnest: 3, thickest: 50 },
  { gap: 55, thinnest: 45, thickest: 60 },
  { gap: 75, thinnest: 60, thickest: 70 },
]

const gapOf = ({ gear = 1 }: Hw1Form) => (GEARS[gear - 1] ?? GEARS[0]).gap

/** Whether the rollers carry the cylinder; one of unknown size falls through nowhere. */
export const isHeld = (form: Page['form']): boolean => form.diameter == null || form.diameter + ROLLER >= gapOf(form)

/** Height over the bed at which the beam meets the material (mm); nothing before its size is known. */
export function surfaceHeight({ mode, form }: Pick<Page, 'mode' | 'form'>): number | undefined {
  if (mode === PROCESSING_MODE.LASER_PLANE) return form.thickness ?? undefined
  const { diameter, zOffset }: Hw1Form = form
  if (diameter == null || !isHeld(form)) return undefined
  const middle = 30 + Math.sqrt(((ROLLER + diameter) / 2) ** 2 - gapOf(form) ** 2 / 4)
  return toFixedNumber(middle + diameter / 2 - 70 + (zOffset ?? 0), 2)
}

/** Place of the head on its axis at which the page's work is in focus (mm). */
export function focalLength(page: Pick<Page, 'mode' | 'form'>): number | undefined {
  const height = surfaceHeight(page)
  return height === undefined ? undefined : toFixedNumber(FOCUS_HEIGHT - height, 2)
}
