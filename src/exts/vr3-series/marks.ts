import { PROCESSING_MODE as MODE, type CanvasMark } from '@lathmere/common'
import { areaMask, AXIS_SIGNS, centralAxis, type Page } from '@lathmere/framework'
import { AREAS, BED } from './areas'
import type { Vr3Info } from './info'

const BESIDE_BED = BED.width + 6

/** The user drags the line onto the top of a turned object; the belt begins under the middle of the field. */
export function marks(_info: Vr3Info, page: Page): readonly CanvasMark[] {
  const { startX = 0, height } = AREAS[page.mode] ?? BED
  if (page.mode === MODE.CONVEYOR_EXTENSION) return [areaMask([{ x: 0, y: 0, width: startX, height }])]
  if (page.mode !== MODE.LASER_CYLINDER) return []
  return [
    centralAxis(page, {
      isFlat: true,
      start: BED.height / 2,
      range: { min: 0, max: BED.height },
      shade: 0.5,
      signs: [{ ...AXIS_SIGNS.upAndDown, along: BESIDE_BED }],
    }),
  ]
}
