/*
 * Shows a flat list of numbers as straight sides: records enter through parseJSON, which redraws
 * when they carry points or isClosePath, and the shape leaves as JSON or as an SVG element.
 */
import type { Container } from 'pixi.js'
import { svgPointsAttribute } from '../svg/attributes'
import { hasAnyKey } from '../util/records'
import type { SVGDataOptions } from './display'
import { GraphicsDisplay } from './graphics'
import { polygonOutline } from './outlines'
import type { DisplayConfig } from './style'
import {
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

/** Straight sides along a flat point list, closed or open. */
export class PolygonDisplay extends GraphicsDisplay {
  override type: DisplayType = DISPLAY_TYPE.POLYGON
  points: number[] = []

  constructor(record?: DisplayAttributes, config?: Partial<DisplayConfig>) {
    super(config)
    // Has to follow super(), after which the field initializers run; points parsed any earlier
    // would be replaced by the empty list.
    if (record) this.parseJSON(record)
  }

  draw(): void {
    this.setOutline(polygonOutline(this.points, this.isClosePath))
  }

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    // The list is copied, so that edits to the record leave the display's own points alone.
    return Object.assign(super.toJSON(container, options), { points: [...this.points] })
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    if (record.points) this.points = (record.points as number[]).map(Number)
    if (hasAnyKey(record, ['points', 'isClosePath'])) this.draw()
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    // An SVG polygon joins its last point to the first by itself, a polyline leaves the gap.
    data.tag = this.isClosePath ? 'polygon' : 'polyline'
    Object.assign(data.attrs, svgPointsAttribute([this.points], options))
    return data
  }
}
