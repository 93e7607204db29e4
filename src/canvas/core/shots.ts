import { Container } from 'pixi.js'
import { readPixels } from '@/canvas/renderer'
import { fitSize, type Rect, type Size } from '@/geometry'
import { canvas_debug } from '../scene/config'
import { appendDebugPreview } from '../scene/debug/preview'
import type { Display } from '../scene/display/display'
import { filterDisplaysByType } from '../scene/display/groups'
import type { DisplayType } from '../scene/display/types'
import { imageDataToCanvas } from '../scene/image/convert'
import { byZOrder } from './z-order'
import { CanvasJobData } from './job-data'

export interface ShotOptions {
  /** Pixels a millimetre. */
  scaleNum?: number
  /** In pixels. */
  targetSize?: Size
  include?: DisplayType[]
  exclude?: DisplayType[]
  displayIds?: string[]
  targetDisplays?: Display[]
  /** A colour for every line and area. */
  tintColor?: string
  onlyViewportArea?: boolean
}

export interface Shot {
  canvas: HTMLCanvasElement
  /** In millimetres. */
  width: number
  height: number
  oWidth: number
  oHeight: number
  x: number
  y: number
  toDataURL(type?: string, quality?: number): string
}

const DEFAULT_SCALE = 10

/** Pictures of the page or of some of its displays. */
export class CanvasShots extends CanvasJobData {
  getDisplayLayerBounds(): Rect {
    return this.viewport.getGroupBounds(this.getInteractiveElements(), true)
  }

  getDisplaysBounds(query: Parameters<this['getViewportDisplayObjects']>[0]): Rect {
    return this.viewport.getGroupBounds(this.getViewportDisplayObjects(query), true)
  }

  private fitScale({ scaleNum = DEFAULT_SCALE, targetSize }: ShotOptions, { width, height }: Size): number {
    const { bitmapMaxSize } = this.contextInfo
    const wanted = targetSize ? Math.ceil(fitSize({ width, height }, targetSize).width / width) : scaleNum
    return Math.min(wanted || scaleNum, bitmapMaxSize / width, bitmapMaxSize / height)
  }

  /** Copies are drawn: hidden, hovered and selected displays look like all others. */
  getDisplaysShot(displays: readonly Display[], options: ShotOptions = {}): Shot | undefined {
    if (!displays.length) return undefined
    const bounds = this.viewport.getGroupBounds([...displays], true)
    const scale = this.fitScale(options, bounds)
    const group = new Container()
    for (const display of [...displays].sort(byZOrder)) {
      const copy = this.copyDisplay(display)
      if (options.tintColor) copy.parseJSON({ layerColor: options.tintColor })
      group.addChild(copy)
    }
    const canvas = imageDataToCanvas(readPixels(this.app.renderer, group, { region: bounds, resolution: scale }))
    group.destroy({ children: true })
    if (canvas_debug.previewImage) appendDebugPreview(canvas)
    return {
      canvas,
      ...bounds,
      oWidth: canvas.width,
      oHeight: canvas.height,
      toDataURL: (type, quality) => canvas.toDataURL(type, quality),
    }
  }

  getSpecifiedDisplaysShotById(options: ShotOptions): Shot | undefined {
    return this.getDisplaysShot(this.getInteractiveElements({ ids: options.displayIds ?? [] }), options)
  }

  getSelectedShot(options: ShotOptions = {}): Shot | undefined {
    return this.getDisplaysShot(filterDisplaysByType(this.selected, options), options)
  }

  getAllDisplaysShot(options: ShotOptions = {}): Shot | undefined {
    return this.getDisplaysShot(filterDisplaysByType(this.getInteractiveElements(), options), options)
  }

  getSpecifiedDisplaysShot(options: ShotOptions): Shot | undefined {
    return this.getDisplaysShot(options.targetDisplays ?? [], options)
  }

  /** The page as it is seen; on request with the whole work area around it. */
  getDisplayLayerShot(options: ShotOptions = {}): { canvas: HTMLCanvasElement; scaleNum: number } {
    const { worldWidth, worldHeight } = this.viewport
    const bounds = this.getDisplayLayerBounds()
    const area = options.onlyViewportArea ? { x: 0, y: 0, width: worldWidth, height: worldHeight } : bounds
    const scaleNum = this.fitScale(options, area)
    const shown = this.getInteractiveElements({ excludeHidden: true })
    const shot = this.getDisplaysShot(filterDisplaysByType(shown, options), { scaleNum })
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(area.width * scaleNum))
    canvas.height = Math.max(1, Math.round(area.height * scaleNum))
    if (shot)
      canvas.getContext('2d')?.drawImage(shot.canvas, (shot.x - area.x) * scaleNum, (shot.y - area.y) * scaleNum)
    return { canvas, scaleNum }
  }
}
