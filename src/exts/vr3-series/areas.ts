import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Area } from '@lathmere/framework'

const grid = (cellSize2: number) => ({ gridOption: { cellSize2 } })

/** Area that the beam reaches (mm). */
export const BED: Area = { width: 220, height: 220, angle: 0, ...grid(220) }

/** The areas of modes that move the material. */
export const AREAS: Readonly<Record<string, Area | undefined>> = {
  [MODE.LASER_CYLINDER]: {
    width: 220,
    height: 375,
    baseHeight: 220,
    startY: 0,
    angle: 0,
    scaleMode: 'width',
    endlessSides: [DIRECTION.BOTTOM],
    ...grid(220),
  },
  // The belt begins under the middle of the field.
  [MODE.CONVEYOR_EXTENSION]: { width: 610, height: 220, startX: 110, angle: 0, ...grid(610) },
}
