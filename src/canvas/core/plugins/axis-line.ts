import { Assets, Container, Graphics, Rectangle, Sprite, type Texture } from 'pixi.js'
import { followDrag } from '@/canvas/renderer'
import { invertMatrix, mapPoint } from '@/geometry'
import type { CanvasViewport } from '../viewport/viewport'

export interface AxisLineOptions {
  /** In the world. */
  position: number
  /** The line lies flat and moves up and down. */
  isFlat?: boolean
  range: { min: number; max: number }
  color?: number
  thickness?: number
  /** A grip on the line. */
  icon?: { icon: string; x?: number; y?: number; width?: number; height?: number }
  onMove?(position: number): void
  onEnd?(position: number): void
}

/** Of a finger, beside the line. */
const REACH = 8

/** A line across the whole screen that stands at a place of the world and can be dragged. */
export class AxisLine extends Container {
  private at: number
  private readonly bar = new Graphics()
  private readonly stopDrag: () => void
  private readonly follow = () => this.place()

  constructor(
    private readonly viewport: CanvasViewport,
    private readonly options: AxisLineOptions,
  ) {
    super({ label: 'CENTRAL_AXIS', cursor: options.isFlat ? 'ns-resize' : 'ew-resize' })
    this.at = options.position
    this.addChild(this.bar)
    this.stopDrag = followDrag(this, {
      start: () => void (this.alpha = 0.5),
      move: ({ global }) => {
        const point = mapPoint(invertMatrix(this.viewport.getGlobalTransform(undefined, false)), global.x, global.y)
        const { min, max } = options.range
        this.worldPosition = Math.min(Math.max(options.isFlat ? point.y : point.x, min), max)
        options.onMove?.(this.worldPosition)
      },
      end: () => {
        this.alpha = 1
        options.onEnd?.(this.worldPosition)
      },
    })
    viewport.on('moved', this.follow).on('zoomed', this.follow)
    if (options.icon) void this.showGrip(options.icon)
    this.place()
  }

  get worldPosition(): number {
    return this.at
  }
  set worldPosition(position: number) {
    this.at = position
    this.place()
  }

  /** Spans the screen, with room for a finger beside it. */
  resize(length: number): void {
    const { isFlat, color = 0x28be44, thickness = 2 } = this.options
    const [width, height] = isFlat ? [length, thickness] : [thickness, length]
    this.bar.clear().rect(0, 0, width, height).fill(color)
    this.hitArea = isFlat ? new Rectangle(0, -REACH, length, 2 * REACH) : new Rectangle(-REACH, 0, 2 * REACH, length)
  }

  private place(): void {
    const { viewport, options } = this
    const { x, y } = viewport.toScreen(this.at, this.at)
    this.position.set(options.isFlat ? 0 : x, options.isFlat ? y : 0)
  }

  private async showGrip({ icon, x = 0, y = 0, width, height }: NonNullable<AxisLineOptions['icon']>): Promise<void> {
    const texture = await Assets.load<Texture>(icon).catch(() => undefined)
    if (!texture || this.destroyed) return
    const sprite = new Sprite({ texture, anchor: 0.5, x, y })
    sprite.setSize(width ?? texture.width, height ?? texture.height)
    this.addChild(sprite)
  }

  override destroy(): void {
    this.stopDrag()
    this.viewport.off('moved', this.follow).off('zoomed', this.follow)
    super.destroy({ children: true })
  }
}
