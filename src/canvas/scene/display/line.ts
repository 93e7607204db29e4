/*
 * Draws a straight line that starts at the display's own origin, so its place and `endPoint`
 * describe it fully. Dragging, SVG elements and stored records all set these and then go through
 * `draw`, which renews the outline, its box and the hit area together. Code that changes
 * `endPoint` has to call `draw` afterwards.
 */
import type { Container } from 'pixi.js'
import type { Point } from '@/geometry'
import type { SVGDataOptions } from './display'
import { GraphicsDisplay, type DrawPointer } from './graphics'
import { lineOutline } from './outlines'
import {
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

/** A level or upright line still needs a size to be scaled by. */
const LINE_MIN_BOUNDS = 0.001
const LINE_HIT_HALF_WIDTH = 3

/** A straight line from the display's origin. */
export class LineDisplay extends GraphicsDisplay {
  override type: DisplayType = DISPLAY_TYPE.LINE
  override lockRatio = false
  endPoint: Point = { x: 0, y: 0 }

  constructor(record?: DisplayAttributes) {
    super()
    // Must follow `super()`: the field initializers run when it returns and would reset an
    // `endPoint` read earlier.
    if (record) this.parseJSON(record)
  }

  draw(): void {
    const { x, y } = this.endPoint
    const width = Math.max(Math.abs(x), LINE_MIN_BOUNDS)
    const height = Math.max(Math.abs(y), LINE_MIN_BOUNDS)
    // The line may run left or up, so the box starts at the smaller end: an end point of (-30, 40)
    // gives x -30, y 0, width 30, height 40.
    this.setOutline(lineOutline(this.endPoint), { x: Math.min(0, x), y: Math.min(0, y), width, height })
    this.addLineHitArea({ x: 0, y: 0 }, this.endPoint, LINE_HIT_HALF_WIDTH)
  }

  override update(point: Point, pointer?: DrawPointer): void {
    const x = point.x - this.x
    const y = point.y - this.y
    // Shift keeps only the longer direction: (30, 12) becomes (30, 0). Equal lengths give an
    // upright line.
    if (!pointer?.shiftKey) this.endPoint = { x, y }
    else this.endPoint = Math.abs(x) > Math.abs(y) ? { x, y: 0 } : { x: 0, y }
    this.draw()
  }

  override end(point: Point, pointer?: DrawPointer): void {
    this.update(point, pointer)
    super.end(point, pointer)
  }

  /** Undoes the stretching of an axis along which the line has no extent. */
  override transformCommit(): void {
    // Such an axis has a box of only 0.001, so fitting it to a dragged frame can yield a huge
    // scale.
    if (this.endPoint.x === 0) this.scale.x = 1
    if (this.endPoint.y === 0) this.scale.y = 1
  }

  embedLine({ x1, y1, x2, y2 }: SVGLineElement): void {
    this.embedPoints([x1, y1, x2, y2].map((length) => length.baseVal.value))
  }

  embedPolyline(element: SVGPolylineElement): void {
    this.embedPoints(Array.from(element.points).flatMap(({ x, y }) => [x, y]))
  }

  /**
   * Needs two points: (10, 20) and (40, 60) place the display at (10, 20) with the end point (30,
   * 40).
   */
  private embedPoints([x1, y1, x2, y2]: number[]): void {
    this.position.set(x1, y1)
    this.endPoint = { x: x2 - x1, y: y2 - y1 }
    this.draw()
  }

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    return Object.assign(super.toJSON(container, options), { endPoint: { ...this.endPoint } })
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    if (!record.endPoint) return
    this.endPoint = { ...record.endPoint }
    this.draw()
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    data.tag = 'line'
    data.attrs.x1 = 0
    data.attrs.y1 = 0
    data.attrs.x2 = this.endPoint.x
    data.attrs.y2 = this.endPoint.y
    return data
  }
}
