import { BED_SIZE, DIRECTION, PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import type { Area, Page } from '@lathmere/framework'

/** Margins of the bed that the tools don't reach (mm). */
export const INK_INSET = { left: 4, up: 13, right: 0, down: 2.5 }
const INSETS = {
  [TYPE.INK_PRINT]: INK_INSET,
  [TYPE.ACTIVE_KNIFE_CUT]: { left: 2.5, up: 2.5, right: 2.5, down: 2.5 },
}

/** Round the thickest cylinder, which turns on and on. */
const ROUND: Area = { ...BED_SIZE, height: BED_SIZE.height + 377, endlessSides: [DIRECTION.BOTTOM] }

/** Part of the bed that all tools of the page reach. */
export function areaOf({ mode, types = [] }: Page): Area {
  if (mode === MODE.LASER_CYLINDER) return ROUND
  const used = mode === MODE.INK_PRINT ? [TYPE.INK_PRINT] : types
  const insets = Object.entries(INSETS).flatMap(([type, inset]) => (used.includes(type) ? [inset] : []))
  if (!insets.length) return BED_SIZE
  const most = (side: keyof typeof INK_INSET) => Math.max(...insets.map((inset) => inset[side]))
  const { width, height } = BED_SIZE
  return {
    ...BED_SIZE,
    startX: most('left'),
    startY: most('up'),
    endX: width - most('right'),
    endY: height - most('down'),
  }
}
