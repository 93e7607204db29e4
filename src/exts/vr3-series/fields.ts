import { PROCESSING_TYPE as TYPE } from '@lathmere/common'
import type { FieldsMap } from '@lathmere/framework'
import type { FormItem } from '@lathmere/kit'
import { laserFields } from '../vr/fields'

const LIMITS: Readonly<Record<string, object>> = { repeat: { min: 1, max: 10000 } }
const withLimits = (field: string | FormItem) =>
  typeof field === 'string' && LIMITS[field] ? { name: field, widgetAttrs: LIMITS[field] } : field

const common = laserFields({
  hasLightSource: true,
  dotDuration: { name: 'dotDuration', widgetAttrs: { min: 40, max: 3000 } },
})

/** What the user sets for an element in each processing type. */
export const ELEMENT_FIELDS: FieldsMap = Object.fromEntries(
  Object.entries(common).map(([type, fields]) => {
    const own = (fields as (string | FormItem)[]).map(withLimits)
    // Pulses of the infrared source; it doesn't cut.
    return [type, type === TYPE.VECTOR_CUTTING ? own : [...own, 'frequency']]
  }),
)
