import type { Matrix2D } from '../matrix'

const TURN = 2 * Math.PI

export interface CenterArc {
  cx: number
  cy: number
  /** Enlarged where the given radii could not reach both end points. */
  rx: number
  ry: number
  startAngle: number
  endAngle: number
  xAxisRotation: number
  anticlockwise: boolean
}

/** An SVG arc by its centre; angles in radians, `anticlockwise` the opposite of the sweep flag. */
export function arcEndpointToCenter(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  rx: number,
  ry: number,
  xAxisRotation = 0,
  anticlockwise = false,
  largeArc = false,
): CenterArc {
  const cos = Math.cos(xAxisRotation)
  const sin = Math.sin(xAxisRotation)
  // The start point in a frame that lies on the chord's middle and along the ellipse's axes.
  const px = (cos * (x1 - x2) + sin * (y1 - y2)) / 2
  const py = (cos * (y1 - y2) - sin * (x1 - x2)) / 2
  rx = Math.abs(rx)
  ry = Math.abs(ry)
  const reach = (px / rx) ** 2 + (py / ry) ** 2
  if (reach > 1) {
    rx *= Math.sqrt(reach)
    ry *= Math.sqrt(reach)
  }
  const side = anticlockwise === largeArc ? 1 : -1
  const coefficient = side * Math.sqrt(Math.max(0, 1 / reach - 1))
  const qx = (coefficient * rx * py) / ry
  const qy = (-coefficient * ry * px) / rx
  const startAngle = Math.atan2((py - qy) / ry, (px - qx) / rx)
  let endAngle = Math.atan2((-py - qy) / ry, (-px - qx) / rx)
  if (anticlockwise && endAngle > startAngle) endAngle -= TURN
  if (!anticlockwise && startAngle > endAngle) endAngle += TURN
  return {
    cx: cos * qx - sin * qy + (x1 + x2) / 2,
    cy: sin * qx + cos * qy + (y1 + y2) / 2,
    rx,
    ry,
    startAngle,
    endAngle,
    xAxisRotation,
    anticlockwise,
  }
}

/** Arcs without a radius or without a way are drawn as a line. */
const isLineArc = (x1: number, y1: number, x2: number, y2: number, rx: number, ry: number): boolean =>
  !rx || !ry || (x1 === x2 && y1 === y2)

/** The arc of a stored "A" command (rotation in degrees, flags 0 or 1); nothing where a line stands for it. */
export function arcOfCommand(x1: number, y1: number, values: readonly number[]): CenterArc | undefined {
  const [rx, ry, rotation, largeArc, sweep, x2, y2] = values
  if (isLineArc(x1, y1, x2, y2, rx, ry)) return undefined
  return arcEndpointToCenter(x1, y1, x2, y2, rx, ry, (rotation * Math.PI) / 180, !sweep, !!largeArc)
}

/** Cubic curves for an "A" command, six numbers a curve, none longer than a quarter turn; empty where a line serves. */
export function arcToCubics(x1: number, y1: number, values: readonly number[], out: number[] = []): number[] {
  const arc = arcOfCommand(x1, y1, values)
  if (!arc) return out
  const { cx, cy, rx, ry, startAngle, endAngle, xAxisRotation } = arc
  const cos = Math.cos(xAxisRotation)
  const sin = Math.sin(xAxisRotation)
  const count = Math.max(1, Math.ceil(Math.abs(endAngle - startAngle) / (Math.PI / 2) - 1e-9))
  const step = (endAngle - startAngle) / count
  const reach = (4 / 3) * Math.tan(step / 4)
  const add = (x: number, y: number) => out.push(cx + cos * rx * x - sin * ry * y, cy + sin * rx * x + cos * ry * y)
  for (let i = 0; i < count; i++) {
    const from = startAngle + i * step
    const to = from + step
    add(Math.cos(from) - reach * Math.sin(from), Math.sin(from) + reach * Math.cos(from))
    add(Math.cos(to) + reach * Math.sin(to), Math.sin(to) - reach * Math.cos(to))
    if (i < count - 1) add(Math.cos(to), Math.sin(to))
    else out.push(values[5], values[6])
  }
  return out
}

/** The numbers of an "A" command mapped by a matrix; the image of an ellipse is an ellipse. */
export function transformArc(values: readonly number[], m: Matrix2D): number[] {
  const [rx, ry, rotation, largeArc, sweep, x, y] = values
  const angle = (rotation * Math.PI) / 180
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  // The half axes of the image, then their singular value decomposition.
  const ux = rx * (m.a * cos + m.c * sin)
  const uy = rx * (m.b * cos + m.d * sin)
  const vx = ry * (m.c * cos - m.a * sin)
  const vy = ry * (m.d * cos - m.b * sin)
  const q = Math.hypot(ux + vy, uy - vx) / 2
  const r = Math.hypot(ux - vy, uy + vx) / 2
  const isCircle = r <= 1e-12 * q || q <= 1e-12 * r
  const turned = isCircle ? 0 : ((Math.atan2(uy + vx, ux - vy) + Math.atan2(uy - vx, ux + vy)) * 90) / Math.PI
  // An upright ellipse stays one: its long axis may be either radius.
  const quarters = Math.round(turned / 90)
  const radii = [q + r, Math.abs(q - r)]
  if (quarters % 2 !== 0) radii.reverse()
  const isMirrored = m.a * m.d - m.b * m.c < 0
  return [
    ...radii,
    turned - quarters * 90,
    largeArc,
    isMirrored ? 1 - sweep : sweep,
    m.a * x + m.c * y + m.tx,
    m.b * x + m.d * y + m.ty,
  ]
}

/** Length of an elliptic arc by a midpoint sum. */
export function calculateArcLength(rx: number, ry: number, start: number, sweep: number, step = 0.05): number {
  const direction = Math.sign(sweep)
  let length = 0
  for (let done = 0; done < Math.abs(sweep); done += step) {
    const width = Math.min(step, Math.abs(sweep) - done)
    const angle = start + direction * (done + width / 2)
    length += width * Math.hypot(rx * Math.sin(angle), ry * Math.cos(angle))
  }
  return length
}
