/*
 * Draws a rectangle with optional round corners from originWidth, originHeight and radius.
 * Dragging, records, imported SVG elements and scaling change these shared values and then go
 * through draw, which limits the radius and builds the outline. Scaling does not last:
 * transformUpdate folds it into the size.
 */
import type { Point } from '@/geometry'
import { hasAnyKey } from '../util/records'
import type { SVGDataOptions } from './display'
import { draggedSize, GraphicsDisplay, type DrawPointer } from './graphics'
import { rectOutline } from './outlines'
import {
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'
import type { Container } from 'pixi.js'

/** Rounding error in the scale of a shape that was only moved. */
const SCALE_ROUNDING = 1e-9

export class RectDisplay extends GraphicsDisplay {
  override type: DisplayType = DISPLAY_TYPE.RECT
  override isClosePath = true
  radius = 0
  /** The corners of an imported shape take part in its first transformation, and in no later one. */
  private isFitRadius = true

  constructor(record?: DisplayAttributes) {
    super()
    if (record) this.parseJSON(record)
  }

  draw(): void {
    const { originWidth: width, originHeight: height } = this
    // A size can be negative during a drag, hence the absolute values. The limited radius is
    // stored: at 100 by 40, a radius of 30 becomes 20 and stays 20 if the shape grows again.
    this.radius = Math.min(this.radius, Math.abs(width) / 2, Math.abs(height) / 2)
    this.setOutline(rectOutline(width, height, this.radius))
    this.addHitArea()
  }

  override update(point: Point, pointer?: DrawPointer): void {
    const { width, height } = draggedSize(this, point, pointer)
    this.originWidth = width
    this.originHeight = height
    this.draw()
  }

  override end(point: Point, pointer?: DrawPointer): void {
    const { width, height } = draggedSize(this, point, pointer)
    // Puts the origin at the corner with the smaller coordinates before the size loses its sign: x
    // 50 with width -30 becomes x 20 with width 30.
    this.position.set(Math.min(this.x, this.x + width), Math.min(this.y, this.y + height))
    this.originWidth = Math.abs(width)
    this.originHeight = Math.abs(height)
    this.draw()
    super.end(point, pointer)
  }

  /** Turns the scale into size, so that the corners stay round. */
  override transformUpdate(): void {
    const { x, y } = this.scale
    // Leaving here does not touch isFitRadius, so a mere move does not use up the one scaling of
    // imported corners.
    if (Math.abs(x - 1) < SCALE_ROUNDING && Math.abs(y - 1) < SCALE_ROUNDING) return
    this.originWidth *= x
    this.originHeight *= y
    // Only the horizontal factor counts: scaled by 2 and 1.5, an imported radius of 4 becomes 8.
    if (!this.isFitRadius) this.radius *= x
    this.isFitRadius = true
    // The factors now lie in the size; if they stayed here too, the next call would apply them
    // again.
    this.scale.set(1, 1)
    this.draw()
  }

  /** Takes over an element of a drawing. */
  embedRect(element: SVGRectElement, { r = 0 }: { r?: number } = {}): void {
    const [x, y, width, height] = [element.x, element.y, element.width, element.height].map((n) => n.baseVal.value)
    this.position.set(x, y)
    this.originWidth = width
    this.originHeight = height
    this.radius = r
    this.isFitRadius = false
    this.draw()
  }

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    const maxRadius = Math.min(this.originWidth, this.originHeight) / 2
    return Object.assign(super.toJSON(container, options), { radius: this.radius, maxRadius })
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    this.radius = record.radius ?? this.radius
    if (hasAnyKey(record, ['width', 'height', 'radius'])) this.draw()
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const { originWidth: width, originHeight: height, radius } = this
    const data = super.getSVGData(options)
    data.tag = 'rect'
    // A radius of 0 adds no attributes, since Object.assign passes over a number.
    Object.assign(data.attrs, { x: 0, y: 0, width, height }, radius && { rx: radius, ry: radius })
    return data
  }
}
