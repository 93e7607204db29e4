/** The strongest dots of a picture have the element's power. */
export function rangeUpTo(power: number, range: unknown): [number, number] {
  const lowest = Array.isArray(range) ? range[0] : undefined
  return [typeof lowest === 'number' && lowest <= power ? lowest : 1, power]
}
