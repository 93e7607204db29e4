import { Bounds as RendererBounds, Polygon, Rectangle, type Container } from 'pixi.js'
import {
  addBoundsToBounds,
  combinePoints,
  createMatrix,
  emptyBounds,
  getMatrixRelativeTo,
  getPathStringBounds,
  mapFlatPoints,
  PathData,
  removeRepeatedPoints,
  tessellateContours,
  TightBoundsSink,
  type Bounds,
  type Matrix2D,
  type Point,
  type Rect,
  type Size,
} from '@/geometry'
import { worldMatrix } from '../../renderer'
import { GlobalCanvasConfig } from '../config'
import { svgPaintAttributes } from '../svg/attributes'
import { hasAnyKey } from '../util/records'
import { Display, type SVGDataOptions } from './display'
import { DrawingDisplay } from './drawing'
import { DEFAULT_DISPLAY_CONFIG, toColorNumber, type DisplayConfig } from './style'
import { DRAW_EVENT, type DisplayAttributes, type DisplayJSON, type DisplayJSONOptions, type SVGData } from './types'

const PAINT_FIELDS = ['isFill', 'lineColor', 'fillColor', 'hoverColor', 'layerColor', 'layerTag', 'enableFill']

/** Modifier keys of the pointer that draws a shape. */
export interface DrawPointer {
  shiftKey?: boolean
}

/** The signed size of a shape drawn from one point to another; with Shift both sides are equal. */
export function draggedSize(from: Point, to: Point, pointer?: DrawPointer): Size {
  const width = to.x - from.x
  const height = to.y - from.y
  return { width, height: pointer?.shiftKey ? Math.abs(width) * (height < 0 ? -1 : 1) : height }
}

/** Whether two matrices differ by no more than rounding errors of a drag. */
const isSameTurn = (one: Matrix2D, other: Matrix2D): boolean =>
  Math.hypot(one.a - other.a, one.b - other.b, one.c - other.c, one.d - other.d) < 1e-12

/** An element with one outline, drawn in its layer's colour and filled on request. */
export class GraphicsDisplay extends DrawingDisplay {
  override readonly config: DisplayConfig
  /** The size in the display's own space. */
  originWidth = 0
  originHeight = 0
  override isFill = false
  /** Whether fills may show at all. */
  override enableFill = GlobalCanvasConfig.getInstance().enableFill

  /** The outline's box: flattened curves would make it smaller. */
  readonly bounds = new RendererBounds(0, 0, 0, 0)
  /** The last measure: a path may be long, and each step of a drag asks for it several times. */
  private extent: { turn: Matrix2D; bounds: Bounds } | undefined
  private drawnScale = 1
  private isAreaKept = false

  constructor(config?: Partial<DisplayConfig>) {
    super()
    this.config = { ...DEFAULT_DISPLAY_CONFIG, ...config }
    this.eventMode = 'static'
  }

  /** Replaces the outline; the box is given where it is not the plain extent. */
  protected setOutline(outline: PathData, box: Rect = getPathStringBounds(outline, { isTight: true })): void {
    this.clear()
    this.commands = outline.commands.slice()
    this.flatten()
    if (this.isDrawn) this.bounds.set(box.x, box.y, box.x + box.width, box.y + box.height)
  }

  override clear(): this {
    if (this.isDrawn) this.drawLines([])
    this.bounds.set(0, 0, 0, 0)
    return super.clear()
  }

  /** Without children the outline's box says it all. */
  override getLocalBounds(): RendererBounds {
    return this.children.length || this.effects?.length ? super.getLocalBounds() : this.bounds
  }

  /** Cuts the curves into finer pieces once the display has grown. */
  refine(): void {
    if (this.isDrawn && this.shownScale > 2 * this.drawnScale) this.flatten()
  }

  protected override forgetShape(): void {
    super.forgetShape()
    this.extent = undefined
  }

  private flatten(): void {
    this.drawnScale = this.shownScale
    this.forgetShape()
    this.drawLines(this.shape.contours)
    this.updateFill()
  }

  protected override get drawTolerance(): number {
    return super.drawTolerance / this.drawnScale
  }

  /** Scale from the display's own space to the work area. */
  private get shownScale(): number {
    let scale = 1
    for (let node: Container | null = this; node instanceof Display; node = node.parent) {
      scale *= Math.max(Math.abs(node.scale.x), Math.abs(node.scale.y))
    }
    return scale || 1
  }

  // Colours

  /** A layer's colour wins over the display's own. */
  getRenderColor(): { lineColor: number; fillColor: number } {
    const { lineColor = 0, fillColor = 0 } = this.config
    if (!this.layerColor) return { lineColor, fillColor }
    const color = toColorNumber(this.layerColor)
    return { lineColor: color, fillColor: color }
  }

  toggleFill(isFill = this.isFill): void {
    this.isFill = isFill
    this.reset()
  }

  override highlightBound(color = this.config.hoverColor): void {
    this.changeColor({ ...this.getRenderColor(), lineColor: color })
  }

  override reset(): void {
    this.changeColor(this.getRenderColor())
  }

