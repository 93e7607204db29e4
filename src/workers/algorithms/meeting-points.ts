/** Rounding alone never keeps two ends apart. */
const LEAST_DISTANCE = 1e-6
const HALF = 2 ** 25

/**
 * Numbers the places where lines begin and end; ends within `distance` share one. `ends` holds x and y of each end,
 * the start and the end of a line one after the other.
 */
export function meetingPoints(ends: ArrayLike<number>, distance: number): Int32Array {
  const reach = Math.max(distance, LEAST_DISTANCE)
  const places = new Int32Array(ends.length / 2)
  const cells = new Map<number, number[]>()
  const cellOf = (column: number, row: number) => (column + HALF) * 2 * HALF + row + HALF
  const placeAt = (x: number, y: number, column: number, row: number) => {
    // Far out, the next number is the same: a loop that counts up to it would never end.
    for (const c of [column - 1, column, column + 1])
      for (const r of [row - 1, row, row + 1])
        for (const i of cells.get(cellOf(c, r)) ?? [])
          if (Math.hypot(ends[2 * i] - x, ends[2 * i + 1] - y) <= reach) return places[i]
    return -1
  }
  let count = 0
  for (let i = 0; i < places.length; i++) {
    const x = ends[2 * i]
    const y = ends[2 * i + 1]
    const column = Math.floor(x / reach)
    const row = Math.floor(y / reach)
    const known = placeAt(x, y, column, row)
    places[i] = known < 0 ? count++ : known
    if (known >= 0) continue
    const cell = cells.get(cellOf(column, row))
    if (cell) cell.push(i)
    else cells.set(cellOf(column, row), [i])
  }
  return places
}
