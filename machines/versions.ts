/** Compares dotted versions part by part; a missing part counts as 0. */
export function isNewer(version: string, than: string) {
  const [left, right] = [version, than].map((text) => text.split('.').map(Number))
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0)
    if (difference) return difference > 0
  }
  return false
}
