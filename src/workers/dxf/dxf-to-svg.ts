import { pointDistance, type Point } from '@/geometry/points'
import { bulgeArc, type ArcShape } from './arc'
import { interpolateBSpline } from './b-spline'
import {
  readDrawing,
  type Arc,
  type Block,
  type Circle,
  type Drawing,
  type Ellipse,
  type Entity,
  type Hatch,
  type Insert,
  type Polyline,
  type Solid,
  type Spline,
} from './drawing'
import type { HatchEdge, SplineEdge } from './hatch'
import { namedUnitSize, workshopUnitSize } from './units'

const WHITE = 0xffffff
const BLACK = '#000000'
const TURN = 2 * Math.PI
const DEGREES = 180 / Math.PI
/** Blocks in blocks beyond this are a drawing at fault. */
const DEEPEST_BLOCK = 32
/** A small file can ask for 30,000 rows and columns. */
export const MOST_COPIES = 100_000

const fixed = (value: number) => value.toFixed(5)
const at = ({ x, y }: Point) => `${fixed(x)} ${fixed(y)}`

export function toRGB(colour: number): string {
  return colour === WHITE ? BLACK : `#${colour.toString(16).padStart(6, '0')}`
}

/** Writes a drawing as an SVG document in millimetres. One conversion each. */
export class DxfToSvgConverter {
  private drawing: Drawing = {}
  /** Names of the blocks that are being drawn, the outermost first. */
  private readonly inside: string[] = []
  /** Entities drawn by blocks. */
  private copies = 0
  private minX = Infinity
  private minY = Infinity
  private maxX = -Infinity
  private maxY = -Infinity

  /** Empty when the text is no drawing. `unit` stands in for the unit that the drawing names. */
  parse(text: string, unit?: string): string {
    try {
      this.drawing = readDrawing(text)
    } catch (error) {
      console.warn('not a drawing:', error)
      return ''
    }
    const { header, entities = [] } = this.drawing
    const f = unit ? namedUnitSize(unit) : header ? workshopUnitSize(header.$INSUNITS) : 1
    const body = entities.map((entity) => this.convertEntity(entity)).join('')
    const isEmpty = this.minX > this.maxX
    const [left, top] = isEmpty ? [0, 0] : [this.minX, this.minY]
    const [width, height] = isEmpty ? [0, 0] : [this.maxX - left, this.maxY - top]
    return (
      '<?xml version="1.0" encoding="UTF-8" standalone="no"?>' +
      `<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="${width * f}mm" height="${height * f}mm">` +
      `<g transform="translate(${-left * f},${-top * f}) scale(${f},-${f})" style="fill:none;">${body}</g></svg>`
    )
  }

  private countCopies(count: number): void {
    this.copies += count
    if (this.copies > MOST_COPIES) throw new Error('The drawing repeats its blocks too often')
  }

  private convertEntity(entity: Entity): string {
    if (this.inside.length) this.countCopies(1)
    switch (entity.type) {
      case 'LINE':
        return entity.vertices.length < 2 ? '' : this.stroke(entity, this.linePath(entity.vertices.slice(0, 2)))
      case 'LWPOLYLINE':
      case 'POLYLINE':
        return this.stroke(entity, this.polylinePath(entity))
      case 'ARC':
        return this.stroke(entity, this.arcPath(entity))
      case 'CIRCLE':
        return this.stroke(entity, this.circlePath(entity))
      case 'SPLINE':
        return this.stroke(entity, this.splinePath(entity))
      case 'ELLIPSE':
        return this.convertEllipse(entity)
      case 'SOLID':
        return `<path style='fill:${this.colourOf(entity)};stroke:none;${this.dashesOf(entity)}' d='${this.solidPath(entity)}'/>`
      case 'HATCH': {
        const d = this.hatchPath(entity)
        return d && `<path fill='${this.colourOf(entity)}' d='${d}'/>`
      }
      case 'INSERT':
        return this.convertInsert(entity)
      default:
        return ''
    }
  }

  private include({ x, y }: Point): void {
    this.minX = Math.min(this.minX, x)
    this.minY = Math.min(this.minY, y)
    this.maxX = Math.max(this.maxX, x)
    this.maxY = Math.max(this.maxY, y)
  }

  // How an entity looks

