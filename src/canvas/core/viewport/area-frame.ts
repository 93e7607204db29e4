import { clamp } from 'es-toolkit'
import { Circle, Container, Graphics, Rectangle } from 'pixi.js'
import { followDrag, type CanvasPointerEvent } from '@/canvas/renderer'
import type { Bounds, Point } from '@/geometry'
import type { CanvasViewport } from './viewport'

const COLOR = 0x28be44
/** Of what lies beside it. */
const SHADE = 0.4
/** Pixels of the screen. */
const LINE = 2
const HANDLE = 7
const FINGER = 24
/** Millimetres. */
const SMALLEST = 5

/** The two sides that each corner moves. */
const CORNERS = [
  ['minX', 'minY'],
  ['maxX', 'minY'],
  ['maxX', 'maxY'],
  ['minX', 'maxY'],
] as const

/** A frame that the user brings around something: by its corners, or as a whole. */
export class AreaFrame extends Container {
  private readonly shade = new Graphics({ eventMode: 'none' })
  private readonly line = new Graphics({ cursor: 'move' })
  private readonly handles = CORNERS.map((_, i) => new Graphics({ cursor: i % 2 ? 'nesw-resize' : 'nwse-resize' }))
  private readonly stopDrags: readonly (() => void)[]
  /** From its first corner to the finger that moves the frame. */
  private grip: Point = { x: 0, y: 0 }

  constructor(
    private readonly viewport: CanvasViewport,
    readonly bounds: Bounds,
  ) {
    super({ label: 'areaFrame' })
    this.addChild(this.shade, this.line, ...this.handles)
    this.stopDrags = [
      followDrag(this.line, {
        start: (event) => {
          const { x, y } = event.getLocalPosition(this)
          this.grip = { x: x - bounds.minX, y: y - bounds.minY }
        },
        move: (event) => this.moveTo(event.getLocalPosition(this)),
      }),
      ...this.handles.map((handle, i) => followDrag(handle, { move: (event) => this.pull(i, event) })),
    ]
    viewport.addChild(this)
    viewport.on('zoomed', this.draw)
    this.draw()
  }

  private moveTo({ x, y }: Point): void {
    const { bounds, grip, viewport } = this
    const [width, height] = [bounds.maxX - bounds.minX, bounds.maxY - bounds.minY]
    bounds.minX = clamp(x - grip.x, 0, viewport.worldWidth - width)
    bounds.minY = clamp(y - grip.y, 0, viewport.worldHeight - height)
    bounds.maxX = bounds.minX + width
    bounds.maxY = bounds.minY + height
    this.draw()
  }

  private pull(corner: number, event: CanvasPointerEvent): void {
    const { bounds, viewport } = this
    const { x, y } = event.getLocalPosition(this)
    const [acrossSide, downSide] = CORNERS[corner]
    if (acrossSide === 'minX') bounds.minX = clamp(x, 0, bounds.maxX - SMALLEST)
    else bounds.maxX = clamp(x, bounds.minX + SMALLEST, viewport.worldWidth)
    if (downSide === 'minY') bounds.minY = clamp(y, 0, bounds.maxY - SMALLEST)
    else bounds.maxY = clamp(y, bounds.minY + SMALLEST, viewport.worldHeight)
    this.draw()
  }

  /** Lines and handles keep their size on the screen. */
  private readonly draw = () => {
    const { bounds, viewport } = this
    const { minX, minY, maxX, maxY } = bounds
    const box = [minX, minY, maxX - minX, maxY - minY] as const
    const pixel = 1 / viewport.scaled
    this.shade
      .clear()
      .rect(0, 0, viewport.worldWidth, viewport.worldHeight)
      .fill({ color: 0, alpha: SHADE })
      .rect(...box)
      .cut()
    this.line
      .clear()
      .rect(...box)
      .stroke({ color: COLOR, width: LINE * pixel })
    this.line.hitArea = new Rectangle(...box)
    this.handles.forEach((handle, i) => {
      const [acrossSide, downSide] = CORNERS[i]
      const [x, y] = [bounds[acrossSide], bounds[downSide]]
      handle
        .clear()
        .circle(x, y, HANDLE * pixel)
        .fill(0xffffff)
        .stroke({ color: COLOR, width: LINE * pixel })
      handle.hitArea = new Circle(x, y, FINGER * pixel)
    })
  }

  override destroy(): void {
    for (const stop of this.stopDrags) stop()
    this.viewport.off('zoomed', this.draw)
    super.destroy({ children: true })
  }
}
