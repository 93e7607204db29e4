import { PROCESSING_MODE, ROTATE_MODE, SCAN_ORDER } from '@lathmere/common'
import { axisRow, rotateMultipleOf, type Area, type Page, type JobParams } from '@lathmere/framework'

/** Motion of a model's machines. */
export interface VrMotion {
  /** The acceleration in mm/s². */
  readonly accel: number
  /** Turns of the roller's axis for a millimetre around the object. */
  readonly rollerMultiple: number
  /** Place of the beam over the axis of a rotary attachment (mm); left out where the user lines that up on the page. */
  readonly rotaryY?: number
  /** The values of modes with axes of their own. */
  readonly modes?: Readonly<Record<string, (area: Area, isFrame: boolean) => Partial<JobParams>>>
}

/** Way of the turning axis for a millimetre around the object; nothing before its girth is known. */
export const turnOf = (page: Page, { rollerMultiple }: VrMotion) => {
  const multiple = rotateMultipleOf(page, rollerMultiple)
  return multiple === undefined ? undefined : Math.abs(multiple)
}

function rotary(page: Page, { startY = 0 }: Area, motion: VrMotion): Partial<JobParams> {
  // The roller turns the object from below.
  const rotateMultiple = (page.form.rotaryAttachmentType ?? ROTATE_MODE.ROLLER) === ROTATE_MODE.ROLLER ? -1 : 1
  return {
    uMultiple: turnOf(page, motion),
    rotateMultiple,
    start: { x: 0, y: motion.rotaryY ?? startY, z: 0 },
    transform: [axisRow('P1', 'X'), axisRow('P2', 'U', motion.rotaryY === undefined ? startY : 0, rotateMultiple)],
  }
}

/** Motion of the machine for a page. Values that are left out stay as the job's parser has them. */
export function jobParams(page: Page, area: Area, motion: VrMotion, isFrame: boolean): Partial<JobParams> {
  const { offsetX = 0, offsetY = 0, startX = 0 } = area
  const isUpwards = page.form.scanDirection === SCAN_ORDER.BOTTOM_TO_TOP
  const own =
    page.mode === PROCESSING_MODE.LASER_CYLINDER
      ? rotary(page, area, motion)
      : motion.modes?.[page.mode]?.(area, isFrame)
  return {
    accel: motion.accel,
    size: { w: area.width, h: area.baseHeight || area.height },
    offset: { x: Math.abs(offsetX), y: Math.abs(offsetY) },
    start: { x: startX, y: 0, z: 0 },
    processDirection: { direct: isUpwards ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT, angle: 0 },
    transform: [axisRow('P1', 'X', -offsetX || 0), axisRow('P2', 'Y', -offsetY || 0)],
    ...own,
  }
}
