import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { measuredField, screenSize, withHelp, type FieldsMap } from '@lathmere/framework'
import { longestDistance } from '../areas'
import type { Bz1Info } from '../info'

/** Fields of a page by mode. */
export function modeFields({ hasRiseUp }: Bz1Info, explainMeasuring?: () => void): FieldsMap {
  const button = { label: 'device.bz1.learn_how_to_measure', onClick: explainMeasuring }
  const field = measuredField('focalLength', 'device.common.distance', longestDistance(hasRiseUp !== 0))
  const distance = withHelp(field, { text: 'device.bz1.how_to_measure_tip', button })
  const plane = ['mode', 'material', distance, 'pathPlanningGroup']
  return {
    [MODE.LASER_PLANE]: plane,
    [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', 'material', distance, 'processPath'],
    [MODE.LASER_CONVEYOR_FEEDER]: ['mode', 'material', distance, 'processPath'],
    [MODE.CURVE_PROCESS]: ['mode', 'processPath'],
    [MODE.SCREEN_PRINT]: [...plane, screenSize()],
  }
}
