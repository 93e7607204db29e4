import { throttle } from 'es-toolkit'
import type { Size } from '@/geometry'
import type { CanvasTransformer } from '../transformer/canvas-transformer'
import { Ruler, type RulerOptions } from '../viewport/ruler'
import type { CanvasViewport } from '../viewport/viewport'
import { CANVAS_PLUGIN_TYPE, type CanvasPlugin } from './plugin'

const REDRAW_EVERY = 60

/** Keeps the rulers with the canvas. */
export class RulerPlugin implements CanvasPlugin {
  readonly name = 'ruler'
  readonly type = CANVAS_PLUGIN_TYPE
  private readonly ruler: Ruler

  constructor(stage: Size, options?: Partial<RulerOptions>) {
    this.ruler = new Ruler(stage, options)
  }

  getDisplayObject(): Ruler {
    return this.ruler
  }

  init({ scaled, x, y }: CanvasViewport): void {
    this.ruler.zoom(scaled, x, y)
  }

  readonly zoom = throttle(
    (viewport: CanvasViewport) => {
      if (!this.ruler.destroyed) this.init(viewport)
    },
    REDRAW_EVERY,
    { edges: ['leading', 'trailing'] },
  )

  onViewportMove(viewport: CanvasViewport): void {
    this.zoom(viewport)
  }

  onViewportScale(viewport: CanvasViewport): void {
    this.zoom(viewport)
  }

  onTransformerSelect({ worldGroupBounds }: CanvasTransformer): void {
    this.ruler.highlight(worldGroupBounds)
  }

  onTransformerChange(transformer: CanvasTransformer): void {
    this.onTransformerSelect(transformer)
  }

  updateConfig(options: Partial<RulerOptions>): void {
    this.ruler.updateOptions(options)
  }

  resize(width: number, height: number): void {
    this.ruler.resize(width, height)
  }

  destroy(): void {
    this.zoom.cancel()
    this.ruler.destroy({ children: true, texture: true, textureSource: true })
  }
}
