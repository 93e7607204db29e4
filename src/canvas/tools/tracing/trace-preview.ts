import { Graphics, type Container } from 'pixi.js'
import { createMatrix, getMatrixRelativeTo, PathData, type Matrix2D } from '@/geometry'
import { stackAsGroup } from '../../core/actions/groups'
import type { CanvasParts } from '../../core/parts'
import { getDisplaysShot } from '../../core/export/shots'
import type { BitmapDisplay } from '../../scene/display/bitmap'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE, type DisplayAttributes } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'
import { transformPathString } from '../../scene/json/outline'
import { LayerColorConverter } from '../../scene/svg/layer-color'

export interface TracedPath {
  dPath: string
  /** The colour in the picture: red, green and blue. Without one the path is the outline of all that there is. */
  color?: readonly number[]
}

/** Dark areas are burnt, light ones only outlined: a photo would end as one burnt rectangle. */
const isDark = ([red, green, blue]: readonly number[]) => 0.2126 * red + 0.7152 * green + 0.0722 * blue < 128

/** Blurred edges are as wide, in pixels of the picture; they would be traced as areas of their own. */
const EDGE = 3

/** The average width of an area with its holes. */
function averageWidth(dPath: string): number {
  let outer = 0
  let all = 0
  let length = 0
  for (const points of new PathData().addString(dPath).getContours()) {
    let doubled = 0
    for (let i = 0; i + 3 < points.length; i += 2) {
      const [x, y, nextX, nextY] = points.slice(i, i + 4)
      doubled += x * nextY - nextX * y
      length += Math.hypot(nextX - x, nextY - y)
    }
    outer = Math.max(outer, Math.abs(doubled / 2))
    all += Math.abs(doubled / 2)
  }
  return (2 * (2 * outer - all)) / length
}

/** Pixels a millimetre; finer steps than a beam is wide only cost time. */
const SHOT_SCALE = 10
const LONGEST_SIDE = 2000

/** Takes a picture as it is seen on the page, and shows what was traced of it until that is kept or dropped. */
export class TracePreview {
  private readonly shown: Display[] = []
  private veil: Graphics | undefined
  private toPage: Matrix2D = createMatrix()
  /** Pixels of the picture that was read, for one of the picture itself. */
  private pixelSize = 1

  constructor(
    private readonly canvas: CanvasParts,
    private readonly picture: BitmapDisplay,
  ) {}

  async read(): Promise<ImageData> {
    await this.picture.loaded
    const { width, height } = this.canvas.viewport.boundsInWorld([this.picture])
    const scaleNum = Math.min(SHOT_SCALE, LONGEST_SIDE / Math.max(width, height))
    const shot = getDisplaysShot(this.canvas, [this.picture], { scaleNum })
    if (!shot) throw new Error('there is no picture to trace')
    const pixel = shot.width / shot.canvas.width
    const { a, b } = getMatrixRelativeTo(this.picture, this.canvas.viewport)
    this.pixelSize = Math.max(1, Math.hypot(a, b) / this.picture.resourceScale.x / pixel)
    this.toPage = createMatrix(pixel, 0, 0, pixel, shot.x, shot.y)
    return shot.canvas.getContext('2d')!.getImageData(0, 0, shot.canvas.width, shot.canvas.height)
  }

  show(paths: readonly TracedPath[]): void {
    this.drop()
    const tempLayer: Container = this.canvas.viewport.tempLayer
    const { x, y, width, height } = this.canvas.viewport.boundsInWorld([this.picture])
    // Lines would be lost on the picture itself.
    this.veil = new Graphics({ eventMode: 'none' }).rect(x, y, width, height).fill({ color: 0xffffff, alpha: 0.8 })
    tempLayer.addChild(this.veil)
    for (const path of paths) {
      const display = this.createPath(path)
      if (!display) continue
      display.eventMode = 'none'
      tempLayer.addChild(display)
      this.shown.push(display)
    }
  }

  /** A shade of grey says nothing about a layer. */
  private layerOf([red, green, blue]: readonly number[] = [0, 0, 0]): string {
    const { layerColor } = this.picture
    if (red === green && green === blue && layerColor) return layerColor
    return LayerColorConverter.convertToLayerColorHex(`rgb(${red},${green},${blue})`)
  }

  private createPath({ dPath, color }: TracedPath): Display | undefined {
    const isFill = !!color && isDark(color)
    if (color && !isFill && averageWidth(dPath) < EDGE * this.pixelSize) return undefined
    const layer = this.layerOf(color)
    const attributes: DisplayAttributes = {
      dPath: transformPathString(dPath, this.toPage),
      lineColor: this.canvas.defaults.displayConfig.lineColor,
      layerColor: layer,
      layerTag: layer,
      originColor: color ? `rgb(${color})` : layer,
      isFill,
      fillRule: 'evenodd',
    }
    return createDisplay(DISPLAY_TYPE.PATH, attributes) as Display | undefined
  }

  drop(): void {
    for (const display of this.shown.splice(0)) display.destroy({ children: true })
    this.veil?.destroy()
    this.veil = undefined
  }

  /** The paths become one group on top of the page, in one step. */
  keep(): void {
    const { canvas } = this
    const paths = this.shown.splice(0)
    this.drop()
    if (!paths.length) return
    for (const path of paths) path.eventMode = 'static'
    canvas.page.add(paths, { autoSelected: false })
    const tag = paths.length > 1 ? stackAsGroup(canvas, paths) : ''
    canvas.page.renumber()
    canvas.selection.set(paths, tag ? [tag] : [])
    canvas.history.record(...paths)
  }
}
