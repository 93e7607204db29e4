import { lengthOf } from '../vector-motion'

/** Lines are flat lists of points in micrometres, angles radians. */

/** Nearer points only tell how their numbers were rounded, not where the line turns. */
const SMALLEST_STEP = 10
/** A vertex that lies no farther beside its neighbours belongs to a curve, not to a corner. */
const CURVE_ERROR = 3

/** The direction in which a tool comes to a point of a line, and the one in which it goes on. */
interface Turn {
  before: number
  after: number
}

export function shorterTurn(from: number, to: number): number {
  const turn = (to - from) % (2 * Math.PI)
  if (turn > Math.PI) return turn - 2 * Math.PI
  return turn <= -Math.PI ? turn + 2 * Math.PI : turn
}

/** Leaves out points that hardly lie apart; both ends stay. */
export function cleanLine(points: readonly number[]): number[] {
  const end = points.length - 2
  const line = [points[0], points[1]]
  for (let i = 2; i < end; i += 2)
    if (isApart(points, i, line[line.length - 2], line[line.length - 1])) line.push(points[i], points[i + 1])
  if (line.length > 2 && !isApart(points, end, line[line.length - 2], line[line.length - 1])) line.length -= 2
  line.push(points[end], points[end + 1])
  return line
}

const isApart = (points: readonly number[], i: number, x: number, y: number) =>
  Math.hypot(points[i] - x, points[i + 1] - y) >= SMALLEST_STEP

/**
 * Splits a line where it turns by more than `sharp`. A closed one that is begun and ended without such a turn runs on
 * over its beginning, so that nothing stays attached there.
 */
export function strokesOf(line: number[], closed: boolean, sharp: number, runOn: number): number[][] {
  const strokes: number[][] = []
  let start = 0
  if (sharp < Math.PI)
    for (let i = 2; i < line.length - 2; i += 2)
      if (Math.abs(shorterTurn(directionAt(line, i - 2), directionAt(line, i))) > sharp) {
        strokes.push(line.slice(start, i + 2))
        start = i
      }
  const last = start ? line.slice(start) : line
  strokes.push(last)
  const meeting = shorterTurn(directionAt(line, line.length - 4), directionAt(line, 0))
  if (closed && runOn > 0 && Math.abs(meeting) <= sharp) {
    const [first] = strokes
    const more = partOf(first, 0, Math.min(runOn, lengthOf(first)))
    strokes[strokes.length - 1] = [...last, ...more.slice(2)]
  }
  return strokes
}

/** A stretch of a line, by its distances from the start; never less than a point with a direction. */
export function partOf(line: readonly number[], from: number, to: number): number[] {
  if (to - from < 1) [from, to] = [(from + to - 1) / 2, (from + to + 1) / 2]
  const part: number[] = []
  let done = 0
  for (let i = 2; i < line.length; i += 2) {
    const x = line[i - 2]
    const y = line[i - 1]
    const dx = line[i] - x
    const dy = line[i + 1] - y
    const length = Math.hypot(dx, dy)
    const isLast = i === line.length - 2
    const at = (way: number) => [x + (dx * (way - done)) / (length || 1), y + (dy * (way - done)) / (length || 1)]
    if (!part.length && (from < done + length || isLast)) part.push(...at(from))
    if (part.length && (to <= done + length || isLast)) return [...part, ...at(to)]
    if (part.length) part.push(line[i], line[i + 1])
    done += length
  }
  return part
}

/** Along a curve a tool turns while it goes on, at a corner in its place. */
export function turnsOf(line: readonly number[]): Turn[] {
  const end = line.length - 2
  const turns: Turn[] = []
  let before = directionAt(line, 0)
  let length = Math.hypot(line[2] - line[0], line[3] - line[1])
  turns.push({ before, after: before })
  for (let i = 2; i < end; i += 2) {
    const after = directionAt(line, i)
    const next = Math.hypot(line[i + 2] - line[i], line[i + 3] - line[i + 1])
    const turn = shorterTurn(before, after)
    if ((Math.abs(turn) * Math.min(length, next)) / 8 > CURVE_ERROR) turns.push({ before, after })
    else {
      // A straight line that a curve goes on from keeps its direction to the end.
      const tangent = before + (turn * next) / (length + next)
      turns.push({ before: tangent, after: tangent })
    }
    before = after
    length = next
  }
  turns.push({ before, after: before })
  return turns
}

const directionAt = (line: readonly number[], i: number) => Math.atan2(line[i + 3] - line[i + 1], line[i + 2] - line[i])
