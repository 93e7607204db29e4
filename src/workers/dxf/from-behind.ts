import type { Point } from '@/geometry/points'
import type { HatchEdge } from './hatch'

/** What either reader knows of an entity that lies in a plane of its own. */
interface FlatEntity {
  type: string
  x?: number
  center?: Point
  points?: Point[]
  vertices?: (Point & { bulge?: number })[]
  paths?: HatchEdge[][]
  startAngle?: number
  endAngle?: number
}

const TURN = 2 * Math.PI

const flip = <T extends Point>(point: T): T => ({ ...point, x: -point.x })

const flipEdge = (edge: HatchEdge): HatchEdge => {
  if ('controlPoints' in edge) return { ...edge, controlPoints: edge.controlPoints.map(flip) }
  const { points, arc } = edge
  return {
    points: [flip(points[0]), flip(points[1])],
    arc: arc && { ...arc, rotation: -arc.rotation, sweep: arc.sweep ? 0 : 1 },
  }
}

/**
 * Turns a mirrored entity, which is stored as seen from behind, to the front. Lines and splines are always stored as
 * they lie; of an ellipse only the angles are not.
 */
export function turnToFront<T extends FlatEntity>(entity: T): T {
  const { type, x = 0, center, points = [], vertices = [], paths = [], startAngle = 0, endAngle = TURN } = entity
  switch (type) {
    case 'ELLIPSE':
      return Object.assign(entity, { startAngle: TURN - endAngle, endAngle: TURN - startAngle })
    case 'ARC':
    case 'CIRCLE': {
      const place = center ? { center: flip(center) } : { x: -x }
      return Object.assign(entity, place, { startAngle: Math.PI - endAngle, endAngle: Math.PI - startAngle })
    }
    case 'SOLID':
      return Object.assign(entity, { points: points.map(flip) })
    case 'LWPOLYLINE':
    case 'POLYLINE':
      return Object.assign(entity, {
        vertices: vertices.map((vertex) => ({ ...flip(vertex), bulge: -(vertex.bulge ?? 0) })),
      })
    case 'HATCH':
      return Object.assign(entity, { paths: paths.map((edges) => edges.map(flipEdge)) })
    default:
      return entity
  }
}
