import { DIRECTION, PROCESSING_MODE as MODE, SCAN_ORDER, WalkBorder } from '@lathmere/common'
import { axisRow, type Area, type FrameLimits, type FrameSettings } from '@lathmere/framework'
import type { VrMotion } from '../vr/job-params'

/** Limits of power (%) and speed (mm/s) for frames. */
export const FRAMING: FrameLimits = {
  power: { min: 1, max: 10, default: 4 },
  speed: { min: 1, max: 12000, default: 12000 },
}
/** First speed of each way to trace a frame (mm/s), faster than users can set. */
export const FRAMING_SPEEDS = { [WalkBorder.RECT]: 24000, [WalkBorder.OUTLINE]: 16000, [WalkBorder.SCAN]: 10000 }

/** An attachment moves the material on an axis of its own. */
export const usesAttachment = (mode: string): boolean =>
  mode === MODE.LASER_CYLINDER || mode === MODE.CONVEYOR_EXTENSION

/** Ways in which a frame can be traced; a mode begins with the first. */
export const framingWays = (mode: string): readonly (keyof typeof FRAMING_SPEEDS)[] =>
  usesAttachment(mode) ? [WalkBorder.SCAN] : [WalkBorder.RECT, WalkBorder.OUTLINE]

export function firstFrame(mode: string): FrameSettings {
  const [way] = framingWays(mode)
  const speed = FRAMING_SPEEDS[mode === MODE.CONVEYOR_EXTENSION ? WalkBorder.RECT : way]
  return { power: FRAMING.power.default, speed, mode: way }
}

export const MOTION: VrMotion = {
  accel: 5000,
  rollerMultiple: 0.59917,
  modes: {
    [MODE.CONVEYOR_EXTENSION]: ({ startX = 0 }: Area) => ({
      uMultiple: 0.74592,
      processDirection: { direct: SCAN_ORDER.TOP_TO_BOTTOM, angle: 0 },
      transform: [axisRow('P1', 'U', startX), axisRow('P2', 'Y')],
    }),
  },
}

/** Accelerations of the machine, for readers of programs. */
export const timeConfig = () => ({ vectorAccel: 5000, bitmapAccel: 5000, thresholdAngle: 1 })

/** Sides on which a mode's area has no end: rotary jobs are as long as their design. */
export const OPEN_SIDES = { [MODE.LASER_CYLINDER]: DIRECTION.BOTTOM }
