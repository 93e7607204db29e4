import type { PathData } from '@/geometry/path/path-data'
import { pointDistance, unitVector, type Point } from '@/geometry/points'

/** A place on a curve, and the way from there to where the next one would be if it went straight on. */
interface Stop extends Point {
  dx: number
  dy: number
}

/** The way from one stop to the next. */
type Piece = [from: Stop, to: Stop]

interface Spline {
  degree: number
  knots: readonly number[]
  points: readonly Point[]
  /** Heavier points draw the curve nearer; circles are stored so. */
  weights: readonly number[]
}

/** The place that a piece reaches after a share of its way. */
function placeOn([from, to]: Piece, share: number): Point {
  const rest = 1 - share
  const [a, b, c, d] = [rest ** 3, 3 * share * rest ** 2, 3 * share ** 2 * rest, share ** 3]
  const on = (start: number, startWay: number, end: number, endWay: number) =>
    a * start + b * (start + startWay / 3) + c * (end - endWay / 3) + d * end
  return { x: on(from.x, from.dx, to.x, to.dx), y: on(from.y, from.dy, to.y, to.dy) }
}

/** Goes on from where the path ends. With `steps` the curve is drawn as that many straight lines a piece. */
export function drawPieces(path: PathData, pieces: readonly Piece[], steps?: number): void {
  for (const piece of pieces) {
    const [from, to] = piece
    if (!steps)
      path.bezierCurveTo(from.x + from.dx / 3, from.y + from.dy / 3, to.x - to.dx / 3, to.y - to.dy / 3, to.x, to.y)
    for (let step = 1; steps && step <= steps; step++) {
      const { x, y } = placeOn(piece, step / steps)
      path.lineTo(x, y)
    }
  }
}

export function splinePieces(spline: Spline): Piece[] {
  const { degree } = spline
  if (!Number.isInteger(degree) || degree < 1 || spline.points.length <= degree) return []
  const { points, knots } = completeKnots(spline)
  const weights = points.map((_, i) => spline.weights[i] || 1)
  const size = points.reduce((farthest, point) => Math.max(farthest, pointDistance(point, points[0])), 0)
  const pieces: Piece[] = []
  for (let span = degree; span < points.length; span++) {
    const stopAt = (t: number, step: number) => splineStop({ degree, knots, points, weights }, span, t, step)
    if (knots[span + 1] > knots[span])
      pieces.push(...cutPieces(stopAt, knots[span], knots[span + 1], size * SHARE_UNSEEN))
  }
  return pieces
}

/** Deviation from a spline that is not seen, as a share of the spline's size. */
const SHARE_UNSEEN = 1e-4
/**
 * Place on a piece, from 0 to 1, at which it is compared with its spline: in the middle it may cross that by chance.
 */
const TEST_PLACE = 0.4
const MOST_CUTS = 10

/**
 * Draws a part of a spline as cubic curves. One can be any part of a spline of the third degree; of others, and of
 * those with heavier points, it takes several to come near enough.
 */
function cutPieces(
  stopAt: (t: number, step: number) => Stop,
  from: number,
  to: number,
  tolerance: number,
  cuts = 0,
): Piece[] {
  const step = to - from
  const piece: Piece = [stopAt(from, step), stopAt(to, step)]
  const gap = pointDistance(placeOn(piece, TEST_PLACE), stopAt(from + TEST_PLACE * step, step))
  if (!(gap > tolerance) || cuts === MOST_CUTS) return [piece]
  const middle = from + step / 2
  return [
    ...cutPieces(stopAt, from, middle, tolerance, cuts + 1),
    ...cutPieces(stopAt, middle, to, tolerance, cuts + 1),
  ]
}

/** Some programs repeat points without giving them knots, others give none at all. */
function completeKnots({ degree, points, knots }: Spline): Pick<Spline, 'points' | 'knots'> {
  const isComplete = (list: readonly Point[]) => knots.length === list.length + degree + 1
  if (isComplete(points)) return { points, knots }
  const different = points.filter(({ x, y }, i) => x !== points[i - 1]?.x || y !== points[i - 1].y)
  if (isComplete(different)) return { points: different, knots }
  const last = points.length - degree
  const even = Array.from({ length: points.length + degree + 1 }, (_, i) => Math.max(0, Math.min(last, i - degree)))
  return { points, knots: even }
}

