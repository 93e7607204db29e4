export type Size = number | string

/** 20 gives "20px"; a text stays as it is, and nothing stays nothing. */
export const addUnit = (value?: Size | null): string | undefined =>
  value == null ? undefined : typeof value === 'number' ? `${value}px` : value
