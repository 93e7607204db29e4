import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Area } from '@lathmere/framework'
import type { Point } from './info'

/** The bed in millimetres. */
export const BED: Area = { width: 610, height: 305, angle: 0 }
const SLATS: Area = { ...BED, width: 600 }

/** Area that the machine reaches without its slats (mm). */
const OPEN: Area = { width: 500, height: 250, angle: 0, offsetX: -50 }

/** Width of a cylinder on the canvas, and the place of its axis (mm). */
export const CYLINDER_VIEW = { width: 250, axis: 125 }

/** Distance from the top down to where material comes out of the feeder (mm). */
export const FEEDER_START = 192

const AREAS: Readonly<Record<string, Area | undefined>> = {
  [MODE.LASER_PLANE]: SLATS,
  [MODE.HONEYCOMB_PANEL]: SLATS,
  [MODE.BATCH_PROCESS]: SLATS,
  // Round the cylinder, and along it.
  [MODE.LASER_CYLINDER]: {
    width: 627,
    height: 500,
    angle: 90,
    offsetX: -55,
    offsetY: -50,
    startX: CYLINDER_VIEW.axis,
    endlessSides: [DIRECTION.RIGHT],
  },
  [MODE.LASER_CONVEYOR_FEEDER]: {
    width: 500,
    height: 3197,
    offsetX: -50,
    startY: FEEDER_START,
    scaleMode: 'width',
    bgMaskSize: { width: 500, height: 250 },
    endlessSides: [DIRECTION.BOTTOM],
  },
  [MODE.FREE_PLANE]: OPEN,
  [MODE.PASS_THROUGH]: { ...OPEN, height: 190, endlessSides: [DIRECTION.BOTTOM] },
  [MODE.CURVE_PROCESS]: OPEN,
  [MODE.LASER_CYLINDER_CURVED_SURFACE]: OPEN,
  [MODE.SCREEN_PRINT]: OPEN,
}

export const areaOf = ({ mode }: { mode: string }): Area => AREAS[mode] ?? BED

/** The place on the bed of one on the page: a cylinder's page lies across. */
export function toBed({ mode }: { mode: string }, { x, y }: Point): Point {
  const { offsetX = 0, offsetY = 0 } = areaOf({ mode })
  return mode === MODE.LASER_CYLINDER
    ? { x: y - offsetY, y: CYLINDER_VIEW.width - x }
    : { x: x - offsetX, y: y - offsetY }
}
