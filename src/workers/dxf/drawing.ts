import DxfParser from 'dxf-parser'
import type { Point } from '@/geometry/points'
import { readHatch, type Group, type HatchEdge } from './hatch'

interface Vertex extends Point {
  bulge?: number
  /** A point of the frame that a curve was fitted to, not of the curve. */
  splineControlPoint?: boolean
}

interface EntityBase {
  layer?: string
  /** 24-bit number. */
  color?: number
  lineType?: string
}
interface Closable {
  closed?: boolean
  shape?: boolean
}
interface Turn {
  center: Point
  /** Radians. */
  startAngle: number
  endAngle: number
  /** -1 when the drawing is seen from behind. */
  extrusionDirectionZ?: number
}

export type Line = EntityBase & { type: 'LINE'; vertices: Point[] }
export type Polyline = EntityBase & Closable & { type: 'LWPOLYLINE' | 'POLYLINE'; vertices: Vertex[] }
export type Arc = EntityBase & Turn & { type: 'ARC'; radius: number }
export type Circle = EntityBase & { type: 'CIRCLE'; center: Point; radius: number; directionZ?: number }
export type Ellipse = EntityBase & Turn & { type: 'ELLIPSE'; majorAxisEndPoint: Point; axisRatio: number }
export type Spline = EntityBase &
  Closable & { type: 'SPLINE'; controlPoints?: Point[]; knotValues?: number[]; degreeOfSplineCurve: number }
export type Solid = EntityBase & { type: 'SOLID'; points: Point[] }
export type Hatch = EntityBase & { type: 'HATCH'; paths: HatchEdge[][] }
export type Insert = EntityBase & {
  type: 'INSERT'
  name: string
  position?: Point
  /** Degrees. */
  rotation?: number
  xScale?: number
  yScale?: number
}
export type Entity = Line | Polyline | Arc | Circle | Ellipse | Spline | Solid | Hatch | Insert

export interface Block {
  entities?: Entity[]
  /** The place in the block that comes to lie on the insertion point. */
  position?: Point
}

export interface Drawing {
  header?: Record<string, unknown>
  tables?: {
    lineType?: { lineTypes?: Record<string, { pattern?: number[] }> }
    layer?: { layers?: Record<string, { color?: number }> }
  }
  blocks?: Record<string, Block>
  entities?: Entity[]
}

interface Scanner {
  next(): Group
  rewind(groups: number): void
}
interface EntityHandler {
  ForEntityName: string
  parseEntity(scanner: Scanner, first: Group): object
}

/** Reads a drawing's text. Throws when it is none. */
export function readDrawing(text: string): Drawing {
  const parser = new DxfParser()
  const handlers = parser['_entityHandlers'] as Record<string, EntityHandler>
  const { CIRCLE, ELLIPSE, POINT } = handlers
  const normal = (groups: Group[]) => groups.find(({ code }) => code === 230)?.value
  handlers.CIRCLE = extend(CIRCLE, (groups) => ({ directionZ: normal(groups) }))
  handlers.ELLIPSE = extend(ELLIPSE, (groups) => ({ extrusionDirectionZ: normal(groups) }))
  // The parser knows no hatches; what all entities have in common it reads as for a point.
  handlers.HATCH = extend(POINT, (groups) => ({ paths: readHatch(groups) }))
  return (parser.parseSync(text) ?? {}) as unknown as Drawing
}

/** Lets a handler read an entity, and adds what it leaves out. */
function extend(handler: EntityHandler, read: (groups: Group[]) => object): EntityHandler {
  return {
    ...handler,
    parseEntity(scanner, first) {
      const groups: Group[] = []
      for (let group = scanner.next(); group.code !== 0; group = scanner.next()) groups.push(group)
      scanner.rewind(groups.length + 1)
      return { ...handler.parseEntity(scanner, first), ...read(groups) }
    },
  }
}
