import type { Point } from '../points'
import type { PathCommand } from './commands'
import { PathData } from './path-data'
import { PathStringBuilder, type PathStringOptions } from './path-string'

export type AnchorPointType = 'STRAIGHT' | 'NO_MIRRORING' | 'MIRROR_ANGLE' | 'MIRROR_ANGLE_AND_LENGTH'

export interface AnchorNode {
  position: Point
  /** The incoming and the outgoing handle; either may be missing. */
  controlPoints?: (Point | null | undefined)[]
  cpType?: AnchorPointType
}

const isSame = (p: Point, q: Point): boolean => p.x === q.x && p.y === q.y

/** The command for the way between two anchors; whatever draws or stores a segment asks here. */
export function segmentCommand(from: AnchorNode, to: AnchorNode): PathCommand {
  const { x, y } = to.position
  const outgoing = from.controlPoints?.[1]
  const incoming = to.controlPoints?.[0]
  // A handle on its own anchor does not bend anything.
  const isBent = (outgoing && !isSame(outgoing, from.position)) || (incoming && !isSame(incoming, to.position))
  if (!isBent) return { type: 'L', values: [x, y] }
  if (outgoing && incoming) return { type: 'C', values: [outgoing.x, outgoing.y, incoming.x, incoming.y, x, y] }
  const control = (outgoing ?? incoming)!
  return { type: 'Q', values: [control.x, control.y, x, y] }
}

/** Type of an anchor, judged from the places of its handles. */
export function classifyAnchor({ position: p, controlPoints = [] }: AnchorNode): AnchorPointType {
  const handles = controlPoints.filter((handle) => handle && !isSame(handle, p)) as Point[]
  if (handles.length === 0) return 'STRAIGHT'
  if (handles.length === 1) return 'NO_MIRRORING'
  const ux = handles[0].x - p.x
  const uy = handles[0].y - p.y
  const vx = handles[1].x - p.x
  const vy = handles[1].y - p.y
  const u = Math.hypot(ux, uy)
  const v = Math.hypot(vx, vy)
  // Stored numbers are rounded, so about half a degree and one hundredth of the length pass as equal.
  const isOpposite = ux * vx + uy * vy < 0 && Math.abs(ux * vy - uy * vx) < 0.01 * u * v
  if (!isOpposite) return 'NO_MIRRORING'
  return Math.abs(u - v) < 0.01 * Math.max(u, v) ? 'MIRROR_ANGLE_AND_LENGTH' : 'MIRROR_ANGLE'
}

/** A path as contours of anchors with handles. A closed contour ends with a copy of its first anchor. */
export class PathEditData {
  contours: AnchorNode[][] = []

  getPoints(): AnchorNode[][] {
    return this.contours
  }

  setPoints(contours: unknown): void {
    if (Array.isArray(contours)) this.contours = contours
  }

  fromPathData(path: PathData): this {
    this.contours = []
    for (const contour of path.iterateContours({ unArc: true })) {
      const anchors = readAnchors(contour)
      if (anchors.length > 1) this.contours.push(anchors)
    }
    return this
  }

  *generateCommands(): Generator<PathCommand> {
    for (const anchors of this.contours) {
      if (anchors.length === 0) continue
      const first = anchors[0].position
      yield { type: 'M', values: [first.x, first.y] }
      for (let i = 1; i < anchors.length; i++) yield segmentCommand(anchors[i - 1], anchors[i])
      if (anchors.length > 1 && isSame(first, anchors[anchors.length - 1].position)) yield { type: 'Z' }
    }
  }

  toPathData(): PathData {
    return PathData.fromCommands(this.generateCommands())
  }

  toString(options?: PathStringOptions): string {
    return new PathStringBuilder(options).appendBatch(this.generateCommands()).toString()
  }
}

function readAnchors(contour: readonly PathCommand[]): AnchorNode[] {
  let anchors: AnchorNode[] = []
  const arrive = (x: number, y: number) => anchors.push({ position: { x, y } })
  for (const { type, values: v = [] } of contour) {
    const last = anchors.at(-1)
    if (type === 'M') anchors = []
    if (type === 'M' || type === 'L') arrive(v[0], v[1])
    else if (type === 'Z') {
      if (last && !isSame(last.position, anchors[0].position)) arrive(anchors[0].position.x, anchors[0].position.y)
    } else if (last) {
      // The same curve, written with two control points: with one handle a side nothing is guessed later.
      const n = type === 'Q' ? raiseQuadratic(last.position, v) : v
      last.controlPoints = [last.controlPoints?.[0], { x: n[0], y: n[1] }]
      arrive(n[4], n[5])
      anchors.at(-1)!.controlPoints = [
        { x: n[2], y: n[3] },
        { x: n[4], y: n[5] },
      ]
    }
  }
  for (const anchor of anchors) if (anchor.controlPoints) anchor.cpType = classifyAnchor(anchor)
  joinEnds(anchors)
  return anchors
}

const raiseQuadratic = ({ x: x0, y: y0 }: Point, [cx, cy, x, y]: readonly number[]): number[] => [
  x0 + ((cx - x0) * 2) / 3,
  y0 + ((cy - y0) * 2) / 3,
  x + ((cx - x) * 2) / 3,
  y + ((cy - y) * 2) / 3,
  x,
  y,
]

/** Gives the first and the last anchor of a closed contour the same handles: they are one. */
function joinEnds(anchors: AnchorNode[]): void {
  const first = anchors[0]
  const last = anchors[anchors.length - 1]
  if (anchors.length < 2 || !isSame(first.position, last.position)) return
  if (last.controlPoints) {
    first.controlPoints = [last.controlPoints[0], first.controlPoints?.[1] ?? { ...first.position }]
    first.cpType = classifyAnchor(first)
  }
  anchors[anchors.length - 1] = structuredClone(first)
}
