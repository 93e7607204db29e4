import { PATH_PLANNING, PROBE, PROCESSING_MODE as MODE } from '@lathmere/common'
import { measuredField, MESH_SIZE, screenSize, withHelp, type FieldsMap } from '@lathmere/framework'

const distance = withHelp(
  measuredField('focalLen', 'device.common.distance', PROBE.laser.reach),
  'device.nl2.current_laser_measure_err',
)

/** The field for the order in which the heads take their turns. */
const TASK_ORDER = withHelp(
  {
    name: 'pathPlanning',
    label: 'device.nl2.process_task.process_planning',
    widget: 'select',
    widgetAttrs: {
      options: [
        { value: PATH_PLANNING.AUTO, label: 'device.nl2.process_task.auto_planning' },
        { value: PATH_PLANNING.CUSTOM, label: 'device.nl2.process_task.by_layer' },
      ],
    },
  },
  'ipad.tips.process_planning',
)

const TOOL = ['mode', 'material']

/** Fields of a page by mode. The sizes of screens are told in the user's unit. */
export const modeFields = (): FieldsMap => ({
  [MODE.LASER_PLANE]: [...TOOL, distance, 'pathPlanningGroup'],
  [MODE.LASER_CYLINDER]: [...TOOL, distance, 'rotaryAttachmentType', 'catchMode', 'processPath'],
  [MODE.KNIFE_COMBINE]: TOOL,
  [MODE.PRESS_PRINT]: TOOL,
  [MODE.BRUSH_PAINTING]: TOOL,
  [MODE.INK_PRINT]: TOOL,
  [MODE.FREE_COMBINATION]: [...TOOL, TASK_ORDER],
  [MODE.SCREEN_PRINT]: [...TOOL, distance, screenSize([MESH_SIZE.MESH_SIZE_SMALL]), 'pathPlanningGroup'],
})
