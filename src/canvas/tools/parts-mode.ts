import type { SubEditModeName } from '../core/constants'
import type { CanvasParts } from '../core/parts'
import type { SubEditMode } from '../core/modes'
import type { CanvasPlugin } from '../core/plugins/plugin'
import type { Display } from '../scene/display/display'

/**
 * The parts of one element are selected and moved as if each were an element; nothing else can be selected. The element
 * itself stays on the page and follows them, so that the page can be saved and burnt at any time.
 */
export abstract class PartsMode<Part extends Display = Display> implements SubEditMode, CanvasPlugin {
  abstract readonly name: SubEditModeName
  selectScope: Part[] = []
  private element: Display | undefined

  constructor(protected readonly canvas: CanvasParts) {}

  /** Makes the element what its parts are now. */
  protected abstract join(): void

  protected addParts(parts: readonly Part[]): void {
    for (const part of parts) this.canvas.viewport.tempLayer.addChild(part)
    this.selectScope = [...this.selectScope, ...parts]
    this.stackParts()
  }

  /** Lays the parts above each other in their order, whatever they were numbered when a step was recorded. */
  private stackParts(): void {
    this.selectScope.forEach((part, i) => {
      part.zOrder = i + 1
    })
  }

  protected open(element: Display, pageAlpha: number): void {
    // The element lies where its parts have been: they would stick to their old places.
    element.snapAble = false
    this.element = element
    this.canvas.viewport.displayLayer.alpha = pageAlpha
    this.canvas.plugins.register(this)
  }

  /** Answers the names of the parts, for steps back into the editing. */
  protected close(): string[] {
    const { canvas, selectScope } = this
    this.join()
    this.selectScope = []
    canvas.plugins.unregister(this)
    canvas.transformer.selected = []
    canvas.viewport.displayLayer.alpha = 1
    if (this.element) this.element.snapAble = true
    this.element = undefined
    const ids = selectScope.map(({ id }) => id)
    for (const part of selectScope) part.destroy({ children: true })
    return ids
  }

  afterRecord(): void {
    if (this.element) this.join()
  }

  setSelected(displays: Display[]): void {
    this.canvas.transformer.selected = displays
  }

  selectAll(): void {
    this.setSelected(this.selectScope)
  }

  afterUndo(): void {
    this.stackParts()
    this.join()
  }

  afterRedo(): void {
    this.afterUndo()
  }

  onEsc(): void {
    this.canvas.modes.updateSubEditMode(null)
  }
}
