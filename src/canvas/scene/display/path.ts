/*
 * Turns SVG path text into a shape, and path, polygon, polyline and rect elements by way of such
 * text. All of them end in `updatePath`, which parses the text, writes a matrix into it if asked,
 * and renews the outline, the flags, the box and the hit area together. `outlineText` is what gets
 * stored and exported; it is replaced there alone, so that it stays in step with what is drawn.
 */
import type { Container } from 'pixi.js'
import {
  chainMatrices,
  getPathStringBounds,
  invertMatrix,
  matrixOfTransform,
  PathData,
  type FillRule,
  type Matrix2D,
  type PathCommand,
} from '@/geometry'
import type { SVGDataOptions } from './display'
import { GraphicsDisplay } from './graphics'
import {
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

/** A path without extent along one axis still needs a size to be scaled by. */
const PATH_MIN_BOUNDS = 0.001

/** Largest distance between the ends of a closed contour, in each direction (units of the path). */
const CLOSED_TOLERANCE = 0.05

interface PathContent {
  dPath?: string
  fillRule?: FillRule
  /** Whether the path is closed; found out from it when left out. */
  isClosePath?: boolean
}

interface BakeOptions {
  /** The matrix that is written into the path; the display's place makes up for it, so that nothing moves. */
  matrix?: Matrix2D
  fractionPrecision?: number
}

/** A shape given by SVG path text. */
export class PathDisplay extends GraphicsDisplay {
  override type: DisplayType = DISPLAY_TYPE.PATH
  override isCompoundPath = false
  private outlineText = ''

  constructor(record?: DisplayAttributes) {
    super()
    if (record) this.parseJSON(record)
  }

  protected override get keepsAllPoints(): boolean {
    return true
  }

  get dPath(): string {
    return this.outlineText
  }

  /** Malformed text throws and changes nothing. */
  override updatePath(content: PathContent, { matrix, fractionPrecision }: BakeOptions = {}): this {
    const { dPath = this.outlineText, fillRule = this.fillRule } = content
    // Parsing comes before the first assignment, so an error leaves the display as it was.
    const path = new PathData().addString(dPath)
    if (matrix) {
      path.transform(matrix, { fractionPrecision })
      // A matrix that scales by 2 doubles the path's coordinates and halves the display's scale.
      // The matrix must have an inverse, so neither scale may be zero.
      this.setFromMatrix(chainMatrices(invertMatrix(matrix), matrixOfTransform(this)))
    }
    // Without a matrix the text keeps its spelling. `parseJSON` compares texts, and a rewritten
    // one would look like a change when the same record comes again.
    this.outlineText = matrix ? path.toString() : dPath
    this.fillRule = fillRule
    const contours = [...path.iterateContours()]
    // `every` answers true for an empty list, so a path without contours would pass as closed; it
    // keeps the earlier flags instead.
    if (contours.length > 0) {
      this.isClosePath = content.isClosePath ?? contours.every(isClosedContour)
      this.isCompoundPath = contours.length > 1
    }
    const box = getPathStringBounds(path, { isTight: true })
    // A box of 40 by 0 becomes 40 by 0.001. One without extent in both directions stays 0 by 0.
    if (box.width === 0 && box.height > 0) box.width = PATH_MIN_BOUNDS
    if (box.height === 0 && box.width > 0) box.height = PATH_MIN_BOUNDS
    this.setOutline(path, box)
    this.addHitArea()
    return this
  }

  embedPath(element: SVGPathElement, fillRule?: FillRule, options?: BakeOptions): this {
    return this.updatePath({ dPath: element.getAttribute('d') ?? '', fillRule }, options)
  }

  embedPoly(element: SVGPolygonElement | SVGPolylineElement, fillRule?: FillRule): this {
    const isClosePath = element.localName === 'polygon'
    const points = Array.from(element.points, ({ x, y }) => `${x} ${y}`).join(' ')
    // Three corners give `M0 0 10 0 10 5Z`: pairs that follow the first one after M are read as
    // lines. Closedness is passed along because a polyline that ends on its start would otherwise
    // be found closed.
    return this.updatePath({ dPath: points && `M${points}${isClosePath ? 'Z' : ''}`, fillRule, isClosePath })
  }

  embedRect(element: SVGRectElement, { rx = 0, ry = 0, fillRule }: { rx?: number; ry?: number } & PathContent): this {
    const [x, y, width, height] = [element.x, element.y, element.width, element.height].map((n) => n.baseVal.value)
    const path = new PathData()
    if (rx && ry) path.roundRect(x, y, width, height, [rx, ry])
    else path.rect(x, y, width, height)
    return this.updatePath({ dPath: path.toString(), fillRule, isClosePath: true })
  }

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    const record = super.toJSON(container, options)
    return Object.assign(record, {
      dPath: this.outlineText,
      fillRule: this.fillRule,
      graphicX: record.offsetX,
      graphicY: record.offsetY,
      isCompoundPath: this.isCompoundPath,
    })
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    const { dPath = this.outlineText, fillRule = this.fillRule } = record
    // A record that leaves text and fill rule alone, such as one that only moves the display,
    // costs no parsing. Otherwise closedness is found out from the new path.
    if (dPath !== this.outlineText || fillRule !== this.fillRule) this.updatePath({ dPath, fillRule })
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    data.tag = 'path'
    data.attrs.d = this.outlineText
    data.attrs['fill-rule'] = this.fillRule
    return data
  }
}

function isClosedContour(contour: readonly PathCommand[]): boolean {
  const last = contour[contour.length - 1]
  // Has to come first, as a Z brings no coordinates to compare.
  if (last.type === 'Z') return true
  // One straight side encloses nothing, however short it is.
  if (contour.length === 2 && last.type === 'L') return false
  const [startX, startY] = contour[0].values!
  // The last two values are the end point, for a curve with six values as for a line with two. A
  // start of (10, 10) and an end of (10.04, 9.97) count as closed.
  const [x, y] = last.values!.slice(-2)
  return Math.abs(x - startX) <= CLOSED_TOLERANCE && Math.abs(y - startY) <= CLOSED_TOLERANCE
}
