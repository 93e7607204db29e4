/*
 * Lists the form fields that a page shows in each mode. The gears on offer and the limits of the
 * diameter come from the same `GEARS` table, so a new row there changes both.
 */
import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { BESIDE_FORM, CAPTURE, measuredField, type FieldsMap } from '@lathmere/framework'
import type { FormItem, NumberAttrs } from '@lathmere/kit'
import { THICKEST_MATERIAL } from '../camera'
import type { Hw1Form } from '../catalogues'
import { GEARS } from '../focus'

const THICKNESS = measuredField('thickness', 'device.common.thickness', THICKEST_MATERIAL)

const GEAR: FormItem = {
  name: 'gear',
  label: 'device.common.gear_mode',
  widget: 'select',
  widgetAttrs: { options: GEARS.map((_, i) => ({ value: i + 1, label: `${i + 1}` })), defaultValue: 1 },
}

const length = (name: string, label: string, limits: NumberAttrs): FormItem => ({
  name,
  label,
  widget: 'unitInput',
  inline: true,
  widgetAttrs: { ...limits, parentEle: BESIDE_FORM },
})

/** Fields of a page by mode. Raised rollers leave less room for the cylinder. */
export function modeFields({ gear = 1, zOffset = 0 }: Hw1Form): FieldsMap {
  // Gears count from 1 and rows from 0. A gear without a row gets the limits of the first.
  const { thinnest, thickest } = GEARS[gear - 1] ?? GEARS[0]
  // Gear 2 with an offset of 10 allows 35 to 50 mm. In gear 1 an offset of 30 would put the
  // minimum at -27, so it is held at 0.
  const [min, max] = [thinnest, thickest].map((diameter) => Math.max(0, diameter - zOffset))
  return {
    [MODE.LASER_PLANE]: ['mode', 'material', THICKNESS, CAPTURE, 'pathPlanningGroup'],
    [MODE.LASER_CYLINDER]: [
      'mode',
      'material',
      GEAR,
      length('diameter', 'device.common.diameter', { min, max, allowEmpty: true }),
      length('zOffset', 'device.common.offset_z', { min: 0, max: 30, emptied: 'min' }),
      CAPTURE,
      'processPath',
    ],
  }
}