/** The place at a knot value within a span; the way is that of `step`. */
function splineStop({ degree, knots, points, weights }: Spline, span: number, t: number, step: number): Stop {
  const near = points.slice(span - degree, span + 1).map(({ x, y }, i) => {
    const w = weights[span - degree + i]
    return { x: x * w, y: y * w, w }
  })
  let [before, after] = [near[0], near[0]]
  for (let level = 1; level <= degree; level++)
    for (let i = degree; i >= level; i--) {
      const left = knots[span - degree + i]
      const share = (t - left) / (knots[span + 1 + i - level] - left)
      ;[before, after] = [near[i - 1], near[i]]
      near[i] = {
        x: before.x + share * (after.x - before.x),
        y: before.y + share * (after.y - before.y),
        w: before.w + share * (after.w - before.w),
      }
    }
  const { x, y, w } = near[degree]
  const rate = (degree * step) / (knots[span + 1] - knots[span])
  const turn = (after.w - before.w) / w
  const way = (from: number, to: number, at: number) => (rate * (to - from - at * turn)) / w
  return { x: x / w, y: y / w, dx: way(before.x, after.x, x), dy: way(before.y, after.y, y) }
}

/** Points that lie so many places further on no longer bend a curve here. */
const FAR_ENOUGH = 20

interface FitOptions {
  isClosed: boolean
  /** Directions of the curve at its ends, if the file tells them. */
  start?: Point
  end?: Point
}

/** The smooth curve through points. */
export function piecesThrough(given: readonly Point[], { isClosed, start, end }: FitOptions): Piece[] {
  const points = given.filter((point, i) => !i || pointDistance(point, given[i - 1]) > 0)
  if (isClosed && points.length > 1 && pointDistance(points[0], points[points.length - 1]) > 0) points.push(points[0])
  if (points.length < 2) return []
  if (!isClosed) return openPieces(points, start, end)
  // Going round several times leaves no trace of where it began.
  const round = points.slice(1)
  const turns = Math.ceil(FAR_ENOUGH / round.length)
  const all = [points[0], ...Array.from({ length: 2 * turns + 1 }, () => round).flat()]
  return openPieces(all).slice(turns * round.length, (turns + 1) * round.length)
}

function openPieces(points: readonly Point[], start?: Point, end?: Point): Piece[] {
  const lengths = points.slice(1).map((point, i) => pointDistance(points[i], point))
  const [xs, ys] = (['x', 'y'] as const).map((axis) => {
    const values = points.map((point) => point[axis])
    return speedsThrough(values, lengths, start && unitVector(start)[axis], end && unitVector(end)[axis])
  })
  return lengths.map((length, i): Piece => {
    const stop = (at: number): Stop => ({ ...points[at], dx: xs[at] * length, dy: ys[at] * length })
    return [stop(i), stop(i + 1)]
  })
}

/** Speeds at which a value passes its places without a jerk; those at the ends are free unless given. */
function speedsThrough(values: readonly number[], lengths: readonly number[], start?: number, end?: number): number[] {
  const last = values.length - 1
  const slope = (i: number) => (values[i + 1] - values[i]) / lengths[i]
  /** Each speed as a part that is known and a share of the next one. */
  const known: number[] = []
  const shares: number[] = []
  for (let i = 0; i <= last; i++) {
    const before = i > 0 ? 1 / lengths[i - 1] : 0
    const after = i < last ? 1 / lengths[i] : 0
    const given = i === 0 ? start : i === last ? end : undefined
    const weight = 2 * (before + after) - before * (shares[i - 1] ?? 0)
    const pull = 3 * ((before && before * slope(i - 1)) + (after && after * slope(i)))
    known.push(given ?? (pull - before * (known[i - 1] ?? 0)) / weight)
    shares.push(given === undefined ? after / weight : 0)
  }
  const speeds = [...known]
  for (let i = last - 1; i >= 0; i--) speeds[i] -= shares[i] * speeds[i + 1]
  return speeds
}
