import { isItemVisible, isPad, translate, type FieldOption, type FormItem, type FormValues } from '@/kit'

const COUNT = 3
const LIGHT = 'processingLightSource'
const COMMON = ['colorDensity', 'brushValue', 'cutValue', 'cutPressure', LIGHT, 'power', 'speed', 'repeat']
const LEADING = [LIGHT, 'colorDensity']

interface SummaryEntry {
  name: string
  label: string
  text: string
}

interface SummaryRequest {
  fields: readonly FormItem[]
  values: FormValues
  /** Values that the model itself finds worth telling of the processing type. */
  keys?: readonly string[]
}

function fieldsOf({ fields, values, keys }: SummaryRequest): readonly FormItem[] {
  const isLeading = ({ name = '' }: FormItem) => LEADING.includes(name)
  const shown = fields.filter(
    ({ name = '', visible }) => (keys ?? COMMON).includes(name) && isItemVisible(visible, values),
  )
  if (!isPad()) return [...shown.filter(isLeading), ...shown.filter((field) => !isLeading(field))]
  return keys ? shown.filter(({ name }) => name !== LIGHT) : fields.slice(0, COUNT)
}

function textOf({ widget, widgetAttrs, unitExtra }: FormItem, value: unknown): string {
  if (value === null) return translate('common.input-multi-state')
  if (widget?.toLowerCase().includes('select')) {
    const option = widgetAttrs?.options?.find((each: FieldOption) => each.value === value)
    return option ? translate(String(option.label)) : ''
  }
  const shown = Array.isArray(value) ? [...value].sort((a, b) => a - b).join(' - ') : String(value ?? '')
  const unit = typeof unitExtra === 'string' ? unitExtra.slice(1, -1) : ''
  return unit ? `${shown} ${unit}` : shown
}

/** The parameters that matter most, in one line. */
export const summarizeParameters = (request: SummaryRequest): SummaryEntry[] =>
  fieldsOf(request).map((field) => ({
    name: field.name ?? '',
    label: translate(field.label ?? ''),
    text: textOf(field, request.values[field.name ?? '']),
  }))
