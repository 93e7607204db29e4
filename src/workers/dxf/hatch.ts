import type { Point } from '@/geometry/points'
import { bulgeArc, type ArcShape } from './arc'
import type { ControlPoint } from './b-spline'

/** One number or text of a drawing file and the code that tells what it is. */
export interface Group {
  code: number
  value: any
}

export interface LineEdge {
  points: [Point, Point]
  /** Set when the edge is bent. */
  arc?: ArcShape
}

export interface SplineEdge {
  controlPoints: ControlPoint[]
  knotValues: number[]
  degree: number
}

export type HatchEdge = LineEdge | SplineEdge

const POLYLINE = 2

/** The edges of each boundary of a hatch. */
export function readHatch(groups: readonly Group[]): HatchEdge[][] {
  const reader = new GroupReader(groups)
  reader.skipTo(91)
  return Array.from({ length: reader.take(91) }, () => {
    reader.skipTo(92)
    return reader.take(92) & POLYLINE ? readPolyline(reader) : readEdges(reader)
  })
}

class GroupReader {
  private at = 0

  constructor(private readonly groups: readonly Group[]) {}

  /** The next value if it has this code; 0 without moving on if not. */
  take(code: number): number {
    return this.groups[this.at]?.code === code ? Number(this.groups[this.at++].value) : 0
  }

  point(code: number): Point {
    return { x: this.take(code), y: this.take(code + 10) }
  }

  skipTo(code: number): void {
    while (this.at < this.groups.length && this.groups[this.at].code !== code) this.at++
  }
}

function readPolyline(reader: GroupReader): HatchEdge[] {
  reader.take(72)
  const isClosed = reader.take(73)
  const corners = Array.from({ length: reader.take(93) }, () => ({ ...reader.point(10), bulge: reader.take(42) }))
  const edges = corners.map((from, i): LineEdge => {
    const to = corners[(i + 1) % corners.length]
    return { points: [from, to], arc: from.bulge ? bulgeArc(from, to, from.bulge) : undefined }
  })
  return isClosed ? edges : edges.slice(0, -1)
}

const READERS: Record<number, (reader: GroupReader) => HatchEdge[]> = {
  1: (reader) => [{ points: [reader.point(10), reader.point(11)] }],
  2(reader) {
    const centre = reader.point(10)
    return readTurn(reader, centre, { x: reader.take(40), y: 0 }, 1)
  },
  3(reader) {
    const centre = reader.point(10)
    const axis = reader.point(11)
    return readTurn(reader, centre, axis, reader.take(40))
  },
  4(reader) {
    const degree = reader.take(94)
    reader.take(73)
    reader.take(74)
    const knots = reader.take(95)
    const points = reader.take(96)
    const knotValues = Array.from({ length: knots }, () => reader.take(40))
    const controlPoints = Array.from({ length: points }, () => ({ ...reader.point(10), weight: reader.take(42) || 1 }))
    return [{ controlPoints, knotValues, degree }]
  },
}

function readEdges(reader: GroupReader): HatchEdge[] {
  return Array.from({ length: reader.take(93) }, () => {
    reader.skipTo(72)
    return READERS[reader.take(72)]?.(reader) ?? []
  }).flat()
}

/** An arc of a circle or an ellipse in two halves: a whole turn would end where it begins. */
function readTurn(reader: GroupReader, centre: Point, axis: Point, ratio: number): LineEdge[] {
  const from = reader.take(50)
  let to = reader.take(51)
  const direction = reader.take(73) ? 1 : -1
  if (to <= from) to += 360
  const at = (degrees: number): Point => {
    const angle = (direction * degrees * Math.PI) / 180
    const along = Math.cos(angle)
    const across = Math.sin(angle) * ratio
    return { x: centre.x + along * axis.x - across * axis.y, y: centre.y + along * axis.y + across * axis.x }
  }
  const rx = Math.hypot(axis.x, axis.y)
  const rotation = (Math.atan2(axis.y, axis.x) * 180) / Math.PI
  const arc: ArcShape = { rx, ry: rx * ratio, rotation, large: 0, sweep: direction > 0 ? 1 : 0 }
  const middle = at((from + to) / 2)
  return [
    { points: [at(from), middle], arc },
    { points: [middle, at(to)], arc },
  ]
}
