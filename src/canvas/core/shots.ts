/*
 * Draws displays or the whole page into separate canvases. The shots of displays all end in
 * `getDisplaysShot`, which copies the displays, draws the copies in z-order and destroys them,
 * whereas the page shots draw the live display layer. Both take their resolution from `fitScale`,
 * which holds the picture within the largest bitmap size. Regions are in millimetres and
 * resolutions in pixels a millimetre.
 */
import { Container } from 'pixi.js'
import { readPixels, readPixelsLater } from '@/canvas/renderer'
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
  /**
   * `include` and `exclude` matter for shots of the selection and of all displays; shots by id or
   * from a given list do not filter by type.
   */
  include?: DisplayType[]
  exclude?: DisplayType[]
  displayIds?: string[]
  targetDisplays?: Display[]
  /** A colour for every line and area. */
  tintColor?: string
}

export interface Shot {
  canvas: HTMLCanvasElement
  /** In millimetres. */
  width: number
  height: number
  /**
   * Size of the canvas in pixels: a box 20 mm wide drawn at scale 10 gives about 200.
   */
  oWidth: number
  oHeight: number
  x: number
  y: number
  toDataURL(type?: string, quality?: number): string
}

export interface PageShots {
  content: HTMLCanvasElement
  area: HTMLCanvasElement
  /** Pixels a millimetre of the work area. */
  scaleNum: number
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
    // Rounded up, so that the picture does not fall short of the target: 120 pixels for a box of
    // 50 mm give 2.4, hence 3.
    const wanted = targetSize ? Math.ceil(fitSize({ width, height }, targetSize).width / width) : scaleNum
    // A wanted scale of 0 or NaN falls back to `scaleNum`. The two limits hold for width and
    // height separately: with a largest size of 4000, a box 500 mm wide gets at most 8 where 10
    // was wanted.
    return Math.min(wanted || scaleNum, bitmapMaxSize / width, bitmapMaxSize / height)
  }

  /** Copies are drawn: hidden, hovered and selected displays look like all others. */
  getDisplaysShot(displays: readonly Display[], options: ShotOptions = {}): Shot | undefined {
    if (!displays.length) return undefined
    const bounds = this.viewport.getGroupBounds([...displays], true)
    const scale = this.fitScale(options, bounds)
    const group = new Container()
    // Sorting works in place, so it is done on a copy of the caller's list. The order of adding is
    // the order of drawing.
    for (const display of [...displays].sort(byZOrder)) {
      const copy = this.copyDisplay(display)
      // The tint goes to the copy, so the display on the page keeps its colours.
      if (options.tintColor) copy.parseJSON({ layerColor: options.tintColor })
      group.addChild(copy)
    }
    const canvas = imageDataToCanvas(readPixels(this.app.renderer, group, { region: bounds, resolution: scale }))
    // The pixels have been read by now. Without `children` the copies would outlive their
    // container.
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

  /** The page as it is seen at this moment, drawn once: the work area, and all that lies on the page or beside it. */
  async getPageShots(scaleNum: number): Promise<PageShots> {
    const { worldWidth, worldHeight } = this.viewport
    const place = { x: 0, y: 0, width: worldWidth, height: worldHeight }
    const box = this.getDisplayLayerBounds()
    const scale = this.fitScale({ scaleNum }, box)
    // Not awaited here, so that a second drawing is started in the same turn, before other code
    // can change the page.
    const drawings = [this.drawPage(box, scale)]
    // Something far away would make the work area small.
    if (scale < scaleNum) drawings.push(this.drawPage(place, this.fitScale({ scaleNum }, place)))
    const [content, drawnArea] = await Promise.all(drawings)
    if (drawnArea) return { content, area: drawnArea, scaleNum }
    const area = document.createElement('canvas')
    area.width = Math.round(worldWidth * scaleNum)
    area.height = Math.round(worldHeight * scaleNum)
    // Reached only if `content` has the full scale, so its pixels fit the area one to one. A box
    // that starts at -5 mm is drawn at -50 with scale 10, which cuts off what lies left of the
    // page.
    area.getContext('2d')?.drawImage(content, box.x * scaleNum, box.y * scaleNum)
    return { content, area, scaleNum }
  }

  private async drawPage(region: Rect, resolution: number): Promise<HTMLCanvasElement> {
    const { renderer } = this.app
    return imageDataToCanvas(await readPixelsLater(renderer, this.viewport.displayLayer, { region, resolution }))
  }
}
