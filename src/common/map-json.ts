/** Maps and sets in stored JSON: {"dataType": "Map", "value": [[key, value], ...]}. */

export function mapReplacer(_key: string, value: unknown): unknown {
  if (value instanceof Map) return { dataType: 'Map', value: [...value] }
  return value
}

export function mapReviver(_key: string, value: unknown): unknown {
  const record = value as { dataType?: string; value?: [unknown, unknown][] } | null
  if (typeof record === 'object' && record?.dataType === 'Map') return new Map(record.value)
  return value
}

/** JSON text that keeps maps, at any depth. */
export const stringifyObject = (value: unknown): string => JSON.stringify(value, mapReplacer)

/** Reads stored JSON; text that cannot be read, and null, give the default. */
export function parseJSON<T>(
  value: unknown,
  { defaultValue = null, allowNull = false }: { defaultValue?: T | null; allowNull?: boolean } = {},
): T | null {
  try {
    const parsed = JSON.parse(String(value)) as T | null
    return parsed === null && !allowNull ? defaultValue : parsed
  } catch {
    return defaultValue
  }
}
