import type { CanvasOptions } from './context'
import { CANVAS_EVENT } from './constants'
import type { AxisLineOptions } from './plugins/axis-line'
import type { PositionPickerOptions } from './viewport/position-picker'
import { CentralAxis } from './viewport/central-axis'
import { CanvasBus } from './plugins/bus'

/** The design canvas of a page. */
export class DCanvas extends CanvasBus {
  constructor(options?: CanvasOptions) {
    super(options)
    this.setupEvents()
    this.setupMessages()
  }

  private centralAxis: CentralAxis | undefined

  /** Marks the middle of a round object that is turned under the laser. */
  createCentralAxis(x: number, icon?: AxisLineOptions['icon']): void {
    this.destroyCentralAxis()
    this.centralAxis = new CentralAxis(this.viewport, x, icon, (at) => this.emit(CANVAS_EVENT.UPDATE_CENTRAL_AXIS, at))
    this.app.stage.addChild(this.centralAxis.line)
    this.resizeCentralAxis()
    this.on('resize', this.resizeCentralAxis)
  }

  private readonly resizeCentralAxis = () => this.centralAxis?.resize(this.app.renderer.screen.height)

  get centralAxisPosition(): number {
    return this.centralAxis?.line.worldPosition ?? 0
  }

  destroyCentralAxis(): void {
    this.off('resize', this.resizeCentralAxis)
    this.centralAxis?.destroy()
    this.centralAxis = undefined
  }

  setupAssistantEle(options: PositionPickerOptions): (confirms?: boolean) => void {
    return this.viewport.setupAssistantEle(options)
  }

  /** What the editor shows around the canvas. */
  get currentState() {
    const { viewport } = this
    return {
      ...this.getSelectedData(),
      hasBackground: this.hasBackground,
      backgroundVisible: this.backgroundVisible(),
      enableCombine: this.selectedPathsClosed,
      scaled: viewport.scaled,
      enableMoveBack: false,
      enableMoveForward: false,
      enableRedo: this.canRedo,
      enableUndo: this.canUndo,
      enableSelectElements: this.enableSelectElements,
      viewportWidth: viewport.worldWidth,
      viewportHeight: viewport.worldHeight,
      isMultiSelectMode: this.isMultiSelectMode,
    }
  }
}
