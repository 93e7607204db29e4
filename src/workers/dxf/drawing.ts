import DxfParser from 'dxf-parser'
import type { Point } from '@/geometry/points'
import type { ControlPoint } from './b-spline'
import { turnToFront } from './from-behind'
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
  lineTypeScale?: number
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
}

export type Line = EntityBase & { type: 'LINE'; vertices: Point[] }
export type Polyline = EntityBase & Closable & { type: 'LWPOLYLINE' | 'POLYLINE'; vertices: Vertex[] }
export type Arc = EntityBase & Turn & { type: 'ARC'; radius: number }
export type Circle = EntityBase & { type: 'CIRCLE'; center: Point; radius: number }
export type Ellipse = EntityBase & Turn & { type: 'ELLIPSE'; majorAxisEndPoint: Point; axisRatio: number }
export type Spline = EntityBase &
  Closable & { type: 'SPLINE'; controlPoints?: ControlPoint[]; knotValues?: number[]; degreeOfSplineCurve: number }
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
  /** Copies in rows and columns. */
  rowCount?: number
  columnCount?: number
  rowSpacing?: number
  columnSpacing?: number
  /** Placed as seen from behind. */
  isMirrored?: boolean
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
  parseEntity(scanner: Scanner, first: Group): any
}

/** Reads a drawing's text. Throws when it is none. */
export function readDrawing(text: string): Drawing {
  const parser = new DxfParser()
  const handlers = parser['_entityHandlers'] as Record<string, EntityHandler>
  const isFromBehind = (groups: Group[]) => groups.some(({ code, value }) => code === 230 && value < 0)
  // The parser knows no hatches; what all entities have in common it reads as for a point.
  handlers.HATCH = extend(handlers.POINT, (hatch, groups) => ({ ...hatch, paths: readHatch(groups) }))
  handlers.SPLINE = extend(handlers.SPLINE, withWeights)
  handlers.INSERT = extend(handlers.INSERT, (insert, groups) => ({ ...insert, isMirrored: isFromBehind(groups) }))
  for (const type of ['CIRCLE', 'ARC', 'ELLIPSE', 'LWPOLYLINE', 'POLYLINE', 'SOLID', 'HATCH'])
    handlers[type] = extend(handlers[type], (entity, groups) => (isFromBehind(groups) ? turnToFront(entity) : entity))
  return (parser.parseSync(text) ?? {}) as unknown as Drawing
}

function withWeights(spline: Spline, groups: Group[]): Spline {
  const weights = groups.filter(({ code }) => code === 41)
  const controlPoints = spline.controlPoints?.map((point, i) => ({ ...point, weight: weights[i]?.value || 1 }))
  return { ...spline, controlPoints }
}

/** Lets a handler read an entity, and adds what it leaves out. */
function extend(handler: EntityHandler, complete: (entity: any, groups: Group[]) => object): EntityHandler {
  return {
    ...handler,
    parseEntity(scanner, first) {
      const groups: Group[] = []
      for (let group = scanner.next(); group.code !== 0; group = scanner.next()) groups.push(group)
      scanner.rewind(groups.length + 1)
      return complete(handler.parseEntity(scanner, first), groups)
    },
  }
}
