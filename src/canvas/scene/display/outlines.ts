import { PathData, segmentCommand, type AnchorNode, type Point } from '@/geometry'

// The outlines of the simple shapes, each from the display's own origin: live displays and records share them.

export function rectOutline(width: number, height: number, radius = 0): PathData {
  const outline = new PathData()
  return radius ? outline.roundRect(0, 0, width, height, radius) : outline.rect(0, 0, width, height)
}

/** The outline of an ellipse around a centre; without one it starts at the origin. */
export const ellipseOutline = (
  width: number,
  height: number,
  { x, y }: Point = { x: width / 2, y: height / 2 },
): PathData => new PathData().ellipse(x, y, width / 2, height / 2).closePath()

export const lineOutline = ({ x, y }: Point): PathData => new PathData().moveTo(0, 0).lineTo(x, y)

export function polygonOutline(flat: readonly number[], isClosePath: boolean): PathData {
  const outline = new PathData()
  for (let i = 0; i + 1 < flat.length; i += 2) {
    if (i === 0) outline.moveTo(flat[0], flat[1])
    else outline.lineTo(flat[i], flat[i + 1])
  }
  return isClosePath ? outline.closePath() : outline
}

/** A pen's way back to its start is a segment of its own, with the handles of both ends. */
export function penOutline(
  points: readonly Point[],
  controlPoints: Readonly<Record<number, Point[]>>,
  isClosePath: boolean,
): PathData {
  const anchors = points.map((position, i): AnchorNode => ({ position, controlPoints: controlPoints[i] }))
  const outline = new PathData()
  anchors.forEach(({ position }, i) => {
    if (i === 0) outline.moveTo(position.x, position.y)
    else outline.addCommand(segmentCommand(anchors[i - 1], anchors[i]))
  })
  return isClosePath && anchors.length > 1
    ? outline.addCommand(segmentCommand(anchors[anchors.length - 1], anchors[0]))
    : outline
}
