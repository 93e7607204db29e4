import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Area, FrameLimits } from '@lathmere/framework'

/** The bed in millimetres. */
export const BED: Area = { width: 400, height: 300 }

/** The blade cannot reach the left edge. What the laser has engraved is cut out without moving the piece. */
const BLADE: Area = { width: 365, height: 300, offsetX: -35, movesDesigns: true }
/** Material that is pushed through lies farther down. */
const OPEN: Area = { width: 385, height: 270, offsetY: -30 }

const AREAS: Readonly<Record<string, Area | undefined>> = {
  [MODE.LASER_PLANE]: { width: 385, height: 300, angle: 0 },
  // Round the cylinder, and along it.
  [MODE.LASER_CYLINDER]: {
    width: 647,
    height: 385,
    angle: 90,
    bgMaskSize: { width: 270, height: 385 },
    endlessSides: [DIRECTION.RIGHT],
  },
  [MODE.PASS_THROUGH]: OPEN,
  [MODE.SCREEN_PRINT]: OPEN,
  [MODE.KNIFE_CUT]: BLADE,
  [MODE.PRINTER_KNIFE_CUT]: BLADE,
}

export const areaOf = ({ mode }: { mode: string }): Area => AREAS[mode] ?? BED

/** Limits for frames: power (%) and speed (mm/s). */
export const FRAMING: FrameLimits = {
  power: { min: 1, max: 10, default: 3 },
  speed: { min: 1, max: 200, default: 160 },
}

/** Accelerations of the machine, for readers of programs. */
export const timeConfig = (mode: string) =>
  mode === MODE.LASER_CYLINDER
    ? { vectorAccel: 300, bitmapAccel: 950, thresholdAngle: 175 }
    : { vectorAccel: 300, bitmapAccel: 700, thresholdAngle: 91 }

/** Tenths of a percent and mm/min for the marks by which the camera is set, by the laser's watts. */
export const MARKING: Readonly<Record<number, { power: number; speed: number } | undefined>> = {
  0: { power: 1000, speed: 800 },
  5: { power: 1000, speed: 800 },
  10: { power: 1000, speed: 1800 },
}