  private colourOf({ color, layer = '' }: Entity): string {
    const colour = color ?? this.drawing.tables?.layer?.layers?.[layer]?.color
    return colour === undefined ? BLACK : toRGB(colour)
  }

  private dashesOf({ lineType = '', lineTypeScale = 1 }: Entity): string {
    const { header, tables } = this.drawing
    const pattern = tables?.lineType?.lineTypes?.[lineType]?.pattern
    const scale = lineTypeScale * (Number(header?.$LTSCALE) || 1)
    return pattern?.length ? `stroke-dasharray:${pattern.map((part) => Math.abs(part) * scale).join(',')};` : ''
  }

  private strokeStyle(entity: Entity): string {
    return `style='stroke:${this.colourOf(entity)};stroke-width:${fixed(0.5)}px;${this.dashesOf(entity)}'`
  }

  private stroke(entity: Entity, d: string): string {
    return d && `<path ${this.strokeStyle(entity)} d='${d}'/>`
  }

  // What is drawn

  private linePath(points: readonly Point[], isClosed?: boolean): string {
    for (const point of points) this.include(point)
    return points.length
      ? points.map((point, i) => `${i ? 'L' : 'M'} ${at(point)}`).join(' ') + (isClosed ? ' z' : '')
      : ''
  }

  private polylinePath({ vertices, closed, shape }: Polyline): string {
    const corners = vertices.filter(({ splineControlPoint }) => !splineControlPoint)
    const isClosed = closed || shape
    for (const corner of corners) this.include(corner)
    let d = ''
    corners.forEach((corner, i) => {
      const before = corners[i - 1]
      if (before?.bulge) d += ` ${arcTo(bulgeArc(before, corner, before.bulge), corner)}`
      else d += `${i ? ' L' : 'M'} ${at(corner)}`
    })
    const [first] = corners
    const last = corners[corners.length - 1]
    if (isClosed && last?.bulge) d += ` ${arcTo(bulgeArc(last, first, last.bulge), first)}`
    return isClosed && d ? `${d} z` : d
  }

  private arcPath({ center, radius, startAngle, endAngle }: Arc): string {
    const place = (angle: number) => ({
      x: center.x + radius * Math.cos(angle),
      y: center.y + radius * Math.sin(angle),
    })
    const length = (((endAngle - startAngle) % TURN) + TURN) % TURN
    // An arc that ends where it begins is a whole circle; a single arc command would draw nothing.
    if (length < 1e-9) return this.circlePath({ center, radius })
    const start = place(startAngle)
    const end = place(endAngle)
    this.include(start)
    this.include(end)
    const large = length > Math.PI ? 1 : 0
    return `M ${at(start)} ${arcTo({ rx: radius, ry: radius, rotation: 0, large, sweep: 1 }, end)}`
  }

  private circlePath({ center, radius: r }: Pick<Circle, 'center' | 'radius'>): string {
    this.include(center)
    return `M${center.x - r} ${center.y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`
  }

  private splinePath({ controlPoints = [], knotValues = [], degreeOfSplineCurve, closed, shape }: Spline): string {
    const samples = controlPoints.length < 40 ? 20 : 10
    return this.linePath(interpolateBSpline(controlPoints, degreeOfSplineCurve, knotValues, samples), closed || shape)
  }

  private convertEllipse(ellipse: Ellipse): string {
    const { center, majorAxisEndPoint: axis, axisRatio, startAngle = 0, endAngle = TURN } = ellipse
    const rx = pointDistance(axis, { x: 0, y: 0 })
    const ry = axisRatio * rx
    const turn = Math.atan2(axis.y, axis.x)
    const style = this.strokeStyle(ellipse)
    const { x, y } = center
    if (Math.abs(startAngle - endAngle) < 1e-9 || Math.abs(startAngle - endAngle + TURN) < 1e-9) {
      const half = (end: number) => `A${rx},${ry} 0,1,1 ${end},${y}`
      const d = `M${x - rx},${y}${half(x + rx)}${half(x - rx)}`
      return `<g transform="rotate(${turn * DEGREES} ${x}, ${y})"><path ${style} d="${d}"/></g>`
    }
    const place = (angle: number) => {
      const along = rx * Math.cos(angle)
      const across = ry * Math.sin(angle)
      const dx = along * Math.cos(turn) - across * Math.sin(turn)
      const dy = across * Math.cos(turn) + along * Math.sin(turn)
      return `${x + dx} ${y + dy}`
    }
    const length = (endAngle < startAngle ? endAngle + TURN : endAngle) - startAngle
    const large = length < Math.PI ? 0 : 1
    const d = `M ${place(startAngle)} A ${rx} ${ry} ${turn * DEGREES} ${large} 1 ${place(endAngle)}`
    return `<path ${style} d="${d}"/>`
  }

