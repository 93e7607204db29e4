export type Size = number | string

/** 20 and "20" give "20px"; any other text stays as it is, and nothing stays nothing. */
export function addUnit(value?: Size | null): string | undefined {
  if (value == null) return undefined
  return typeof value === 'number' || /^\d+$/.test(value) ? `${value}px` : value
}