  /** A mask needs its area even if it shows no fill. */
  keepArea(isKept: boolean): void {
    this.isAreaKept = isKept
    this.updateFill()
  }

  private changeColor({ lineColor, fillColor }: { lineColor: number; fillColor: number }): void {
    this.tintShapes(lineColor, fillColor)
    this.updateFill()
  }

  private updateFill(): void {
    const isFilled = this.isDrawn && ((this.isFill && this.enableFill) || this.isAreaKept)
    // A hidden fill would still cost two draw calls.
    if (isFilled === this.isFilled) return
    const { fillRule } = this
    this.fillArea(isFilled ? tessellateContours({ contours: this.shape.contours, fillRule }) : undefined)
  }

  // Pointers

  /** Gives the display an area to be hit; without one, its box, at least as large as the minimum. */
  addHitArea(hitArea?: Container['hitArea'], minSize = 1): void {
    if (hitArea) {
      this.hitArea = hitArea
      return
    }
    const { x, y, width, height } = this.getLocalBounds()
    const moreX = Math.max(0, minSize - width)
    const moreY = Math.max(0, minSize - height)
    this.hitArea = new Rectangle(x - moreX / 2, y - moreY / 2, width + moreX, height + moreY)
  }

  /** Lets a band along a line be hit. */
  addLineHitArea(from: Point, to: Point, halfWidth = 1): void {
    const angle = Math.atan2(to.y - from.y, to.x - from.x)
    const round = (value: number) => Math.round(value * 10) / 10
    const x = round(Math.sin(angle) * halfWidth)
    const y = round(-Math.cos(angle) * halfWidth)
    this.hitArea = new Polygon([from.x + x, from.y + y, from.x - x, from.y - y, to.x - x, to.y - y, to.x + x, to.y + y])
  }

  // Drawing with the pointer; points are in the parent's space

  start(point: Point, _pointer?: DrawPointer): void {
    this.emit(DRAW_EVENT.DRAW_BEGIN, this)
    this.position.set(point.x, point.y)
  }

  update(_point: Point, _pointer?: DrawPointer): void {
    throw new Error('Method not implemented.')
  }

  end(_point?: Point, _pointer?: DrawPointer): void {
    this.toggleFill()
    this.done()
  }

  done(): void {
    this.emit(DRAW_EVENT.DRAW_DONE, this)
  }

  // Geometry

  /** All points as drawn, in one flat list. */
  getOriginalPoints(): number[] {
    return this.shape.contours.flat()
  }

  countGraphicsPoints(): number {
    return this.shape.contours.reduce((count, contour) => count + contour.length / 2, 0)
  }

  protected get keepsAllPoints(): boolean {
    return false
  }

  /** The flattened contours, in the container's space if one is given. */
  override getRealPoints(container?: Container): Point[][] {
    const matrix = container && getMatrixRelativeTo(this, container)
    return this.outline.getContours().map((contour) => {
      const points = combinePoints(matrix ? mapFlatPoints(matrix, contour, contour) : contour)
      return this.keepsAllPoints ? points : removeRepeatedPoints(points, this.isClosePath)
    })
  }

  /** The exact extent in the space to which the matrix leads. */
  getVisibleBounds({ a, b, c, d, tx, ty }: Matrix2D): Bounds {
    const { minX, minY, maxX, maxY } = this.measure(createMatrix(a, b, c, d))
    return { minX: minX + tx, minY: minY + ty, maxX: maxX + tx, maxY: maxY + ty }
  }

  private measure(turn: Matrix2D): Bounds {
    if (this.extent && isSameTurn(this.extent.turn, turn)) return this.extent.bounds
    const sink = new TightBoundsSink()
    this.outline.runOn({ path: sink, unArc: false }, turn)
    this.extent = { turn, bounds: sink.bounds }
    return sink.bounds
  }

  /** The exact extent on the screen. */
  override getRealBounds(bounds: Bounds = emptyBounds()): Bounds {
    return addBoundsToBounds(bounds, this.getVisibleBounds(worldMatrix(this)))
  }

  override isWorthKeeping(): boolean {
    return this.isValid && this.commands.length > 0 && super.isWorthKeeping()
  }

  /** Settles what a running transformation has changed. */
  override transformUpdate(): void {
    this.refine()
  }

  // Records

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    const record = super.toJSON(container, options)
    const { width, height } = this.getLocalBounds()
    return Object.assign(record, {
      width: width * record.scale.x,
      height: height * record.scale.y,
      isFill: this.isFill,
      lineColor: this.config.lineColor,
      fillColor: this.config.fillColor,
    })
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    const { config, scale } = this
    if (hasAnyKey(record, PAINT_FIELDS)) {
      this.enableFill = record.enableFill ?? this.enableFill
      config.lineColor = record.lineColor ?? config.lineColor
      config.fillColor = record.fillColor ?? config.fillColor
      config.hoverColor = record.hoverColor ?? config.hoverColor
      this.toggleFill(record.isFill)
    }
    if (record.width !== undefined) this.originWidth = record.width / (scale.x || 1)
    if (record.height !== undefined) this.originHeight = record.height / (scale.y || 1)
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    Object.assign(data.attrs, svgPaintAttributes(this, options))
    return data
  }
}
