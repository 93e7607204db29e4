import type { CanvasParts } from '../../core/parts'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'

/** A line that lies over the page until it is kept or dropped. Pointers and steps of the history pass it by. */
export class OutlinePreview {
  private display: Display | undefined

  constructor(private readonly canvas: CanvasParts) {}

  /** Shows a path; without one, nothing. */
  show(dPath: string): void {
    this.drop()
    if (!dPath) return
    const { fillColor, lineColor, layerColor, layerTag } = this.canvas.defaults.displayConfig
    const attributes = { dPath, isFill: false, fillColor, lineColor, layerColor, layerTag }
    this.display = createDisplay(DISPLAY_TYPE.PATH, attributes as never) as Display | undefined
    if (!this.display) return
    this.display.eventMode = 'none'
    this.canvas.viewport.tempLayer.addChild(this.display)
  }

  drop(): void {
    this.display?.destroy({ children: true })
    this.display = undefined
  }

  /** The line becomes an element on top of the page and is selected. */
  keep(): void {
    const { canvas, display } = this
    if (!display) return
    this.display = undefined
    canvas.page.add([display], { autoSelected: false })
    canvas.page.refresh([display])
    canvas.selection.set([display])
    canvas.history.record(display)
  }
}
