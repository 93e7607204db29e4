import type { Container } from 'pixi.js'
import { readPixels } from '@/canvas/renderer'
import { invertMatrix, mapPoint, type Point, type Rect } from '@/geometry'
import type { Display } from '../scene/display/display'
import { renderDisplayImageData } from '../scene/export/render-image'
import { CANVAS_EVENT, EDIT_MODE, EDIT_MODE_CURSOR } from './constants'
import { CanvasContext } from './context'
import type { BackdropOptions, LocalBackgroundOptions } from './viewport/backdrop'
import type { ViewportVisibility } from './viewport/viewport'

/** Zoom, the hand, pictures under the design, and pixels. */
export class CanvasView extends CanvasContext {
  get viewportScaled(): number {
    return this.viewport.scaled
  }

  get isDragMode(): boolean {
    return this.viewport.isDragMode
  }

  setZoom(scale: number, center = true): void {
    this.viewport.setZoom(scale, center)
    this.viewport.emit('zoomed', { viewport: this.viewport, type: 'manual' as never })
  }

  setViewportToFit(mode = this.scaleMode): void {
    this.viewport.align(mode)
    this.viewport.input.clear()
  }

  /** The size of the work area, and what of it is seen. */
  updateViewportConfig({
    worldWidth,
    worldHeight,
    ...visibility
  }: ViewportVisibility & { worldWidth?: number; worldHeight?: number }): void {
    if (worldWidth || worldHeight)
      this.resizeViewport({ viewportWidth: worldWidth, viewportHeight: worldHeight, scaleMode: this.scaleMode })
    this.viewport.updateViewportConfig(visibility)
  }

  toWheelMode(): void {
    this.viewport.toWheelMode()
    this.viewport.updateCursor(EDIT_MODE_CURSOR[this.modeManager.curMode ?? EDIT_MODE.SELECT])
  }

  toDragMode(): void {
    if (!this.isDragMode) this.viewport.toDragMode()
  }

  // Pictures of the bed

  showBackground(): void {
    this.viewport.bgContainer.visible = true
  }

  hideBackground(): void {
    this.viewport.bgContainer.visible = false
  }

  backgroundVisible(): boolean {
    return this.viewport.bgContainer.visible
  }

  get hasBackground(): boolean {
    return !!this.viewport.bgLayer.sprite
  }

  updateBackdrop(options?: BackdropOptions, image?: unknown): void {
    this.viewport.updateBackgroundImage(options, image)
    this.emit(CANVAS_EVENT.UPDATE_BACKDROP_RESULT, this.hasBackground)
  }

  destroyBackdrop(): void {
    this.viewport.destroyBackgroundImage()
  }

  setLocalBackdrop(image: unknown, options: LocalBackgroundOptions | null): void {
    this.viewport.setLocalBackgroundImage(image, options)
  }

  updateStageBg(object: Container): void {
    this.clearStageBg()
    this.stageBackground.addChild(object)
  }

  clearStageBg(): void {
    this.stageBackground.removeChildren()
  }

  // Points

  clientPointToViewportPoint({ x, y }: Point): Point {
    const { left, top } = this.view.getBoundingClientRect()
    return mapPoint(invertMatrix(this.viewport.getGlobalTransform()), x - left, y - top)
  }

  // Pixels

  /** A display's picture at so many pixels a unit, as far as the device can hold it. */
  getDisplayRenderData(display: Display, resolution = 1, padding = 0, region?: Rect) {
    return renderDisplayImageData((object, options) => readPixels(this.app.renderer, object, options), display, {
      scale: resolution,
      padding,
      region,
      maxSize: this.contextInfo.bitmapMaxSize,
    })
  }
}
