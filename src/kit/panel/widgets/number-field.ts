import { VR1Series } from '@/common/models'
import type { UnitConfig } from '@/common/units'
import type { NumberInputAttrs } from '../../components'
import type { FieldAttrs } from '../types'

/** Millimetres, shown in the unit of length that the user chose. */
export const lengthAttrs = ({ min, max }: FieldAttrs, unit: UnitConfig): NumberInputAttrs => ({
  min,
  max,
  scale: unit.scale,
  fractionDigits: unit.fractionDigits,
  unit: unit.current,
})

const decimalsOf = (step = 1) => `${step}`.split('.')[1]?.length ?? 0

/** Any other number, with the decimals of its steps; a highest value of 0 counts as none. */
export const plainAttrs = (attrs: FieldAttrs, unit?: string): NumberInputAttrs => ({
  min: attrs.min,
  max: attrs.max || undefined,
  step: attrs.step,
  scale: attrs.scale,
  fractionDigits: attrs.digits ?? attrs.fractionDigits ?? decimalsOf(attrs.step),
  unit,
  ...(attrs.extraKey !== undefined && { keyboardAttrs: { extraKey: attrs.extraKey } }),
})

const NEVER_EMPTY = ['thickness', 'focalLength', 'perimeter', 'diameter']
const MAY_MEASURE_LATER = ['NL1', 'HW1', 'HW2', 'HW3']

/** What an emptied field stands for: null where that is allowed, the least value, or undefined for no change. */
export function emptiedValue(
  name = '',
  { allowNull, allowEmpty, min }: FieldAttrs,
  extId = '',
): number | null | undefined {
  if (NEVER_EMPTY.includes(name) && !MAY_MEASURE_LATER.includes(extId))
    return name === 'thickness' && VR1Series.includes(extId) ? undefined : min
  return (allowNull ?? allowEmpty) ? null : undefined
}

/** The thickness decides where the beam is sharp: on some models it may not change under a running job. */
export const isLockedByJob = (name?: string, extId = '', info: Record<string, unknown> = {}): boolean =>
  name === 'thickness' && VR1Series.includes(extId) && !!(info.isInProcessing || info.isFrameMode)
