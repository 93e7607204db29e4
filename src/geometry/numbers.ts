/** Tolerance of the point predicates. */
export const GEOMETRY_EPSILON = 1e-6

const isFiniteNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/**
 * Writes a number with so many digits: decimals for numbers above 1, significant digits below, so that small scales
 * keep their value.
 */
export function formatFractionPrecision(value: number, precision?: number): string {
  if (!isFiniteNumber(precision)) return String(value)
  return Math.abs(value) < 1 && precision > 0 ? value.toPrecision(precision) : value.toFixed(precision)
}

export function toFractionPrecision(value: number | string, precision?: number): number {
  const number = Number(value)
  // Whole numbers survive every precision; most stored coordinates are whole.
  if (!isFiniteNumber(precision) || !Number.isFinite(number) || (number % 1 === 0 && number !== 0)) return number
  return Number(formatFractionPrecision(number, precision))
}

export function roundTo(value: number, digits?: number): number {
  if (!isFiniteNumber(digits) || digits <= 0 || !Number.isFinite(value)) return value
  return Number(value.toFixed(Math.min(digits, 100)))
}
