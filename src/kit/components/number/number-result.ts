import { toFixedNumber } from '@/common/numbers'
import { toDisplayNumber } from './number-text'
import type { NumberInput } from './inputs'

/** The value of one field; of several fields all in order with `range`, otherwise those that changed, by id. */
export type NumberResult = number | null | (number | null)[] | Record<string, number | null>

export const numberOf = ({ value }: NumberInput): number | null => {
  const number = typeof value === 'string' ? Number.parseFloat(value) : value
  return number == null || Number.isNaN(number) ? null : number
}

export const numberInputs = (inputs: readonly NumberInput[]): NumberInput[] =>
  inputs.filter(({ type = 'number' }) => type === 'number')

const looksSame = (a: number | null, b: number | null, digits: number) =>
  a === b || (a !== null && b !== null && toFixedNumber(a, digits) === toFixedNumber(b, digits))

export function numberResult(
  before: readonly (number | null)[],
  inputs: readonly NumberInput[],
  range?: boolean,
): NumberResult {
  const fields = numberInputs(inputs)
  const values = fields.map(numberOf)
  if (values.length === 1) return values[0]
  if (range) return values
  const digits = inputs[0]?.attrs?.fractionDigits || 1
  return Object.fromEntries(
    fields.flatMap(({ id = '' }, index) =>
      looksSame(before[index], values[index], digits) ? [] : [[id, values[index]]],
    ),
  )
}

/** The lowest and the highest value as the field shows them; undefined without both. */
export function shownRange({ attrs = {} }: NumberInput): string | undefined {
  const { min, max, unit, scale = 1, fractionDigits } = attrs
  if (min === undefined || max === undefined) return undefined
  const shown = (value: number) => (unit === 'in' ? toDisplayNumber(value, scale, fractionDigits || 1) : value)
  return `${shown(min)}~${shown(max)}`
}

/** The keys beside the digits that the field has use for. */
export function extraKeys({ attrs = {}, keyboardAttrs }: NumberInput): string[] {
  const given = keyboardAttrs?.extraKey ?? attrs.keyboardAttrs?.extraKey
  if (given !== undefined) return [given].flat().filter((key) => key !== '')
  return [...((attrs.min ?? 0) < 0 ? ['-'] : []), ...(attrs.fractionDigits === 0 ? [] : ['.'])]
}
