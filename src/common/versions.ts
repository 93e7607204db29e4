/** -1, 0 or 1. Versions of different length are filled with zeros; a part that is no number decides nothing. */
export function compareVersion(a?: string | null, b?: string | null): -1 | 0 | 1 {
  if (!a || !b) return 0
  const left = a.split('.')
  const right = b.split('.')
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const [x, y] = [left[i], right[i]].map((part) => (part === undefined ? 0 : parseInt(part, 10)))
    if (x > y) return 1
    if (x < y) return -1
  }
  return 0
}

/** The first three numbers of a firmware version and its last one: "40.208.12.3D28" gives [40, 208, 12, 28]. */
export function parseVersion(text?: string | null): number[] | undefined {
  if (typeof text !== 'string' || !text) return undefined
  const numbers = (text.match(/\d+/g) ?? []).map(Number)
  return numbers.length > 3 ? [...numbers.slice(0, 3), numbers[numbers.length - 1]] : numbers
}

/**
 * The same for versions as machines and accessories write them: letters do not count, and "123" reads 1.2.3. Of
 * accessories only the parts are compared that both sides have.
 */
export function compareVersionPadded(a: string, b: string, { onlyShared = false } = {}): -1 | 0 | 1 {
  const [left, right] = [a, b].map((text) => {
    const digits = text.replace(/[^\d.]/g, '')
    const parts = digits.includes('.') ? digits.split('.') : [...digits]
    return [...parts, '0', '0', '0'].slice(0, Math.max(parts.length, 3)).map(Number)
  })
  const length = (onlyShared ? Math.min : Math.max)(left.length, right.length)
  for (let i = 0; i < length; i++) {
    const difference = (left[i] ?? 0) - (right[i] ?? 0)
    if (difference !== 0) return difference > 0 ? 1 : -1
  }
  return 0
}
