import { Graphics, type StrokeInput } from 'pixi.js'
import { PathData, type PathDataOptions } from '@/geometry'
import { asOwnView } from '../../renderer'
import { Display } from './display'
import type { LineStyle } from './style'

/** Largest distance between a curve and its picture, in units of the work area: unseen at any zoom. */
export const DRAW_TOLERANCE = 0.01

const toStroke = ({ width, color = 0, alpha = 1, alignment = 0.5, native = false }: LineStyle): StrokeInput =>
  // A thin line must not add to the size of its shape.
  native ? { width: 1, color, alpha, pixelLine: true, alignment: 1 } : { width, color, alpha, alignment: 1 - alignment }

/** A display on which plugins and tools draw by hand, in colours of their own. */
export class DrawingDisplay extends Display {
  /** All that is drawn, in the display's own space. */
  protected outline = new PathData()
  private picture: Graphics | undefined
  private line: LineStyle | undefined
  private fill: { color: number; alpha: number } | undefined
  private isCutting = false

  clear(): this {
    this.outline = new PathData()
    this.picture?.clear()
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

  drawCircle(x: number, y: number, radius: number): this {
    return this.drawPath(new PathData().circle(x, y, radius).closePath())
  }

  drawPath(path: PathData): this {
    this.outline.addCommands(path.commands)
    this.picture ??= this.addChildAt(asOwnView(new Graphics()), 0)
    for (const contour of path.getContours({ tolerance: DRAW_TOLERANCE })) {
      this.picture.poly(contour, path.commands.at(-1)?.type === 'Z')
      if (this.isCutting) this.picture.cut()
      else {
        if (this.fill) this.picture.fill(this.fill)
        if (this.line) this.picture.stroke(toStroke(this.line))
      }
    }
    return this
  }

  override toPathData(options?: PathDataOptions): PathData {
    return new PathData(options).addCommands(this.outline.commands)
  }
}
