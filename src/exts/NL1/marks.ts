import { PROCESSING_MODE as MODE, ROTATE_MODE, type CanvasMark } from '@lathmere/common'
import { AXIS_SIGNS, centralAxis, type MachineInfo, type Page } from '@lathmere/framework'
import { areaOf } from './config'

/** Farther in lies no cylinder; millimetres. */
const REACH = 270
const START = 110

/** The user drags the line onto the top of the cylinder. */
export function marks(_info: MachineInfo, page: Page): readonly CanvasMark[] {
  if (page.mode !== MODE.LASER_CYLINDER) return []
  // A chuck holds it at its end: the design may lie on either side of the line.
  const shade = page.form.rotaryAttachmentType === ROTATE_MODE.CATCH ? 0.01 : 0.5
  const signs = [{ ...AXIS_SIGNS.sideways, along: areaOf(page).height, gap: 18 }]
  return [centralAxis(page, { start: START, range: { min: 0, max: REACH }, shade, signs })]
}
