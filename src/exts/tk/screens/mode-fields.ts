/*
 * Decides which form fields a processing mode shows, and in what order. An entry is either a bare
 * field name or a full FormItem built here from the state of the page. The map for newer machines
 * starts from the common table, adds the start point to each mode and then adds screen printing
 * with the calibration of its origin. The items hold plain values, so the map has to be built
 * again when the mode, the work, the connection or the origin changes.
 */
import { PROCESS_START_POINT, PROCESSING_MODE as MODE } from '@lathmere/common'
import { screenSize, type FieldsMap } from '@lathmere/framework'
import type { FormItem } from '@lathmere/kit'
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

interface StartAbout {
  mode: string
  isInProcessing: boolean
  isConnected: boolean
  /** Origin of the printing screen (mm). */
  origin?: Partial<Point>
}

/** The same for the machines that can start at their origin and hold a printing screen. */
export function newerModeFields(about: StartAbout): FieldsMap {
  const start = startPoint(about)
  // The names are copied into a new list for each mode. PLANE and FEED each stand under two modes,
  // so pushing the item instead would alter MODE_FIELDS and add it twice to the same list.
  const fields = Object.entries(MODE_FIELDS).map(([mode, names]) => [mode, [...names, start]] as const)
  return { ...Object.fromEntries(fields), [MODE.SCREEN_PRINT]: [...PLANE, start, ...screenFields(about)] }
}

/**
 * One item serves all the lists, and its lock follows the mode that is open, not the list it
 * stands in. With SCREEN_PRINT open the choice is shown but can't be changed.
 */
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
  },
})

function screenFields({ isConnected, origin }: StartAbout): FormItem[] {
  // For 'x' this gives the name calibrationPositionX and the prefix "X:".
  const position = (axis: 'x' | 'y'): FormItem => ({
    name: `calibrationPosition${axis.toUpperCase()}`,
    widget: 'unitNumber',
    widgetAttrs: { prefix: `${axis.toUpperCase()}:`, value: origin?.[axis], defaultValue: 0 },
  })
  return [
    screenSize(),
    {
      name: 'originCalibration',
      widget: 'button',
      disabled: !isConnected,
      widgetAttrs: { label: 'device.origin_calibration.title' },
    },
    {
      name: 'originCalibrationText',
      label: 'device.tk2.screen_print_origin',
      visible: origin?.x !== undefined,
      childs: [position('x'), position('y')],
    },
  ]
}
