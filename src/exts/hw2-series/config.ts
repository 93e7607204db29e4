import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Gauge } from './kinds'

/** Watts of a machine that doesn't tell them. */
export const DEFAULT_LASER_WATTS = 55

/**
 * Millimetres that the head drives, and from its laser to the middle of what its camera sees; and the feeds with which
 * it drives without a job, in mm/min.
 */
export const HEAD = { reach: { x: 620, y: 308 }, camera: { x: 125, y: 20 }, feed: 9600, fastFeed: 36_000 }

/** The motion for the kit, in mm/s² and degrees. */
export const MOTION = {
  delta: 0.1,
  neg_sign: 0,
  swap_xy: 0,
  enableRelative: false,
  accel: 3200,
  vectorAccel: 800,
  bitmapAccel: 3600,
  thresholdAngle: 175,
  sinksOverWork: true,
}
/** Turns of the roller's axis for a millimetre around the object, and moves of the feeder's for one of the material. */
export const ROLLER_TURNS_PER_MM = 0.59917
export const FEEDER_MOVES_PER_MM = -3.02

/** Accelerations of the machine, for readers of programs. */
export function timeConfig(mode: string) {
  if (mode === MODE.CURVE_PROCESS) return { vectorAccel: 380, bitmapAccel: 380, thresholdAngle: 175 }
  return { vectorAccel: mode === MODE.LASER_CYLINDER ? 100 : 420, bitmapAccel: 3200, thresholdAngle: 174 }
}

/** Sides on which a mode's area has no end: rotary jobs are as long as their design. */
export const OPEN_SIDES = { [MODE.LASER_CYLINDER]: DIRECTION.RIGHT }

/** The way from the laser spot to where the head measures, in millimetres. */
export const GAUGE_OFFSETS: Readonly<Record<Gauge, { x: number; y: number }>> = {
  camera: { x: 55, y: -30 },
  probe: { x: 68, y: -0.6 },
}
