import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Area } from '@lathmere/framework'

/** Area that the beam reaches (mm). */
export const BED: Area = { width: 115, height: 115, cornerRadius: 20, angle: 0, gridOption: { cellSize2: 115 } }

/** The areas of modes that use less of the bed, or move the material. */
export const AREAS: Readonly<Record<string, Area | undefined>> = {
  [MODE.FREE_PLANE]: { width: 100, height: 100, angle: 0, offsetX: 7.5, offsetY: 7.5 },
  [MODE.LASER_CYLINDER]: {
    width: 115,
    height: 377,
    baseHeight: 115,
    startY: 0,
    angle: 0,
    scaleMode: 'width',
    endlessSides: [DIRECTION.BOTTOM],
    gridOption: BED.gridOption,
  },
  [MODE.LASER_EXTENDER]: { width: 400, height: 115, angle: 0 },
}
