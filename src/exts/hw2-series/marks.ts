import { PROCESSING_MODE as MODE, ROTATE_MODE, type CanvasMark } from '@lathmere/common'
import { areaMask, AXIS_SIGNS, centralAxis, markedArea, type Page } from '@lathmere/framework'
import { areaOf, CYLINDER_VIEW, FEEDER_START } from './areas'
import type { Hw2Info } from './info'

/** The user drags the line onto the top of a cylinder; the feeder doesn't reach what lies before it. */
export function marks(info: Hw2Info, page: Page): readonly CanvasMark[] {
  const { width, height } = areaOf(page)
  if (page.mode === MODE.LASER_CONVEYOR_FEEDER) return [areaMask([{ x: 0, y: 0, width, height: FEEDER_START }])]
  if (page.mode === MODE.CURVE_PROCESS) return markedArea(info, page, areaOf(page))
  if (page.mode !== MODE.LASER_CYLINDER) return []
  // A chuck holds it at its end: the design may lie on either side of the line.
  const shade = page.form.rotaryAttachmentType === ROTATE_MODE.CATCH ? 0.01 : 0.5
  // The sign lies within the page: below it pads have no room.
  const signs = [{ ...AXIS_SIGNS.turning, along: height, gap: -18 }]
  const range = { min: 0, max: CYLINDER_VIEW.width }
  return [centralAxis(page, { start: CYLINDER_VIEW.axis, range, shade, signs })]
}
