import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { CAPTURE, measuredField, withHelp, type FieldsMap } from '@lathmere/framework'
import { THICKEST_MATERIAL } from '../focus'

const SMOKE = withHelp(
  { name: 'avoidSmokeModal', label: 'device.qx402.avoid_smoke_modal', widget: 'switch', inline: true },
  'device.qx402.avoid_smoke_modal_tip',
)

interface ThicknessAbout {
  /** A page about measuring. */
  readonly help?: string
  /** Takes what the user types: a head that stands elsewhere is moved also by the same number. */
  readonly handler?: (thickness: number | null) => unknown
}

/** Fields of a page by mode. */
export function modeFields({ help, handler }: ThicknessAbout = {}): FieldsMap {
  const button = { label: 'device.processing_attrs.know_more', href: help }
  const field = measuredField('thickness', 'device.common.thickness', THICKEST_MATERIAL, undefined, {
    tellsAlways: true,
    handler,
  })
  const thickness = withHelp(field, { text: 'device.qx402.focusing_button_tip', button })
  const surface = ['material', thickness, CAPTURE]
  return {
    [MODE.LASER_PLANE]: ['mode', ...surface, 'pathPlanningGroup', SMOKE],
    [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', ...surface, 'processPath', SMOKE],
    [MODE.CONVEYOR_EXTENSION]: ['mode', ...surface, SMOKE],
    [MODE.RELIEF_PROCESS]: ['mode', ...surface, 'processPath', SMOKE],
  }
}
