import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { CAPTURE, measuredField, withHelp, type FieldsMap } from '@lathmere/framework'
import type { FormItem } from '@lathmere/kit'
import type { Nl1Form } from '../catalogues'
import { HEAD_CLEARANCE } from '../distances'

/** Millimetres to the deepest place that the beam reaches. */
const FARTHEST_FOCUS = 34
/** The height of the prisms that lift thin material off the bed. */
const PRISM_HEIGHT = 8

const CUSHION: FormItem = {
  name: 'cushion',
  label: 'device.common.height_raising',
  widget: 'select',
  widgetAttrs: {
    options: [
      { value: 0, label: 'device.common.none' },
      { value: PRISM_HEIGHT, label: 'device.common.triangular_prism' },
    ],
    defaultValue: 0,
  },
}

/** Fields of a page by mode. Raised material has less room under the head. */
export function modeFields({ cushion = 0 }: Nl1Form, measureByHand?: () => void): FieldsMap {
  const distance = withHelp(measuredField('focalLength', 'device.common.distance', FARTHEST_FOCUS), {
    text: 'device.measure_guide.manual_measurement_auto',
    button: { label: 'device.measure_guide.manual_measurement', onClick: measureByHand },
  })
  const plane = [
    'mode',
    'material',
    measuredField('thickness', 'device.common.thickness', HEAD_CLEARANCE - cushion),
    CUSHION,
    CAPTURE,
    'pathPlanningGroup',
  ]
  return {
    [MODE.LASER_PLANE]: plane,
    [MODE.SCREEN_PRINT]: plane,
    [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', 'material', distance, CAPTURE, 'processPath'],
    [MODE.PASS_THROUGH]: ['mode', 'material', distance, CAPTURE, 'pathPlanningGroup'],
    [MODE.KNIFE_CUT]: ['mode', 'material', CAPTURE],
    [MODE.PRINTER_KNIFE_CUT]: ['mode', 'material', CAPTURE],
  }
}
