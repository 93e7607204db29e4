/** Rounds halves upwards, without the error of a plain multiplication: 1.005 gives 1.01. */
export function toFixedNumber(value: number, digits = 0): number {
  const shift = Math.min(Math.trunc(Math.abs(digits)), 6)
  const [mantissa, exponent = '0'] = String(value).split('e')
  const rounded = Math.round(Number(`${mantissa}e${Number(exponent) + shift}`)) / 10 ** shift
  return Number(rounded.toFixed(digits))
}

/** Rounds numbers; anything else, and every value without a digit count, comes back unchanged. */
export const roundDigits = <T>(value: T, digits?: number): T | number =>
  typeof value === 'number' && typeof digits === 'number' ? toFixedNumber(value, digits) : value

export interface NumberLimits {
  fractionDigits?: number
  min?: number
  max?: number
}

/** Rounds and limits. A bound that has more decimals than the field is moved inwards to one that it can show. */
export function clampNumber(value: number, { fractionDigits, min, max }: NumberLimits): number {
  if (Number.isNaN(value)) return value
  const unit = fractionDigits !== undefined && fractionDigits >= 0 ? 10 ** fractionDigits : undefined
  let result = unit ? toFixedNumber(value, fractionDigits) : value
  const settled = (bound: number) => Number(bound.toPrecision(12))
  if (min !== undefined && Number.isFinite(min)) {
    const lowest = unit ? Math.ceil(settled(min * unit)) / unit : min
    if (result < lowest) result = min
  }
  if (max !== undefined && Number.isFinite(max)) {
    const highest = unit ? Math.floor(settled(max * unit)) / unit : max
    if (result > highest) result = highest
  }
  return result || 0
}
