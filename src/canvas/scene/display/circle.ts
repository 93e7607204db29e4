/*
 * Draws an ellipse from a size held in the display's own units, with the scale bringing it down to
 * what is shown. Dragging runs start, update and end in that order: start sets the reduced scale
 * on which the sizes written by the later two rely. Records and SVG elements lead to the same
 * outline, and export turns the size back into radii.
 */
import type { Point } from '@/geometry'
import { hasAnyKey } from '../util/records'
import type { SVGDataOptions } from './display'
import { draggedSize, GraphicsDisplay, type DrawPointer } from './graphics'
import { ellipseOutline } from './outlines'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayType, type SVGData } from './types'

/** Stored circles are this much larger than they are shown, and scaled down by as much. */
const CIRCLE_SMOOTH_FACTOR = 100

/** A circle or an ellipse. */
export class CircleDisplay extends GraphicsDisplay {
  override type: DisplayType = DISPLAY_TYPE.CIRCLE
  override isClosePath = true

  constructor(record?: DisplayAttributes) {
    super()
    // Read only now, so that the field defaults above cannot overwrite the record's values.
    if (record) this.parseJSON(record)
  }

  /** Draws the ellipse around a centre; without one it starts at the display's origin. */
  draw(centre?: Point): void {
    this.setOutline(ellipseOutline(this.originWidth, this.originHeight, centre))
    if (!this.enableFill) this.addHitArea()
  }

  /** Turns the scale into size. */
  smooth(factor = CIRCLE_SMOOTH_FACTOR): void {
    // Width 40 at scale 1 becomes 4000 at 0.01; a second call with the same factor changes
    // nothing.
    this.originWidth *= this.scale.x * factor
    this.originHeight *= this.scale.y * factor
    this.scale.set(1 / factor, 1 / factor)
    this.draw()
  }

  override start(point: Point, pointer?: DrawPointer): void {
    super.start(point, pointer)
    this.smooth()
  }

  override update(point: Point, pointer?: DrawPointer): void {
    const { width, height } = draggedSize(this, point, pointer)
    this.originWidth = Math.abs(width) * CIRCLE_SMOOTH_FACTOR
    this.originHeight = Math.abs(height) * CIRCLE_SMOOTH_FACTOR
    // The position stays at the starting point, so a signed centre lets the ellipse follow a drag
    // to the left or upwards.
    this.draw({ x: (width / 2) * CIRCLE_SMOOTH_FACTOR, y: (height / 2) * CIRCLE_SMOOTH_FACTOR })
  }

  override end(point: Point, pointer?: DrawPointer): void {
    const { width, height } = draggedSize(this, point, pointer)
    this.originWidth = Math.abs(width) * CIRCLE_SMOOTH_FACTOR
    this.originHeight = Math.abs(height) * CIRCLE_SMOOTH_FACTOR
    // A drag from (50, 50) to (20, 90) ends at position (20, 50), the outline then starting at the
    // origin.
    this.position.set(Math.min(this.x, this.x + width), Math.min(this.y, this.y + height))
    this.draw()
    super.end(point, pointer)
  }

  embedCircle({ cx, cy, r }: SVGCircleElement): void {
    this.embedShape(cx.baseVal.value, cy.baseVal.value, r.baseVal.value, r.baseVal.value)
  }

  embedEllipse({ cx, cy, rx, ry }: SVGEllipseElement): void {
    this.embedShape(cx.baseVal.value, cy.baseVal.value, rx.baseVal.value, ry.baseVal.value)
  }

  /**
   * Expects a scale of 1, since smoothing multiplies the diameters by the current scale.
   */
  private embedShape(cx: number, cy: number, rx: number, ry: number): void {
    this.originWidth = 2 * rx
    this.originHeight = 2 * ry
    this.position.set(cx - rx, cy - ry)
    this.smooth()
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    if (hasAnyKey(record, ['width', 'height'])) this.draw()
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    const rx = this.originWidth / CIRCLE_SMOOTH_FACTOR / 2
    const ry = this.originHeight / CIRCLE_SMOOTH_FACTOR / 2
    const isRound = rx === ry
    data.tag = isRound ? 'circle' : 'ellipse'
    // Applied before the display's own scale, this offsets the division of the radii above.
    data.attrs.transform += ` scale(${CIRCLE_SMOOTH_FACTOR})`
    Object.assign(data.attrs, { cx: rx, cy: ry }, isRound ? { r: rx } : { rx, ry })
    return data
  }
}
