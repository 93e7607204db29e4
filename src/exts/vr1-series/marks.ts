import { PROCESSING_MODE as MODE, type CanvasMark } from '@lathmere/common'
import { AXIS_SIGNS, centralAxis, cornerMask, type Page } from '@lathmere/framework'
import { BED } from './areas'
import type { Vr1Info } from './info'

const ROUNDING = 20
const BESIDE_BED = BED.width + 6

/** The beam's field is round at its corners. A turned object lies with its middle at the edge of the bed. */
export function marks(_info: Vr1Info, page: Page): readonly CanvasMark[] {
  if (page.mode === MODE.LASER_PLANE) return [cornerMask(BED.width, BED.height, ROUNDING)]
  if (page.mode !== MODE.LASER_CYLINDER) return []
  return [
    centralAxis(page, { isFlat: true, start: 0, signs: [{ ...AXIS_SIGNS.turning, along: BESIDE_BED, aside: 16 }] }),
  ]
}
