import { createMatrix, mapPoint, rotationAbout, type Bounds, type Matrix2D, type Point } from '@/geometry'
import type { TextStyle } from './types'

/** Lines that would lie at the centre of the curve stay this far from it. */
const MIN_RADIUS = 0.01

/** The circle along which a line of text runs. */
class CurvePath {
  /** The centre. */
  readonly c: Point
  readonly radius: number
  private readonly turn: number

  /**
   * `anchor` lies on the circle, right above or below its centre. A negative radius bends the text upwards at its ends.
   */
  constructor(
    private readonly anchor: Point,
    signedRadius: number,
    offset = 0,
  ) {
    const radius = Math.abs(signedRadius) + offset
    this.turn = signedRadius < 0 ? -1 : 1
    this.radius = Math.abs(radius) < MIN_RADIUS ? MIN_RADIUS : radius
    this.c = { x: anchor.x, y: anchor.y + this.turn * this.radius }
  }

  /**
   * Places a glyph so that its point `p` comes to lie on the circle, as far along it as `x` is on the straight line.
   */
  getTransformAt(x: number, p: Point): Matrix2D {
    const angle = (this.turn * (x - this.anchor.x)) / this.radius
    const { x: px, y: py } = mapPoint(rotationAbout(this.c, angle), this.anchor.x, this.anchor.y)
    const cos = Math.cos(angle)
    const sin = Math.sin(angle)
    return createMatrix(cos, sin, -sin, cos, px - cos * p.x + sin * p.y, py - sin * p.x - cos * p.y)
  }
}

export interface TextCurve {
  /** 1 or -1; 0 for a straight text. */
  curveDir: number
  /** Point from which the handle starts. */
  curveAnchor: Point
  /** Signed like the direction. */
  curveRadius?: number
  /** The height of the glyphs' points that lie on the circles. */
  glyphOffsetY?: number
  linePaths?: CurvePath[]
  /** The circle through the anchor. */
  handlePath?: CurvePath
}

/** The radius of the circle that is level at the origin and passes through the point. */
const calcCurveRadiusByHandle = ({ x, y }: Point): number => (x * x + y * y) / (2 * Math.abs(y))

interface CurveOptions {
  style: Pick<TextStyle, 'align' | 'curveX' | 'curveY'>
  /** The bounds of the straight text. */
  bounds: Bounds
  /** The baselines of the straight text. */
  baselines: readonly number[]
  capHeight: number
}

/**
 * Bends the lines along circles with one centre. At the anchor each keeps the height that it has in the straight text.
 */
export function createTextCurve({ style, bounds, baselines, capHeight }: CurveOptions): TextCurve {
  const { align, curveX, curveY } = style
  const share = align === 'center' ? 0.5 : align === 'right' ? 1 : 0
  const curveAnchor = {
    x: bounds.minX + (bounds.maxX - bounds.minX) * share,
    y: (bounds.minY + bounds.maxY) / 2,
  }
  const curveDir = Math.sign(curveY)
  if (!curveDir) return { curveDir: 0, curveAnchor }
  const curveRadius = curveDir * calcCurveRadiusByHandle({ x: curveX, y: curveY })
  // Letters stand on the circle, or hang from it.
  const glyphOffsetY = curveDir > 0 ? 0 : -capHeight
  return {
    curveDir,
    curveAnchor,
    curveRadius,
    glyphOffsetY,
    linePaths: baselines.map((baseline) => {
      const y = baseline + glyphOffsetY
      return new CurvePath({ x: curveAnchor.x, y }, curveRadius, -curveDir * (y - curveAnchor.y))
    }),
    handlePath: new CurvePath(curveAnchor, curveRadius),
  }
}
