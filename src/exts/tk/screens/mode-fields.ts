import { PROCESS_START_POINT, PROCESSING_MODE as MODE } from '@lathmere/common'
import { MESH_SIZE, type FieldsMap } from '@lathmere/framework'
import { translate, type FormItem } from '@lathmere/kit'
import type { Point } from '../process-settings'

const PLANE = ['mode', 'material', 'pathPlanningGroup']
const FEED = ['mode', 'material', 'processPath']

/** The fields of each mode, in their order. */
export const MODE_FIELDS: Record<string, string[]> = {
  [MODE.LASER_PLANE]: PLANE,
  [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', 'material', 'processPath'],
  [MODE.PASS_THROUGH]: FEED,
  [MODE.SUPER_LASER_PLANE]: PLANE,
  [MODE.LASER_CONVEYOR_FEEDER]: FEED,
}

export interface StartAbout {
  mode: string
  unit: string
  isInProcessing: boolean
  isConnected: boolean
  /** Where the printing screen's origin was found. */
  origin?: Partial<Point>
}

/** The same for the machines that can start at their origin and hold a printing screen. */
export function newerModeFields(about: StartAbout): FieldsMap {
  const start = startPoint(about)
  const fields = Object.entries(MODE_FIELDS).map(([mode, names]) => [mode, [...names, start]] as const)
  return { ...Object.fromEntries(fields), [MODE.SCREEN_PRINT]: [...PLANE, start, ...screenFields(about)] }
}

const startPoint = ({ mode, isInProcessing }: StartAbout): FormItem => ({
  name: 'processStartPoint',
  label: 'device.tk2.process_start_point',
  widget: 'select',
  disabled: mode !== MODE.LASER_PLANE || isInProcessing,
  widgetAttrs: {
    options: [
      { value: PROCESS_START_POINT.RELATIVE, label: 'device.tk2.device_relative_position' },
      { value: PROCESS_START_POINT.ABSOLUTE, label: 'device.tk2.device_absolute_position' },
    ],
    defaultValue: PROCESS_START_POINT.RELATIVE,
    placeholder: '',
  },
})

function screenFields({ unit, isConnected, origin }: StartAbout): FormItem[] {
  const isInches = unit === 'in'
  const position = (axis: 'x' | 'y'): FormItem => ({
    name: `calibrationPosition${axis.toUpperCase()}`,
    widget: 'unitNumber',
    widgetAttrs: { prefix: `${axis.toUpperCase()}:`, value: origin?.[axis], defaultValue: 0 },
  })
  return [
    {
      name: 'meshSize',
      label: `${translate('device.origin_calibration.screen_size')} (${unit})`,
      widget: 'select',
      widgetAttrs: {
        options: [
          { value: MESH_SIZE.MESH_SIZE_BIG, label: isInches ? '16*11.5' : '406.4*292.1' },
          { value: MESH_SIZE.MESH_SIZE_SMALL, label: isInches ? '12*9' : '304.8*228.6' },
        ],
        defaultValue: MESH_SIZE.MESH_SIZE_BIG,
        ignoreTranslate: true,
        placeholder: '',
        size: 'small',
      },
    },
    {
      name: 'originCalibration',
      widget: 'button',
      disabled: !isConnected,
      widgetAttrs: { label: 'device.origin_calibration.title', size: 'small', block: true },
    },
    {
      name: 'originCalibrationText',
      label: 'device.tk2.screen_print_origin',
      visible: origin?.x !== undefined,
      childs: [position('x'), position('y')],
    },
  ]
}
