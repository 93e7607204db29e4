/*
 * Puts a job into the machine's terms. `params` fixes motion, axes and focus for the job as a
 * whole, and `element` uses the result to give each element its area, height, head and tail. `JOB`
 * hands both to the framework, with `PROGRAM` as the frame around everything.
 */
import { DIRECTION, PROCESSING_MODE as MODE, SCAN_ORDER, type TransformRow } from '@lathmere/common'
import {
  completeElement,
  workingHeight,
  type JobElement,
  type Job,
  type JobRules,
  type JobParams,
} from '@lathmere/framework'
import { areaOf, BED } from './areas'
import { focalLength } from './focus'
import { LINE_HEAD, LINE_TAIL, PICTURE_TAIL, pictureHead, PROGRAM } from './templates'

/** The row of an axis. Both axes of the machine run against those of the design. */
const axis = (originalKey: 'P1' | 'P2', targetKey: string, offset = 0): TransformRow => ({
  originalKey,
  targetKey,
  factor: -1,
  offset,
})

/** Motion of the machine for a job: on the bed, or along a cylinder that turns under the dragged line. */
function params(job: Job): Partial<JobParams> {
  const { form, mode, area } = job
  const { width, height } = areaOf(job)
  const startX = area.startX ?? 0
  const isUpwards = form.scanDirection === SCAN_ORDER.BOTTOM_TO_TOP
  const common = {
    delta: 0.1,
    neg_sign: 1,
    enableRelative: false,
    accel: 2000,
    focalLen: focalLength(job),
    size: { w: width, h: height },
    offset: { x: 0, y: 0 },
  }
  // The drawn P1 turns the cylinder through U and P2 goes to X. No row feeds Y, so the head keeps
  // to `start.y`, which the negated absolute value holds at zero or below, where the machine's
  // places are.
  if (mode === MODE.LASER_CYLINDER)
    return {
      ...common,
      id: 2,
      swap_xy: 1,
      rotateMultiple: -1,
      start: { x: startX, y: -Math.abs(startX - BED.height), z: 0 },
      processDirection: { direct: SCAN_ORDER.TOP_TO_BOTTOM, angle: 0 },
      transform: [axis('P1', 'U', startX), axis('P2', 'X')],
    }
  // On the bed only a scan from bottom to top is passed on; any other choice becomes left to
  // right.
  return {
    ...common,
    id: 1,
    swap_xy: 0,
    start: { x: startX, y: 0, z: 0 },
    processDirection: { direct: isUpwards ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT, angle: 0 },
    transform: [axis('P1', 'X'), axis('P2', 'Y')],
  }
}

function element(given: JobElement, jobParams: JobParams, job: Job): JobElement {
  const { start, focalLen } = jobParams
  // Only `head` learns whether the element is a picture, so it picks the tail as well. `tail` may
  // therefore be read only after `completeElement` has returned.
  let tail = LINE_TAIL
  const element = completeElement(given, jobParams, {
    area: areaOf(job),
    head(config, isPicture) {
      if (!isPicture) return `${LINE_HEAD}${config}\n`
      tail = PICTURE_TAIL
      return pictureHead(start.y ?? 0) + config
    },
  })
  return { ...element, ...workingHeight(element, focalLen), tail }
}

export const JOB: JobRules = {
  params,
  element,
  around: () => PROGRAM,
  /** Accelerations of the machine, for readers of programs. */
  timeConfig: (mode) =>
    mode === MODE.LASER_CYLINDER
      ? { vectorAccel: 380, bitmapAccel: 380, thresholdAngle: 175 }
      : { vectorAccel: 800, bitmapAccel: 3600, thresholdAngle: 175 },
  openSides: { [MODE.LASER_CYLINDER]: DIRECTION.RIGHT },
  hidesEstimate: () => true,
}
