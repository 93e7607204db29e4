import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { CAPTURE, measured, type FieldsMap } from '@lathmere/framework'
import { THICKEST } from '../focus'

const THICKNESS = measured('thickness', 'thickness', THICKEST)
const SURFACE = ['material', THICKNESS, CAPTURE]

/** What the user sets for a page in each mode. */
export const MODE_FIELDS: FieldsMap = {
  [MODE.LASER_PLANE]: ['mode', ...SURFACE, 'pathPlanningGroup'],
  [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', ...SURFACE, 'processPath'],
  [MODE.CONVEYOR_EXTENSION]: ['mode', ...SURFACE],
  [MODE.RELIEF_PROCESS]: ['mode', ...SURFACE, 'processPath'],
}
