/** Place of a value among rising ones: the index before it, and the share of the way to the next. */
export function placeAmong(value: number, count: number, valueAt: (index: number) => number): number {
  let first = 0
  for (let end = count - 1; end - first > 1;) {
    const middle = (first + end) >> 1
    if (valueAt(middle) <= value) first = middle
    else end = middle
  }
  const from = valueAt(first)
  return first + Math.min(Math.max((value - from) / (valueAt(first + 1) - from), 0), 1)
}

/** Value at such a place. */
export function valueBetween(place: number, valueAt: (index: number) => number): number {
  const before = Math.floor(place)
  const value = valueAt(before)
  return place === before ? value : value + (valueAt(before + 1) - value) * (place - before)
}
