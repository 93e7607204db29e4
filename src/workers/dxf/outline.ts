import { createMatrix } from '@/geometry/matrix'
import { PathData } from '@/geometry/path/path-data'
import { addPoints, pointDistance, pointLength, scalePoint } from '@/geometry/points'
import { drawCorners, drawTurn, type Corner } from './contours'
import { drawPieces, piecesThrough, splinePieces } from './curves'
import { hatchOutline } from './hatch'
import type { DxfRecord } from './records'

const CLOSED = 1
const CLOSED_LINES = 2
/** A point of the frame that a curve was fitted to, not of the curve. */
const FRAME_POINT = 16
/** Straight lines in place of a piece of a curve, and of curves with many points. */
const STEPS = 20
const FEWER_STEPS = 10
const MANY_POINTS = 40

const inRadians = (degrees: number) => (degrees * Math.PI) / 180

/** Things that lie flat are stored as seen from behind when they are mirrored. */
export const isFromBehind = (entity: DxfRecord): boolean => entity.number(230, 1) < 0
export const MIRROR = createMatrix(-1)

type Draw = (path: PathData, entity: DxfRecord, hasCurves: boolean) => void

/** Drawing functions of the entities that are stored as they lie. */
const DRAW_PLACED: Record<string, Draw> = {
  LINE(path, entity) {
    drawCorners(path, [entity.point(10), entity.point(11)], false)
  },
  ELLIPSE(path, entity) {
    const ratio = isFromBehind(entity) ? -entity.number(40) : entity.number(40)
    const [from, to] = [entity.number(41, 0), entity.number(42, 2 * Math.PI)]
    drawTurn(path, { centre: entity.point(10), axis: entity.point(11), ratio, from, to })
  },
  SPLINE(path, entity, hasCurves) {
    const points = entity.points(10)
    const fitPoints = entity.points(11)
    const isClosed = (entity.number(70, 0) & CLOSED) > 0
    const pieces = points.length
      ? splinePieces({ degree: entity.number(71, 3), knots: entity.numbers(40), points, weights: entity.numbers(41) })
      : piecesThrough(fitPoints, {
          isClosed,
          start: entity.points(12).find(pointLength),
          end: entity.points(13).find(pointLength),
        })
    if (!pieces.length) return
    path.moveTo(pieces[0][0].x, pieces[0][0].y)
    drawPieces(path, pieces, hasCurves ? undefined : points.length < MANY_POINTS ? STEPS : FEWER_STEPS)
    if (isClosed) path.closePath()
  },
  /** Lines side by side, such as the two of a wall. */
  MLINE(path, entity) {
    const corners = entity.points(11)
    const ways = entity.points(13)
    if (ways.length < corners.length) return
    // For each line at each corner, the first of its numbers tells how far it lies off, along the corner's way.
    const distances = entity.groups.flatMap(({ value }, i) =>
      entity.groups[i - 1]?.code === 74 ? [parseFloat(value)] : [],
    )
    const count = distances.length / corners.length
    for (let line = 0; line < count; line++) {
      const places = corners.map((corner, i) => addPoints(corner, scalePoint(ways[i], distances[i * count + line])))
      drawCorners(path, places, (entity.number(71, 0) & CLOSED_LINES) > 0)
    }
  },
}

const drawHatch: Draw = (path, { groups }) => {
  path.addCommands(hatchOutline(groups).commands)
}

function drawTriangles(path: PathData, entity: DxfRecord): void {
  const [a, b, c, d] = [10, 11, 12, 13].map((code) => entity.point(code))
  // The third corner lies opposite the second; a single triangle has it twice, or no fourth one.
  const hasFour = pointDistance(c, d) > 0
  drawCorners(path, hasFour ? [a, b, d, c] : [a, b, c], true)
}

const DRAW_FLAT: Record<string, Draw> = {
  ARC(path, entity) {
    const axis = { x: entity.number(40), y: 0 }
    const [from, to] = [50, 51].map((code) => inRadians(entity.number(code)))
    drawTurn(path, { centre: entity.point(10), axis, ratio: 1, from, to })
  },
  CIRCLE(path, entity) {
    drawTurn(path, { centre: entity.point(10), axis: { x: entity.number(40), y: 0 }, ratio: 1, from: 0, to: 0 })
    path.closePath()
  },
  LWPOLYLINE(path, entity) {
    const corners: Corner[] = []
    for (const { code, value } of entity.groups) {
      const number = parseFloat(value)
      const corner = corners.at(-1)
      if (code === 10) corners.push({ x: number, y: NaN })
      else if (code === 20 && corner) corner.y = number
      else if (code === 42 && corner) corner.bulge = number
    }
    drawCorners(path, corners, (entity.number(70, 0) & CLOSED) > 0)
  },
  POLYLINE(path, entity) {
    const corners = entity.corners.filter((corner) => !(corner.number(70, 0) & FRAME_POINT))
    const places = corners.map((corner) => ({ ...corner.point(10), bulge: corner.number(42, 0) }))
    drawCorners(path, places, (entity.number(70, 0) & CLOSED) > 0)
  },
  SOLID: drawTriangles,
  TRACE: drawTriangles,
  HATCH: drawHatch,
  MPOLYGON: drawHatch,
}

/** The lines of an entity in the drawing's units, or nothing of a kind that has none. */
export function outlineOf(entity: DxfRecord, hasCurves: boolean): PathData | undefined {
  const path = new PathData()
  const draw = DRAW_PLACED[entity.type]
  if (draw) {
    draw(path, entity, hasCurves)
    return path
  }
  const drawFlat = DRAW_FLAT[entity.type]
  drawFlat?.(path, entity, hasCurves)
  if (!drawFlat) return undefined
  return isFromBehind(entity) ? path.transform(MIRROR) : path
}
