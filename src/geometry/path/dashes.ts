interface DashOptions {
  /** Lengths of dashes and gaps in turn; an odd list is run through twice, as in SVG. */
  dashArray?: readonly number[] | null
  dashOffset?: number
  /** A closed line begins in the middle of its closing side. */
  isClosed?: boolean
}

const SAME_POINT = 1e-4

/** Cuts a flat point list into its dashes. */
export function dashLine(
  points: readonly number[],
  { dashArray, dashOffset = 0, isClosed = false }: DashOptions,
): number[][] {
  const line = isClosed ? fromClosingSide(points) : points
  if (line.length < 4) return []
  const pattern = dashArray ? [...dashArray] : [10, 5]
  if (pattern.length % 2 === 1) pattern.push(...pattern)
  const total = pattern.reduce((sum, length) => sum + length, 0)
  // A pattern that gets nowhere stands for a solid line.
  if (!(total > 0 && total < Infinity) || pattern.some((length) => length < 0)) return [[...line]]

  let index = 0
  let left = ((dashOffset % total) + total) % total || 0
  while (left >= pattern[index]) {
    left -= pattern[index]
    index = (index + 1) % pattern.length
  }
  left = pattern[index] - left

  const dashes: number[][] = []
  let dash = [line[0], line[1]]
  const finish = () => {
    if (index % 2 === 0 && dash.length > 2) dashes.push(dash)
  }
  for (let i = 2; i + 1 < line.length; i += 2) {
    const x = line[i - 2]
    const y = line[i - 1]
    const dx = line[i] - x
    const dy = line[i + 1] - y
    const length = Math.hypot(dx, dy)
    let done = 0
    while (length - done >= left) {
      done += left
      const at = [x + (dx * done) / (length || 1), y + (dy * done) / (length || 1)]
      dash.push(...at)
      finish()
      dash = at
      index = (index + 1) % pattern.length
      left = pattern[index]
    }
    if (done < length) dash.push(line[i], line[i + 1])
    left -= length - done
  }
  finish()
  return dashes
}

function fromClosingSide(points: readonly number[]): number[] {
  const line = points.slice()
  const isRepeated = () =>
    Math.abs(line[0] - line[line.length - 2]) < SAME_POINT && Math.abs(line[1] - line[line.length - 1]) < SAME_POINT
  if (line.length > 2 && isRepeated()) line.length -= 2
  const middle = [(line[0] + line[line.length - 2]) / 2, (line[1] + line[line.length - 1]) / 2]
  return [...middle, ...line, ...middle]
}
