import { Graphics, type Container } from 'pixi.js'
import { createMatrix, type Matrix2D } from '@/geometry'
import type { DCanvas } from '../../core/d-canvas'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE, type DisplayAttributes } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'
import { transformPathString } from '../../scene/json/outline'
import { LayerColorConverter } from '../../scene/svg/layer-color'

export interface TracedPath {
  dPath: string
  /** Of the picture, as CSS writes it. */
  color: string
}

/** Pixels a millimetre; finer steps than a beam is wide only cost time. */
const SHOT_SCALE = 10
const LONGEST_SIDE = 2000

/** Takes a picture as it is seen on the page, and shows what was traced of it until that is kept or dropped. */
export class TracePreview {
  private readonly shown: Display[] = []
  private veil: Graphics | undefined
  private toPage: Matrix2D = createMatrix()

  constructor(
    private readonly canvas: DCanvas,
    private readonly picture: Display,
  ) {}

  async read(): Promise<ImageData> {
    await (this.picture as { loaded?: Promise<void> }).loaded
    const { width, height } = this.canvas.viewport.getGroupBounds([this.picture], true)
    const scaleNum = Math.min(SHOT_SCALE, LONGEST_SIDE / Math.max(width, height))
    const shot = this.canvas.getDisplaysShot([this.picture], { scaleNum })
    if (!shot) throw new Error('there is no picture to trace')
    const pixel = shot.width / shot.canvas.width
    this.toPage = createMatrix(pixel, 0, 0, pixel, shot.x, shot.y)
    return shot.canvas.getContext('2d')!.getImageData(0, 0, shot.canvas.width, shot.canvas.height)
  }

  show(paths: readonly TracedPath[]): void {
    this.drop()
    const tempLayer: Container = this.canvas.viewport.tempLayer
    const { x, y, width, height } = this.canvas.viewport.getGroupBounds([this.picture], true)
    // Lines would be lost on the picture itself.
    this.veil = new Graphics({ eventMode: 'none' }).rect(x, y, width, height).fill({ color: 0xffffff, alpha: 0.8 })
    tempLayer.addChild(this.veil)
    for (const { dPath, color } of paths) {
      const display = this.createPath(dPath, color)
      if (!display) continue
      display.eventMode = 'none'
      tempLayer.addChild(display)
      this.shown.push(display)
    }
  }

  private createPath(dPath: string, color: string): Display | undefined {
    const layer = LayerColorConverter.convertToLayerColorHex(color)
    const attributes: DisplayAttributes = {
      dPath: transformPathString(dPath, this.toPage),
      lineColor: this.canvas.configManager.displayConfig.lineColor,
      layerColor: layer,
      layerTag: layer,
      originColor: color,
      isFill: true,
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
    canvas.addDisplaysToLayer(paths, { autoSelected: false })
    const tag = paths.length > 1 ? canvas.createGroupByZOrder(paths, canvas.curMaxZOrder) : ''
    canvas.refreshDisplayListZOrder()
    canvas.executeSelect(paths, tag ? [tag] : [])
    canvas.recordOperationLog(...paths)
  }
}
