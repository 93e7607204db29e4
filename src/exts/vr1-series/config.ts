import { DIRECTION, PROCESSING_MODE as MODE, WalkBorder } from '@lathmere/common'
import { axisRow, type Area, type FrameLimits, type FrameSettings } from '@lathmere/framework'
import type { VrMotion } from '../vr/job-params'
import { BED } from './areas'

/** Limits of power (%) and speed (mm/s) for frames. */
export const FRAMING: FrameLimits = {
  power: { min: 1, max: 10, default: 4 },
  speed: { min: 1, max: 12000, default: 12000 },
}
/** The speeds of the platform that carries the material, in mm/s. */
export const PLATFORM_SPEED = { min: 10, max: 160, default: 20 }
export const FRAMING_SPEEDS = { [WalkBorder.RECT]: 12000, [WalkBorder.OUTLINE]: 8000, [WalkBorder.SCAN]: 10000 }

/** Ways in which a frame can be traced; a mode begins with the first. */
export const framingWays = (mode: string): readonly (keyof typeof FRAMING_SPEEDS)[] =>
  mode === MODE.LASER_CYLINDER ? [WalkBorder.SCAN] : [WalkBorder.RECT, WalkBorder.OUTLINE]

/** Around a cylinder a frame is traced once, and follows nothing. */
export const isTracedOnce = (mode: string): boolean => mode === MODE.LASER_CYLINDER

export function firstFrame(mode: string): FrameSettings {
  const [way] = framingWays(mode)
  return { power: FRAMING.power.default, speed: FRAMING_SPEEDS[way], mode: way }
}

export const MOTION: VrMotion = {
  accel: 5000,
  rollerMultiple: 0.59917,
  rotaryY: BED.height / 2,
  modes: {
    // The platform moves the material under the beam, and away from it to show the frame.
    [MODE.LASER_EXTENDER]: ({ height }: Area, isFrame) => ({
      uMultiple: 1,
      rotateMultiple: isFrame ? 1 : -1,
      processDirection: { direct: isFrame ? 'leftToRight' : 'topToBottom', angle: 0 },
      transform: [isFrame ? axisRow('P1', 'X', -height / 2) : axisRow('P1', 'U', 0, -1), axisRow('P2', 'Y')],
    }),
  },
}

/** Accelerations of the machine, for readers of programs. */
export const timeConfig = (mode: string) =>
  mode === MODE.LASER_CYLINDER
    ? { vectorAccel: 37, bitmapAccel: 330, thresholdAngle: 1 }
    : { vectorAccel: 3000, bitmapAccel: 3000, thresholdAngle: 1 }

/** Sides on which a mode's area has no end: rotary jobs are as long as their design. */
export const OPEN_SIDES = { [MODE.LASER_CYLINDER]: DIRECTION.BOTTOM }
