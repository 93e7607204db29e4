import { VRSeries } from '@/common/models'
import { isItemVisible, isPad, translate, type FieldOption, type FormItem, type FormValues } from '@/kit'

const COUNT = 3
const LIGHT = 'processingLightSource'
const LASER = [LIGHT, 'power', 'speed', 'repeat']
const TOOLS = ['colorDensity', 'brushValue', 'cutValue', 'cutPressure']
const LEADING = [LIGHT, 'colorDensity']

export interface SummaryEntry {
  name: string
  label: string
  text: string
}

export interface SummaryRequest {
  fields: readonly FormItem[]
  values: FormValues
  model: string
  /** What the model itself finds worth telling of the processing type; pads have room for it. */
  keys?: readonly string[]
}

function namesFor({ model, values }: SummaryRequest): readonly string[] {
  if (['NL1', 'NL3'].includes(model)) return [...TOOLS, ...LASER]
  if (!VRSeries.includes(model) || values.processingType !== 'BITMAP_ENGRAVING') return LASER
  return [LIGHT, 'dotDuration', values.bitmapMode === 'grayscale' ? 'powerMinMaxRange' : 'power', 'dpi']
}

function fieldsOf(request: SummaryRequest): readonly FormItem[] {
  const { fields, values, keys } = request
  const named = (names: readonly string[]) => fields.filter(({ name = '' }) => names.includes(name))
  if (!isPad()) {
    const chosen = named(namesFor(request))
    return [...chosen.filter(({ name = '' }) => LEADING.includes(name)), ...chosen].filter(
      (field, i, all) => all.indexOf(field) === i,
    )
  }
  if (!keys?.length) return fields.slice(0, COUNT)
  return named(keys.filter((key) => key !== LIGHT)).filter(({ visible }) => isItemVisible(visible, values))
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
export const summarize = (request: SummaryRequest): SummaryEntry[] =>
  fieldsOf(request).map((field) => ({
    name: field.name ?? '',
    label: translate(field.label ?? ''),
    text: textOf(field, request.values[field.name ?? '']),
  }))
