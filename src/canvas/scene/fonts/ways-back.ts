import { addPoints, dotProduct, pointDistance, scalePoint, subtractPoints, type Point } from '@/geometry'

/** Lines that are no farther apart are one stroke. All lengths are millimetres at the measuring size. */
const NEAR = 0.2
/** Strokes that meet or cross run beside each other for less than this. */
const SHORTEST_WAY_BACK = 0.75

type Line = readonly [from: Point, to: Point]
/** Distances from the beginning of a line. */
type Span = [start: number, end: number]

/** A part of a stroke. */
interface Run {
  points: Point[]
  isWayBack: boolean
}

/**
 * Leaves out where a pen runs back over what it has drawn, only to begin its next stroke there: a laser would burn that
 * twice.
 */
export function leaveOutWaysBack(strokes: readonly Point[][]): Point[][] {
  const drawn: Line[] = []
  return strokes.flatMap((stroke) => {
    const parts: Run[] = []
    for (let i = 1; i < stroke.length; i++) {
      const line = [stroke[i - 1], stroke[i]] as const
      parts.push(...splitLine(line, findCoveredSpans(line, drawn)))
      drawn.push(line)
    }
    const runs = joinRuns(parts)
    for (const run of runs) run.isWayBack &&= lengthOf(run) >= SHORTEST_WAY_BACK
    // Where a line was cut and nothing left out, it stays in one piece.
    const isNeeded = (point: Point, i: number, { length }: Point[]) =>
      i === 0 || i === length - 1 || stroke.includes(point)
    return joinRuns(runs)
      .filter(({ isWayBack }) => !isWayBack)
      .map(({ points }) => points.filter(isNeeded))
  })
}

const lengthOf = ({ points }: Run): number =>
  points.reduce((length, point, i) => length + (i && pointDistance(points[i - 1], point)), 0)

/** Puts those together that follow each other and are of one kind. */
function joinRuns(runs: readonly Run[]): Run[] {
  const joined: Run[] = []
  for (const { points, isWayBack } of runs) {
    const last = joined.at(-1)
    if (last?.isWayBack === isWayBack) last.points.push(...points.slice(1))
    else joined.push({ points: [...points], isWayBack })
  }
  return joined
}

/** Parts of a line beside which other lines run. */
function findCoveredSpans([from, to]: Line, others: readonly Line[]): Span[] {
  const length = pointDistance(from, to)
  if (!length) return []
  const along = scalePoint(subtractPoints(to, from), 1 / length)
  const across = { x: -along.y, y: along.x }
  const spans: Span[] = []
  for (const line of others) {
    const [start, end] = line.map((point) => subtractPoints(point, from))
    const side = dotProduct(start, across)
    const slope = dotProduct(end, across) - side
    // The part of the other line that is near, from 0 to 1.
    const limits = slope ? [(NEAR - side) / slope, (-NEAR - side) / slope] : [Math.abs(side) <= NEAR ? 0 : 1, 1]
    const first = Math.max(0, Math.min(...limits))
    const last = Math.min(1, Math.max(...limits))
    if (first >= last) continue
    const way = dotProduct(start, along)
    const advance = dotProduct(end, along) - way
    const ends = [way + advance * first, way + advance * last]
    const span: Span = [Math.max(0, Math.min(...ends)), Math.min(length, Math.max(...ends))]
    if (span[0] >= span[1]) continue
    // No specks stay at its ends.
    if (span[0] < NEAR) span[0] = 0
    if (span[1] > length - NEAR) span[1] = length
    spans.push(span)
  }
  return spans.sort(([a], [b]) => a - b)
}

function splitLine([from, to]: Line, covered: readonly Span[]): Run[] {
  const length = pointDistance(from, to)
  const pointAt = (way: number) => {
    if (way === 0) return from
    return way === length ? to : addPoints(from, scalePoint(subtractPoints(to, from), way / length))
  }
  const runs: Run[] = []
  let done = 0
  const goTo = (way: number, isWayBack: boolean) => {
    if (way <= done) return
    runs.push({ points: [pointAt(done), pointAt(way)], isWayBack })
    done = way
  }
  for (const [start, end] of covered) {
    goTo(start, false)
    goTo(end, true)
  }
  goTo(length, false)
  return runs
}
