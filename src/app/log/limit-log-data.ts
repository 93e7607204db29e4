const KEPT = 10

/** A reduced copy for the log file: lists keep ten items, functions disappear, objects become plain records. */
export function limitLogData(value: unknown, seen: unknown[] = []): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (seen.includes(value)) return '[circular]'
  const inside = [...seen, value]
  // An error's own words aren't among its entries; what else it carries, as the request that failed, stays out.
  if (value instanceof Error) return { message: value.message, stack: value.stack }
  if (Array.isArray(value)) {
    const kept = value
      .slice(0, KEPT)
      .map((item) => limitLogData(item, inside))
      .filter((item) => typeof item !== 'function')
    return value.length > KEPT ? [...kept, `... ${value.length - KEPT} more data.`] : kept
  }
  const entries = Object.entries(value)
    .map(([key, item]) => [key, limitLogData(item, inside)] as const)
    .filter(([, item]) => typeof item !== 'function')
  const reduced: Record<string, unknown> = Object.fromEntries(entries)
  const keys = Object.keys(value)
  if (keys.length > KEPT) reduced['... more'] = keys.slice(KEPT)
  return reduced
}
