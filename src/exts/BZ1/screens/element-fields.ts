import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { ELEMENT_FIELDS, type FieldsMap } from '@lathmere/framework'
import type { FormItem } from '@lathmere/kit'

const DROP: readonly FormItem[] = [
  {
    ...{ name: 'cuttingDrop', label: 'device.bz1.cutting_drop', widget: 'switch', inline: true },
    labelSuffix: {
      widget: 'popover',
      widgetAttrs: { triggerSlot: { icon: 'infomation' }, content: 'device.bz1.cutting_drop_tip' },
    },
  },
  {
    ...{ name: 'cuttingDropValue', label: 'device.bz1.cutting_drop_distance', widget: 'number', inline: true },
    visible: ({ cuttingDrop }) => !!cuttingDrop,
    widgetAttrs: { min: 1, max: 6, digits: 0, allowEmpty: false, unit: 'mm', parentEle: '.q-form' },
  },
]
const TABS = [
  ...['enableBreakPoint', 'breakPointMode', 'breakPointCount', 'breakPointDistance'],
  ...['breakPointSize', 'breakPointPower'],
]

/** What the user sets for an element. The feeder passes once only, and its pieces have to hold together meanwhile. */
export function elementFields(mode: string): FieldsMap {
  const isFeeder = mode === MODE.LASER_CONVEYOR_FEEDER
  const once = (fields: FieldsMap[string] = []) =>
    fields.map((field) => (isFeeder && field === 'repeat' ? { name: 'repeat', disabled: true } : field))
  const map = Object.fromEntries(Object.entries(ELEMENT_FIELDS).map(([type, fields]) => [type, once(fields)]))
  return { ...map, [TYPE.VECTOR_CUTTING]: [...map[TYPE.VECTOR_CUTTING], ...DROP, ...(isFeeder ? TABS : [])] }
}
