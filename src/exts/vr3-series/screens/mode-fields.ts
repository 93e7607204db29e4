import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { CAPTURE, measured, type FieldsMap } from '@lathmere/framework'
import type { FormItem } from '@lathmere/kit'
import { THICKEST } from '../focus'

const THICKNESS = measured('thickness', 'thickness', THICKEST)
const SURFACE = ['material', THICKNESS, CAPTURE]
const SMOKE: FormItem = {
  name: 'avoidSmokeModal',
  label: 'device.qx402.avoid_smoke_modal',
  widget: 'switch',
  inline: true,
  labelSuffix: { widget: 'popover', widgetAttrs: { content: 'device.qx402.avoid_smoke_modal_tip' } },
}

/** What the user sets for a page in each mode. */
export const MODE_FIELDS: FieldsMap = {
  [MODE.LASER_PLANE]: ['mode', ...SURFACE, 'pathPlanningGroup', SMOKE],
  [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', ...SURFACE, 'processPath', SMOKE],
  [MODE.CONVEYOR_EXTENSION]: ['mode', ...SURFACE, SMOKE],
  [MODE.RELIEF_PROCESS]: ['mode', ...SURFACE, 'processPath', SMOKE],
}
