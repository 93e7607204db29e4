import { cloneDeep } from 'es-toolkit'
import { isItemVisible } from '../rules'
import type { FieldAttrs } from '../field-kinds'
import type { FormItem, FormValues } from '../types'
import { processingFields } from './processing-fields'

/** A field with changes of single keys, such as the ranges of a machine. */
export const changeField = (field: FormItem | undefined, changes: FormItem): FormItem =>
  ({ ...field, ...changes }) as FormItem

/** A field with further attributes, which its kind has to know. */
export const withAttrs = (field: FormItem, attrs: FieldAttrs): FormItem =>
  ({ ...field, widgetAttrs: { ...field.widgetAttrs, ...attrs } }) as FormItem

/**
 * The items that a list of field names stands for, in its order. A record with a name changes single keys of that
 * field, or is a field of its own. Every call gives fresh copies, which their owner may change.
 */
export function resolveFields(fields: readonly (string | FormItem)[], values: FormValues = {}): FormItem[] {
  return fields.flatMap((field) => {
    const isName = typeof field === 'string'
    const known = processingFields[(isName ? field : field?.name) ?? '']
    if (!isName && field?.name) return known ? changeField(cloneDeep(known), field) : field
    if (!known) {
      console.warn(`The form field "${isName ? field : JSON.stringify(field)}" is not known`)
      return []
    }
    return isItemVisible(known.visible, values) ? cloneDeep(known) : []
  })
}
