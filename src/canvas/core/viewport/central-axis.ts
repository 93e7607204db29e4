import { Container, Graphics, Rectangle } from 'pixi.js'
import type { AxisMark } from '@/common/canvas-marks'
import { toFixedNumber } from '@/common/numbers'
import { followDrag } from '@/canvas/renderer'
import { invertMatrix, mapPoint } from '@/geometry'
import { drawSign } from './sign'
import type { CanvasViewport } from './viewport'

const COLOR = 0x28be44
const THICKNESS = 2
const THICKNESS_HELD = 3
/** Of a finger, beside the line. */
const REACH = 24

/** A line over the whole screen that stands at a place of the work area, and the shade before it. */
export class CentralAxis {
  /** Lies over the world, so that it keeps its thickness. */
  readonly line = new Container({ label: 'CENTRAL_AXIS' })
  private readonly shade = new Graphics({ label: 'AXIS_MASK', eventMode: 'none' })
  private readonly bar = new Graphics()
  private readonly stopDrag?: () => void
  private length = 0
  private at: number

  constructor(
    private readonly viewport: CanvasViewport,
    private readonly mark: AxisMark,
    private readonly onMove: (position: number) => void,
  ) {
    const { isFlat, position, range, shade = 0, signs = [] } = mark
    this.at = position
    this.line.addChild(this.bar, ...signs.map(drawSign))
    if (range) {
      this.line.cursor = isFlat ? 'ns-resize' : 'ew-resize'
      this.stopDrag = this.followFinger(range)
    } else this.line.eventMode = 'none'
    viewport.addChild(this.shade.rect(0, 0, 1, 1).fill({ color: 0, alpha: shade }))
    viewport.on('moved', this.place).on('zoomed', this.place)
  }

  private followFinger({ min, max }: NonNullable<AxisMark['range']>): () => void {
    const { line, mark, viewport } = this
    return followDrag(line, {
      start: () => {
        line.alpha = 0.5
        this.drawBar(mark.signs?.length ? THICKNESS : THICKNESS_HELD)
      },
      move: ({ global }) => {
        const { x, y } = mapPoint(invertMatrix(viewport.getGlobalTransform(undefined, false)), global.x, global.y)
        this.position = toFixedNumber(Math.min(Math.max(mark.isFlat ? y : x, min), max), 2)
        this.onMove(this.at)
      },
      end: () => {
        line.alpha = 1
        this.drawBar()
      },
    })
  }

  get position(): number {
    return this.at
  }
  set position(position: number) {
    if (position === this.at) return
    this.at = position
    this.place()
  }

  /** Of the screen. */
  resize(width: number, height: number): void {
    this.length = this.mark.isFlat ? width : height
    this.drawBar()
    this.place()
  }

  private drawBar(thickness = THICKNESS): void {
    const { bar, length } = this
    const across = (from: number, size: number): [number, number, number, number] =>
      this.mark.isFlat ? [0, from, length, size] : [from, 0, size, length]
    bar
      .clear()
      .rect(...across(0, thickness))
      .fill(COLOR)
    bar.hitArea = new Rectangle(...across(-REACH, 2 * REACH))
  }

  private readonly place = () => {
    const { line, shade, mark, viewport, at } = this
    const { worldWidth, worldHeight } = viewport
    shade.scale.set(mark.isFlat ? worldWidth : at, mark.isFlat ? at : worldHeight)
    const { x, y } = viewport.toScreen(at, at)
    line.position.set(mark.isFlat ? 0 : x, mark.isFlat ? y : 0)
    const [, ...signs] = line.children
    signs.forEach((sign, i) => {
      const { along, gap = 0, aside = 0 } = mark.signs![i]
      const place = viewport.toScreen(along, along)
      if (mark.isFlat) sign.position.set(place.x + gap, aside)
      else sign.position.set(aside, place.y + gap)
    })
  }

  destroy(): void {
    this.stopDrag?.()
    this.viewport.off('moved', this.place).off('zoomed', this.place)
    this.line.destroy({ children: true })
    this.shade.destroy()
  }
}
