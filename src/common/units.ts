import { toFixedNumber } from './numbers'

export const UNIT_TYPE = { MM: 'mm', IN: 'in' } as const
export type UnitType = (typeof UNIT_TYPE)[keyof typeof UNIT_TYPE]

export interface UnitConfig {
  current: UnitType
  /** Display units in a millimetre. */
  scale: number
  fractionDigits: number
  step: number
}

const UNITS: Record<UnitType, UnitConfig> = {
  mm: { fractionDigits: 2, step: 1, scale: 1, current: 'mm' },
  in: { fractionDigits: 3, step: 0.04, scale: 0.0393700787, current: 'in' },
}

const UNIT_KEY = 'SETTING_UNIT'

export const getUnitConfig = (unit: string): UnitConfig | undefined =>
  unit === 'mm' || unit === 'in' ? { ...UNITS[unit] } : undefined

export const setStoredUnit = (unit: string): void => localStorage.setItem(UNIT_KEY, unit)
export const getStoredUnit = (): string => localStorage.getItem(UNIT_KEY) ?? UNIT_TYPE.MM
export const getCurrentUnitConfig = (): UnitConfig => getUnitConfig(getStoredUnit()) ?? { ...UNITS.mm }

/** Turns millimetres into the number that is shown. */
export const transformNumber = (value: number, { scale, fractionDigits }: UnitConfig): number =>
  toFixedNumber(value * scale, fractionDigits)

/** A length of so many millimetres, as the user reads it: "3 mm". */
export function lengthText(value: number): string {
  const unit = getCurrentUnitConfig()
  return `${transformNumber(value, unit)} ${unit.current}`
}

/** A shown length in millimetres, not rounded again. */
export const recoverNumber = (value: number, { scale, fractionDigits }: UnitConfig): number =>
  toFixedNumber(value, fractionDigits) / scale

const MM_PER_INCH = 25.4

/** One length in three units, for fields that keep all of them. */
export const UNIT_CONVERTERS = {
  in: (value: number) => lengthsInUnits(value * MM_PER_INCH),
  cm: (value: number) => lengthsInUnits(value * 10),
  mm: (value: number) => lengthsInUnits(value),
}

function lengthsInUnits(mm: number) {
  if (typeof mm !== 'number' || Number.isNaN(mm)) return { inch: mm, cm: mm, mm }
  return { inch: toFixedNumber(mm / MM_PER_INCH, 3), cm: toFixedNumber(mm / 10, 1), mm: toFixedNumber(mm, 1) }
}
