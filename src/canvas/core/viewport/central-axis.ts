import { Graphics } from 'pixi.js'
import { AxisLine, type AxisLineOptions } from '../plugins/axis-line'
import type { CanvasViewport } from './viewport'

/** A line that the user moves across the work area; what lies left of it is shaded. */
export class CentralAxis {
  readonly line: AxisLine
  private readonly shade = new Graphics({ label: 'AXIS_MASK', eventMode: 'none' })

  constructor(
    private readonly viewport: CanvasViewport,
    position: number,
    icon: AxisLineOptions['icon'],
    onEnd: (position: number) => void,
  ) {
    viewport.addChild(this.shade)
    const range = { min: 0, max: viewport.worldWidth }
    this.line = new AxisLine(viewport, { position, icon, range, onMove: () => this.drawShade(), onEnd })
  }

  private drawShade(): void {
    const { worldHeight } = this.viewport
    this.shade.clear().rect(0, 0, this.line.worldPosition, worldHeight).fill({ color: 0, alpha: 0.5 })
  }

  resize(stageHeight: number): void {
    this.line.resize(stageHeight)
    this.drawShade()
  }

  destroy(): void {
    this.line.destroy()
    this.shade.destroy()
  }
}
