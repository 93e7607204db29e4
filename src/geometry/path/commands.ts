/** The letters that a path stores; all coordinates are absolute. */
export type PathCommandType = 'M' | 'L' | 'Q' | 'C' | 'A' | 'Z'

export interface PathCommand {
  /** One of `PathCommandType` in a stored path; parsed text may bring any letter of the SVG grammar. */
  type: string
  /** The numbers in SVG order; may be absent for "Z". */
  values?: readonly number[]
}

/** State of a walk that the sink fed by it may read. */
export interface PathWalk {
  /** Start of the segment. */
  readonly fromX: number
  readonly fromY: number
  /** Start of the contour. */
  readonly startX: number
  readonly startY: number
  readonly contourIndex: number
}

/** Anything that a path can be drawn into. */
export interface PathSink {
  moveTo(x: number, y: number, walk: PathWalk): unknown
  lineTo(x: number, y: number, walk: PathWalk): unknown
  quadraticCurveTo(cx: number, cy: number, x: number, y: number, walk: PathWalk): unknown
  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number, walk: PathWalk): unknown
  /** Hears of arcs in walks that leave them as they are. The rotation is in degrees, the flags are 0 or 1. */
  ellipticalArcTo?(
    rx: number,
    ry: number,
    rotation: number,
    largeArc: number,
    sweep: number,
    x: number,
    y: number,
    walk: PathWalk,
  ): unknown
  closePath(walk: PathWalk): unknown
}
