import { translate, type FieldOption, type FormItem, type FormValues } from '@/kit'

const SHOWN = ['processingLightSource', 'power', 'speed', 'repeat']
const COUNT = 3

export interface SummaryEntry {
  name: string
  label: string
  text: string
}

function textOf({ widgetAttrs, unitExtra }: FormItem, value: unknown): string {
  if (value === null) return translate('common.input-multi-state')
  const option = widgetAttrs?.options?.find((each: FieldOption) => each.value === value)
  if (option) return translate(String(option.label))
  const shown = Array.isArray(value) ? [...value].sort((a, b) => a - b).join(' – ') : String(value ?? '')
  const unit = typeof unitExtra === 'string' ? unitExtra.slice(1, -1) : ''
  return unit ? `${shown} ${unit}` : shown
}

/** The parameters that matter most, in one line. */
export function summarize(
  fields: readonly FormItem[],
  values: FormValues,
  keys: readonly string[] = SHOWN,
): SummaryEntry[] {
  const chosen = fields.filter(({ name }) => name && keys.includes(name))
  return (chosen.length ? chosen : fields.slice(0, COUNT)).map((field) => ({
    name: field.name ?? '',
    label: translate(field.label ?? ''),
    text: textOf(field, values[field.name ?? '']),
  }))
}
