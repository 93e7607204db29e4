import { Clipper, ClipperD, ClipType, EndType, FillRule, JoinType } from 'clipper2-ts'
import { addPointToBounds, boundsContainPoint, emptyBounds, type Bounds } from '@/geometry/bounds'
import { Path } from '@/geometry/path/shape'
import { flattenPoints, pointsCoincide, type Point } from '@/geometry/points'

const DIGITS = 4
/** Millimetres: a line along the region's edge is seen as well. */
const MARGIN = 0.01

export interface Outline {
  /** The contours in millimetres. */
  contours: Point[][]
  fillRule?: 'nonzero' | 'evenodd'
}

export interface Region {
  area: Point[][]
  /** The area with its margin. */
  reach: Point[][]
  /** The region itself when it is an upright rectangle. */
  frame?: Bounds
}

const ruleOf = ({ fillRule }: Outline) => (fillRule === 'evenodd' ? FillRule.EvenOdd : FillRule.NonZero)

const boundsOf = (contours: Point[][]): Bounds =>
  contours.flat().reduce((bounds, { x, y }) => addPointToBounds(bounds, x, y), emptyBounds())

/** The outline of what the shapes cover together. */
export const uniteShapes = (shapes: Outline[]): Point[][] =>
  Clipper.unionD(
    shapes.flatMap((shape) => Clipper.unionD(shape.contours, ruleOf(shape))),
    FillRule.NonZero,
  )

export function createRegion(shapes: Outline[]): Region {
  const area = uniteShapes(shapes)
  const reach = Clipper.inflatePathsD(area, MARGIN, JoinType.Miter, EndType.Polygon, 2, DIGITS)
  const frame = boundsOf(reach)
  const isFrame =
    reach.length === 1 &&
    reach[0].length === 4 &&
    reach[0].every(({ x, y }) => (x === frame.minX || x === frame.maxX) && (y === frame.minY || y === frame.maxY))
  return { area, reach, frame: isFrame ? frame : undefined }
}

/** The part of an area, or of its lines alone, that a region leaves. Nothing when it leaves all. */
export function clipOutline(outline: Outline, region: Region, isArea: boolean): Point[][] | undefined {
  const { contours } = outline
  const { frame } = region
  if (frame && contours.every((contour) => contour.every((point) => boundsContainPoint(frame, point, 0))))
    return undefined
  if (isArea) {
    const rest = Clipper.booleanOpD(ClipType.Difference, contours, region.reach, ruleOf(outline), DIGITS)
    return rest.length
      ? Clipper.booleanOpD(ClipType.Intersection, contours, region.area, ruleOf(outline), DIGITS)
      : undefined
  }
  if (!clipLines(ClipType.Difference, contours, region).length) return undefined
  return clipLines(
    ClipType.Intersection,
    contours.map((contour) => fromOutside(contour, region)),
    region,
  )
}

function clipLines(type: ClipType, lines: Point[][], { reach }: Region): Point[][] {
  const clipper = new ClipperD(DIGITS)
  clipper.addOpenSubjectPaths(lines)
  clipper.addClipPaths(reach)
  const left: Point[][] = []
  clipper.execute(type, FillRule.NonZero, [], left)
  return left
}

/** A closed line that began within the region would fall into two pieces there. */
function fromOutside(line: Point[], { reach }: Region): Point[] {
  const [first] = line
  const last = line[line.length - 1]
  if (!pointsCoincide(first.x, first.y, last.x, last.y)) return line
  const area = new Path(reach.map(flattenPoints), 'evenodd')
  const start = line.findIndex(({ x, y }) => !area.contains(x, y))
  return start > 0 ? [...line.slice(start), ...line.slice(1, start + 1)] : line
}
