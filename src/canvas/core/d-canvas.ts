import type { CanvasMark } from '@/common/canvas-marks'
import type { Bounds } from '@/geometry'
import type { CanvasOptions } from './context'
import { CanvasBus } from './plugins/bus'
import { MachineMarks } from './plugins/machine-marks'
import type { PositionPickerOptions } from './viewport/position-picker'

/** The design canvas of a page. */
export class DCanvas extends CanvasBus {
  constructor(options?: CanvasOptions) {
    super(options)
    this.setupEvents()
    this.setupMessages()
  }

  /** What a machine shows besides the design. Its axis may be dragged. */
  showMarks(marks: readonly CanvasMark[], onAxisMove: (position: number) => void): void {
    let plugin = this.plugins.find((each) => each instanceof MachineMarks)
    if (!plugin && marks.length) this.registerPlugin((plugin = new MachineMarks(this.app.stage, this.viewport)))
    plugin?.show(marks, onAxisMove)
  }

  setupAssistantEle(options: PositionPickerOptions): (confirms?: boolean) => void {
    return this.viewport.setupAssistantEle(options)
  }

  frameArea(bounds: Bounds): () => void {
    return this.viewport.frameArea(bounds)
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
