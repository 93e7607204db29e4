import { Graphics, type Container } from 'pixi.js'
import {
  addFlatPointsToBounds,
  dashLine,
  emptyBounds,
  FILL_RULE,
  Path,
  PathData,
  type FillRule,
  type PathCommand,
  type PathDataOptions,
  type Point,
} from '@/geometry'
import { asOwnView, createFill, createHairlines } from '../../renderer'
import { Display } from './display'
import type { LineStyle } from './style'

/** Largest distance between a curve and its picture, in units of the work area: unseen at any zoom. */
export const DRAW_TOLERANCE = 0.01

const NONE = Object.freeze<PathCommand[]>([]) as PathCommand[]

interface Fill {
  color: number
  alpha: number
}

/** A display on which plugins and tools draw by hand, in colours of their own. */
export class DrawingDisplay extends Display {
  override fillRule: FillRule = FILL_RULE.NONZERO
  /** All that is drawn, in the display's own space. */
  protected commands = NONE
  private flattened: Path | undefined
  private readonly pictures: Container[] = []
  private line: LineStyle | undefined
  private fill: Fill | undefined
  /** The last fill: holes are cut into it. */
  private filled: { contours: number[][]; area: Container | undefined } | undefined
  private isCutting = false

  /** The outline, which is only to be read. */
  protected get outline(): PathData {
    return Object.assign(new PathData(), { commands: this.commands })
  }

  /**
   * The outline in straight pieces: what is seen, and what a tap hits. A list that grew keeps room; its copy has none.
   */
  protected get shape(): Path {
    this.flattened ??= new Path(
      this.outline.getContours({ tolerance: this.drawTolerance }).map((contour) => contour.slice()),
      this.fillRule,
    )
    return this.flattened
  }

  protected get drawTolerance(): number {
    return DRAW_TOLERANCE
  }

  /** Forgets what was computed from the outline; to be called after a change of it. */
  protected forgetShape(): void {
    this.flattened = undefined
  }

  /** The point is in the display's own space. */
  override containsPoint({ x, y }: Point): boolean {
    return this.shape.contains(x, y)
  }

  override toPathData(options?: PathDataOptions): PathData {
    return new PathData(options).addCommands(this.commands)
  }

  clear(): this {
    this.commands = NONE
    this.forgetShape()
    for (const picture of this.pictures.splice(0)) picture.destroy()
    return this
  }

  lineStyle(style: LineStyle | undefined): this {
    this.line = style?.width ? { ...style } : undefined
    return this
  }

  beginFill(color = 0, alpha = 1): this {
    this.fill = { color, alpha }
    return this
  }

  endFill(): this {
    this.fill = undefined
    return this
  }

  /** What is drawn up to `endHole` is cut out of the shape before. */
  beginHole(): this {
    this.isCutting = true
    this.fillRule = FILL_RULE.EVENODD
    return this
  }

  endHole(): this {
    this.isCutting = false
    return this
  }

  drawRect(x: number, y: number, width: number, height: number): this {
    return this.drawPath(new PathData().rect(x, y, width, height))
  }

  drawRoundedRect(x: number, y: number, width: number, height: number, radius: number): this {
    return this.drawPath(new PathData().roundRect(x, y, width, height, radius))
  }

  drawPath(path: PathData): this {
    this.commands = [...this.commands, ...path.commands]
    this.forgetShape()
    const contours = path.getContours({ tolerance: this.drawTolerance })
    if (this.fill) this.showFill(contours, this.fill)
    if (this.line) this.showLine(contours, this.line)
    return this
  }

  private showFill(contours: number[][], { color, alpha }: Fill): void {
    const { filled, pictures } = this
    const all = this.isCutting && filled ? [...filled.contours, ...contours] : contours
    const area = createFill(all, FILL_RULE.EVENODD, contoursBox(all))
    const place = this.isCutting && filled?.area ? pictures.indexOf(filled.area) : pictures.length
    if (area) this.addPicture(Object.assign(area, { tint: color, alpha }), place)
    if (this.isCutting && filled?.area) pictures.splice(pictures.indexOf(filled.area), 1)[0].destroy()
    this.filled = { contours: all, area }
  }

  private showLine(whole: number[][], style: LineStyle): void {
    const { width, color = 0, alpha = 1, alignment = 0.5, native, dashArray, dashOffset } = style
    const contours = dashArray
      ? whole.flatMap((contour) => dashLine(contour, { dashArray, dashOffset, isClosed: isClosedLine(contour) }))
      : whole
    if (native) {
      this.addPicture(Object.assign(createHairlines(contours, contoursBox(contours)), { tint: color, alpha }))
      return
    }
    const line = new Graphics()
    for (const contour of contours) {
      // The renderer counts the alignment the other way round.
      line.poly(contour, isClosedLine(contour)).stroke({ width, color, alpha, alignment: 1 - alignment })
    }
    this.addPicture(line)
  }

  /** Pictures lie below the children. */
  private addPicture(picture: Container, place = this.pictures.length): void {
    this.addChildAt(asOwnView(picture), place)
    this.pictures.splice(place, 0, picture)
  }
}

const isClosedLine = (contour: readonly number[]) => contour[0] === contour.at(-2) && contour[1] === contour.at(-1)
const contoursBox = (contours: readonly number[][]) => contours.reduce(addFlatPointsToBounds, emptyBounds())
