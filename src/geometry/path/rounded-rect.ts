/** Distance of a quarter circle's control points from the corner, as a share of the radius. */
const CORNER = 1 - 0.5522847498

interface ShapePen {
  moveTo(x: number, y: number): unknown
  lineTo(x: number, y: number): unknown
  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): unknown
  closePath(): unknown
}

/** Draws a rectangle whose radii are cut to half its sides. */
export function drawRoundedRect(
  pen: ShapePen,
  x: number,
  y: number,
  width: number,
  height: number,
  radiusX = 0,
  radiusY = 0,
): void {
  const rx = Math.min(radiusX, width / 2)
  const ry = Math.min(radiusY, height / 2)
  const cx = CORNER * rx
  const cy = CORNER * ry
  const right = x + width
  const bottom = y + height
  pen.moveTo(x + rx, y)
  pen.lineTo(right - rx, y)
  pen.bezierCurveTo(right - cx, y, right, y + cy, right, y + ry)
  pen.lineTo(right, bottom - ry)
  pen.bezierCurveTo(right, bottom - cy, right - cx, bottom, right - rx, bottom)
  pen.lineTo(x + rx, bottom)
  pen.bezierCurveTo(x + cx, bottom, x, bottom - cy, x, bottom - ry)
  pen.lineTo(x, y + ry)
  pen.bezierCurveTo(x, y + cy, x + cx, y, x + rx, y)
  pen.closePath()
}
