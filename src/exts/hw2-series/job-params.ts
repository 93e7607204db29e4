import { PROCESSING_MODE as MODE, SCAN_ORDER } from '@lathmere/common'
import { axisRow, rotateMultipleOf, surfaceOf, type Job, type JobParams } from '@lathmere/framework'
import { BED } from './areas'
import { FEEDER_MOVES_PER_MM, MOTION, ROLLER_TURNS_PER_MM } from './config'
import { focalLength, HIGHEST_FOCUS } from './focus'
import type { Hw2Info } from './info'

/** Turns of the roller's axis for a millimetre around the object, as other machines have it. */
const COMMON_ROLLER = -0.6
/** Millimetres that the head keeps to the highest place of a surface. */
const SURFACE = { z_base: HIGHEST_FOCUS, z_max: HIGHEST_FOCUS - 4 }

/** A cylinder turns under the dragged line; the head goes along it. */
function rotary(job: Job): Partial<JobParams> {
  const { startX = 0, offsetX = 0, offsetY = 0 } = job.area
  const multiple = rotateMultipleOf(job, ROLLER_TURNS_PER_MM)
  const rotateMultiple = multiple === undefined ? undefined : multiple / COMMON_ROLLER
  return {
    swap_xy: 1,
    rotateMultiple,
    start: { x: 0, y: Math.abs(startX + Math.abs(offsetX) - BED.height), z: 0 },
    offset: { x: 0, y: Math.abs(offsetY) },
    processDirection: { direct: SCAN_ORDER.TOP_TO_BOTTOM, angle: 0 },
    transform: [axisRow('P1', 'U', startX, rotateMultiple), axisRow('P2', 'X', offsetY)],
  }
}

/** The feeder moves the material under the head, which stays on one line. */
function fed({ area: { startX = 0, startY = 0, offsetX = 0, offsetY = 0 } }: Job): Partial<JobParams> {
  const start = startY + Math.abs(offsetY)
  return {
    rotateMultiple: FEEDER_MOVES_PER_MM,
    start: { x: startX, y: startY, z: 0 },
    offset: { x: Math.abs(offsetX), y: -start },
    transform: [axisRow('P1', 'X', offsetX), axisRow('P2', 'U', start, FEEDER_MOVES_PER_MM)],
  }
}

/** A piece that was measured all along turns under the head, which already stands over it. */
function round(job: Job, info: Hw2Info): Partial<JobParams> {
  const { offsetX = 0, offsetY = 0, startX = 0 } = job.area
  return {
    ...SURFACE,
    rotateMultiple: -1,
    useSameArc: !!surfaceOf(info, job)?.useSameArc,
    start: { x: startX, z: 0 },
    offset: { x: Math.abs(offsetX), y: -Math.abs(offsetY) },
    transform: [axisRow('P1', 'X', offsetX), axisRow('P2', 'U', offsetY)],
  }
}

const OWN: Readonly<Record<string, ((job: Job, info: Hw2Info) => Partial<JobParams>) | undefined>> = {
  [MODE.LASER_CYLINDER]: rotary,
  [MODE.LASER_CONVEYOR_FEEDER]: fed,
  [MODE.CURVE_PROCESS]: () => SURFACE,
  [MODE.LASER_CYLINDER_CURVED_SURFACE]: round,
}

/** Motion of the machine for a job. */
export function jobParams(job: Job, info: Hw2Info): Partial<JobParams> {
  const { mode, form, area } = job
  const { width, height, offsetX = 0, offsetY = 0, startX = 0 } = area
  const isUpwards = form.scanDirection === SCAN_ORDER.BOTTOM_TO_TOP
  return {
    ...MOTION,
    focalLen: focalLength(job),
    size: { w: width, h: height },
    offset: { x: Math.abs(offsetX), y: Math.abs(offsetY) },
    start: { x: startX, y: 0, z: 0 },
    processDirection: { direct: isUpwards ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT, angle: 0 },
    transform: [axisRow('P1', 'X', offsetX), axisRow('P2', 'Y', offsetY)],
    ...OWN[mode]?.(job, info),
  }
}
