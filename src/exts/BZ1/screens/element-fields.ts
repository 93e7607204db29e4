import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { ELEMENT_FIELDS, passOnce, TAB_FIELDS, type FieldsMap } from '@lathmere/framework'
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

/** What the user sets for an element. What is fed has to hold together until the end. */
export function elementFields(mode: string): FieldsMap {
  const isFed = mode === MODE.LASER_CONVEYOR_FEEDER
  const map = isFed ? passOnce(ELEMENT_FIELDS) : ELEMENT_FIELDS
  return { ...map, [TYPE.VECTOR_CUTTING]: [...map[TYPE.VECTOR_CUTTING]!, ...DROP, ...(isFed ? TAB_FIELDS : [])] }
}
