import { PROCESSING_MODE as MODE, SCAN_ORDER } from '@lathmere/common'
import { axisRow, rotateMultipleOf, type Job, type JobParams } from '@lathmere/framework'
import { BED } from './config'
import { distancesOf, isBladeMode } from './distances'
import type { Nl1Info } from './info'
import { LASER_ON } from './templates'

/** Way of the roller's axis for a millimetre around the object (mm), as other machines have it. */
const ROLLER = 0.6

/** The way from the laser to the blade, in millimetres, of machines that do not tell it. */
const BLADE = { x: -21.5, y: -0.5 }

/** A cylinder turns under the dragged line; the head goes along it. */
function rotary(job: Job): Partial<JobParams> {
  const { startX = 0 } = job.area
  const multiple = rotateMultipleOf(job, ROLLER)
  const rotateMultiple = multiple === undefined ? undefined : multiple / ROLLER
  return {
    rotateMultiple,
    start: { x: 0, y: Math.abs(startX - BED.height), z: 0 },
    transform: [axisRow('P1', 'U', startX, rotateMultiple), axisRow('P2', 'X')],
    processDirection: { direct: SCAN_ORDER.TOP_TO_BOTTOM, angle: 0 },
  }
}

/** The kit puts the blade's place along the second axis in by itself. */
function blade(
  { area: { offsetX = 0, offsetY = 0 } }: Job,
  { bladeX = BLADE.x, bladeY = BLADE.y }: Nl1Info,
): Partial<JobParams> {
  const offset = { x: Math.abs(offsetX) + bladeX, y: Math.abs(offsetY) + bladeY }
  return {
    isKnifeCut: true,
    openLaserStr: undefined,
    offset,
    transform: [axisRow('P1', 'X', -offset.x), axisRow('P2', 'Y')],
  }
}

/** Motion of the machine for a job. Frames are shown by the laser in every mode. */
export function jobParams(job: Job, info: Nl1Info): Partial<JobParams> {
  const { mode, form, area, purpose } = job
  const { offsetX = 0, offsetY = 0, startX = 0 } = area
  const isFrame = purpose === 'frame'
  const isUpwards = form.scanDirection === SCAN_ORDER.BOTTOM_TO_TOP
  return {
    delta: 0.1,
    neg_sign: 0,
    swap_xy: 0,
    accel: 2000,
    vectorAccel: 1000,
    bitmapAccel: 1200,
    thresholdAngle: 91,
    size: { w: area.width, h: BED.height },
    offset: { x: Math.abs(offsetX), y: Math.abs(offsetY) },
    start: { x: startX, y: 0, z: 0 },
    transform: [axisRow('P1', 'X', offsetX), axisRow('P2', 'Y', offsetY)],
    processDirection: { direct: isUpwards ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT, angle: 0 },
    focalLen: distancesOf(job).head,
    checkFocal: isFrame ? null : true,
    openLaserStr: LASER_ON,
    ...(mode === MODE.LASER_CYLINDER && rotary(job)),
    ...(isBladeMode(mode) && (isFrame ? { isKnifeCut: false } : blade(job, info))),
  }
}