  private solidPath({ points }: Solid): string {
    if (points.length !== 4) return ''
    for (const point of points) this.include(point)
    const [a, b, c, d] = points.map(at)
    return `M ${a} L ${b} L ${c} Z M ${b} L ${c} L ${d} Z`
  }

  private hatchPath({ paths }: Hatch): string {
    const parts: string[] = []
    for (const edges of paths) {
      let end = ''
      const moveTo = (point: Point) => {
        if (at(point) !== end) parts.push(`M${at(point)}`)
      }
      for (const edge of edges) {
        const points = 'points' in edge ? edge.points : splineEdgePoints(edge)
        if (!points.length) continue
        moveTo(points[0])
        parts.push(...this.hatchEdge(edge, points))
        end = at(points[points.length - 1])
      }
    }
    return parts.join(' ')
  }

  private hatchEdge(edge: HatchEdge, points: readonly Point[]): string[] {
    if ('controlPoints' in edge && isBezier(edge)) {
      const curves: string[] = []
      for (let i = 1; i < points.length; i += 3)
        curves.push(
          `C${points
            .slice(i, i + 3)
            .map(at)
            .join(' ')}`,
        )
      return curves
    }
    for (const point of points) this.include(point)
    if ('points' in edge && edge.arc) return [arcTo(edge.arc, points[1])]
    return points.slice(1).map((point) => `L${at(point)}`)
  }

  private convertInsert(insert: Insert): string {
    const { name, rowCount, columnCount } = insert
    const block = this.drawing.blocks?.[name]
    if (!block || this.inside.includes(name) || this.inside.length >= DEEPEST_BLOCK) {
      console.warn(`block ${name} is ${block ? 'part of itself' : 'missing'}`)
      return ''
    }
    const before = this.copies
    this.inside.push(name)
    const body = (block.entities ?? []).map((entity) => this.convertEntity(entity)).join('')
    this.inside.pop()
    if (!body) return ''
    const rows = Math.max(1, rowCount || 1)
    const columns = Math.max(1, columnCount || 1)
    this.countCopies((this.copies - before) * (rows * columns - 1))
    let copies = ''
    for (let row = 0; row < rows; row++)
      for (let column = 0; column < columns; column++)
        copies += `<g transform="${placeOf(insert, block, row, column)}">${body}</g>`
    return copies
  }
}

/** The distances between copies turn with the block, but don't grow with it. */
function placeOf(insert: Insert, { position: base }: Block, row: number, column: number): string {
  const { position, rotation, xScale, yScale, rowSpacing = 0, columnSpacing = 0, isMirrored } = insert
  const steps = isMirrored ? ['scale(-1,1)'] : []
  if (position) steps.push(`translate(${fixed(position.x)}, ${fixed(position.y)})`)
  if (rotation) steps.push(`rotate(${rotation},0,0)`)
  if (row || column) steps.push(`translate(${column * columnSpacing},${row * rowSpacing})`)
  if (xScale || yScale) steps.push(`scale(${xScale || 1},${yScale || 1})`)
  if (base?.x || base?.y) steps.push(`translate(${-base.x},${-base.y})`)
  return steps.join(' ')
}

const arcTo = ({ rx, ry, rotation, large, sweep }: ArcShape, end: Point) =>
  `A ${fixed(rx)} ${fixed(ry)} ${fixed(rotation)} ${large} ${sweep} ${at(end)}`

/** Whether the control points are those of cubic curves, one after the other. */
function isBezier({ controlPoints, knotValues, degree }: SplineEdge): boolean {
  if (degree !== 3 || (controlPoints.length - 1) % 3 || controlPoints.some(({ weight }) => weight !== 1)) return false
  const inner = knotValues.slice(4, -4)
  return inner.every((knot, i) => knot === inner[i - (i % 3)])
}

const splineEdgePoints = (edge: SplineEdge): Point[] =>
  isBezier(edge) ? edge.controlPoints : interpolateBSpline(edge.controlPoints, edge.degree, edge.knotValues, 20)
