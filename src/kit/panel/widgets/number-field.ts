import type { UnitConfig } from '@/common/units'
import type { NumberInputAttrs } from '../../components'
import type { NumberAttrs } from '../field-kinds'

/** Millimetres, shown in the unit of length that the user chose. */
export const lengthAttrs = ({ min, max }: NumberAttrs, unit: UnitConfig): NumberInputAttrs => ({
  min,
  max,
  scale: unit.scale,
  fractionDigits: unit.fractionDigits,
  unit: unit.current,
})

const decimalsOf = (step = 1) => `${step}`.split('.')[1]?.length ?? 0

/** Any other number, with the decimals of its steps; a highest value of 0 counts as none. */
export const plainAttrs = (attrs: NumberAttrs, unit?: string): NumberInputAttrs => ({
  min: attrs.min,
  max: attrs.max || undefined,
  step: attrs.step,
  scale: attrs.scale,
  fractionDigits: attrs.digits ?? attrs.fractionDigits ?? decimalsOf(attrs.step),
  unit,
  ...(attrs.extraKey !== undefined && { keyboardAttrs: { extraKey: attrs.extraKey } }),
})

/** Value of an emptied field: its least one, null, or undefined for no change. */
export function emptiedValue({ emptied, min, allowNull, allowEmpty }: NumberAttrs): number | null | undefined {
  if (emptied === 'min') return min
  return (allowNull ?? allowEmpty) ? null : undefined
}
