import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { measured, MESH_SIZE, type FieldsMap } from '@lathmere/framework'
import { translate, type FormItem } from '@lathmere/kit'
import { longestDistance } from '../areas'
import type { Bz1Info } from '../info'

const screenSize = (unit: string): FormItem => ({
  name: 'meshSize',
  label: `${translate('device.origin_calibration.screen_size')} (${unit})`,
  widget: 'select',
  widgetAttrs: {
    options: [
      { value: MESH_SIZE.MESH_SIZE_BIG, label: unit === 'in' ? '16*11.5' : '406.4*292.1' },
      { value: MESH_SIZE.MESH_SIZE_SMALL, label: unit === 'in' ? '12*9' : '304.8*228.6' },
    ],
    ...{ defaultValue: MESH_SIZE.MESH_SIZE_BIG, ignoreTranslate: true, placeholder: '', size: 'small' },
  },
})

/** What the user sets for a page in each mode. */
export function modeFields({ hasRiseUp }: Bz1Info, unit: string): FieldsMap {
  const distance = measured('focalLength', 'distance', longestDistance(hasRiseUp !== 0))
  const plane = ['mode', 'material', distance, 'pathPlanningGroup']
  return {
    [MODE.LASER_PLANE]: plane,
    [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', 'material', distance, 'processPath'],
    [MODE.LASER_CONVEYOR_FEEDER]: ['mode', 'material', distance, 'processPath'],
    [MODE.CURVE_PROCESS]: ['mode', 'processPath'],
    [MODE.SCREEN_PRINT]: [...plane, screenSize(unit)],
  }
}
