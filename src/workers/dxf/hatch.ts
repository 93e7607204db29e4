/*
 * Turns the groups of a hatch into one path that holds its boundaries. A single GroupReader goes
 * forward through the groups, and the functions take their values from it in turn, so the order of
 * the calls must match the order in the file. A boundary is either a polyline with bulges or a
 * list of edges, which are joined end to end and then closed.
 */
import { PathData } from '@/geometry/path/path-data'
import type { Point } from '@/geometry/points'
import { drawCorners, drawTurn } from './contours'
import { drawPieces, splinePieces } from './curves'
import type { Group } from './records'

const POLYLINE = 2
/** Kinds of edges. */
const LINE = 1
const ARC = 2
const ELLIPSE = 3
const SPLINE = 4
/** By so much of their size numbers differ that mean the same place. */
const ROUNDING = 1e-6

/** The boundaries of a hatch, whose numbers only have a meaning in their order. */
export function hatchOutline(groups: readonly Group[]): PathData {
  const reader = new GroupReader(groups)
  const path = new PathData()
  reader.skipTo(91)
  // A count that is too high ends with the groups, and without a 91 the path stays empty.
  for (let left = reader.take(91); left > 0 && !reader.isAtEnd; left--) {
    reader.skipTo(92)
    if (reader.take(92) & POLYLINE) drawPolyline(reader, path)
    else drawEdges(reader, path)
  }
  return path
}

class GroupReader {
  private at = 0

  constructor(private readonly groups: readonly Group[]) {}

  get isAtEnd(): boolean {
    return this.at >= this.groups.length
  }

  /** The next value if it has this code; 0 without moving on if not. */
  take(code: number): number {
    // As a missing value doesn't move the reader, a corner without a 42 gets the bulge 0 and the
    // next corner is still found at its 10.
    return this.groups[this.at]?.code === code ? parseFloat(this.groups[this.at++].value) : 0
  }

  point(code: number): Point {
    return { x: this.take(code), y: this.take(code + 10) }
  }

  /** Takes as many as the file says, and as it has. */
  takeAll<T>(count: number, code: number, take: () => T): T[] {
    const all: T[] = []
    while (all.length < count && this.groups[this.at]?.code === code) all.push(take())
    return all
  }

  skipTo(code: number): void {
    while (!this.isAtEnd && this.groups[this.at].code !== code) this.at++
  }
}

function drawPolyline(reader: GroupReader, path: PathData): void {
  reader.skipTo(93)
  const corners = reader.takeAll(reader.take(93), 10, () => ({ ...reader.point(10), bulge: reader.take(42) }))
  drawCorners(path, corners, true)
}

function drawEdges(reader: GroupReader, path: PathData): void {
  const boundary = new PathData()
  for (let left = reader.take(93); left > 0 && !reader.isAtEnd; left--) {
    reader.skipTo(72)
    const edge = readEdge(reader)
    const [first, ...others] = edge.commands
    if (!first?.values) continue
    const [x, y] = first.values
    const [endX, endY] = boundary.commands.at(-1)?.values?.slice(-2) ?? []
    const gap = Math.hypot(x - endX, y - endY)
    // An edge that begins where the last one ended loses its move, so the boundary runs on as one
    // line; at 40,0 a gap below 0.000041 passes. For the first edge the gap is NaN, so its move
    // stays.
    boundary.addCommands(gap < ROUNDING * (1 + Math.hypot(x, y)) ? others : edge.commands)
  }
  if (boundary.commands.length) path.addCommands(boundary.closePath().commands)
}

function readEdge(reader: GroupReader): PathData {
  const edge = new PathData()
  const kind = reader.take(72)
  if (kind === LINE) {
    const from = reader.point(10)
    const to = reader.point(11)
    edge.moveTo(from.x, from.y).lineTo(to.x, to.y)
  }
  if (kind === ARC || kind === ELLIPSE) {
    const centre = reader.point(10)
    // Code 40 is the radius of an arc but the ratio of an ellipse, where it follows the axis.
    const axis = kind === ELLIPSE ? reader.point(11) : { x: reader.take(40), y: 0 }
    const ratio = kind === ELLIPSE ? reader.take(40) : 1
    const [from, to] = [50, 51].map((code) => (reader.take(code) * Math.PI) / 180)
    drawTurn(edge, { centre, axis, ratio: reader.take(73) ? ratio : -ratio, from, to })
  }
  if (kind === SPLINE) {
    const degree = reader.take(94)
    // Neither this value nor the next is used, but both must be taken, or the reader would stand
    // still before 95 and the counts would be 0.
    reader.take(73)
    reader.take(74)
    const count = reader.take(95)
    const pointCount = reader.take(96)
    const knots = reader.takeAll(count, 40, () => reader.take(40))
    const points = reader.takeAll(pointCount, 10, () => ({ ...reader.point(10), weight: reader.take(42) }))
    const pieces = splinePieces({ degree, knots, points, weights: points.map(({ weight }) => weight) })
    if (pieces.length) edge.moveTo(pieces[0][0].x, pieces[0][0].y)
    drawPieces(edge, pieces)
  }
  return edge
}
