import type { RgbaImage } from '@/workers/algorithms/resize'
import { PointerStroke, type Curve, type Sample } from './pointer-stroke'
import { SheetHistory } from './sheet-history'
import { hasInk, inkedBox, TRACED_PER_PIXEL, traceDrawing } from './trace-drawing'

export type DrawingTool = 'pen' | 'eraser'

export interface SheetState {
  canUndo: boolean
  canRedo: boolean
  isBlank: boolean
  isDrawing: boolean
}

interface SheetParts {
  view: HTMLCanvasElement
  /** Shows how far the eraser reaches. */
  marker: HTMLElement
  onChange(state: SheetState): void
}

const INK = '#545458'
/** A finger that touches down twice within these milliseconds has bounced. */
const BOUNCE_MS = 100

/** A sheet on which one finger, pen or mouse at a time draws and erases. It fills the element that holds its view. */
export class DrawingSheet {
  tool: DrawingTool = 'pen'
  /** The tool's size in pixels of the screen. */
  size = 6

  private readonly view: HTMLCanvasElement
  private readonly marker: HTMLElement
  private readonly context: CanvasRenderingContext2D
  private readonly ratio = Math.max(window.devicePixelRatio || 1, TRACED_PER_PIXEL)
  private readonly history = new SheetHistory((picture) => this.show(picture))
  private readonly resizing = new ResizeObserver(() => this.grow())
  private stroke?: PointerStroke
  private pointerId?: number
  private lastStart = -Infinity
  /** The last step back or forth. */
  private moved: Promise<void> = Promise.resolve()

  constructor(private readonly parts: SheetParts) {
    const { view, marker } = parts
    this.view = view
    this.marker = marker
    this.context = view.getContext('2d', { willReadFrequently: true })!
    view.width = view.height = 0
    this.grow()
    this.resizing.observe(view.parentElement!)
    view.addEventListener('pointerdown', this.onDown)
    view.addEventListener('pointermove', this.onMove)
    view.addEventListener('pointerup', this.onUp)
    view.addEventListener('pointercancel', this.onUp)
  }

  get state(): SheetState {
    const { canUndo, canRedo, isBlank } = this.history
    return { canUndo, canRedo, isBlank, isDrawing: !!this.stroke }
  }

  undo = (): Promise<void> => this.go(-1)
  redo = (): Promise<void> => this.go(1)

  /** The drawing as paths; see `traceDrawing`. */
  async toSvg(): Promise<string> {
    await this.moved.catch(() => undefined)
    const box = inkedBox(this.picture())
    if (!box) throw new Error('the sheet is blank')
    return traceDrawing(this.view, box, this.ratio)
  }

  close(): void {
    this.resizing.disconnect()
    this.history.close()
  }

  private async go(by: -1 | 1): Promise<void> {
    if (this.stroke) return
    this.lastStart = -Infinity
    try {
      this.moved = this.history.go(by)
      this.reportState()
      await this.moved
    } finally {
      this.reportState()
    }
  }

  private reportState(): void {
    this.parts.onChange(this.state)
  }

  private picture(): RgbaImage {
    return this.context.getImageData(0, 0, this.view.width, this.view.height)
  }

  private show(picture?: RgbaImage): void {
    const { context, view } = this
    context.clearRect(0, 0, view.width, view.height)
    if (picture) context.putImageData(new ImageData(picture.data, picture.width, picture.height), 0, 0)
  }

  /** A turned tablet gives more room; what then lies beside the screen is kept. */
  private grow(): void {
    const { view, ratio } = this
    const { clientWidth, clientHeight } = view.parentElement!
    const width = Math.max(view.width, Math.round(clientWidth * ratio))
    const height = Math.max(view.height, Math.round(clientHeight * ratio))
    if (width === view.width && height === view.height) return
    const picture = view.width && view.height ? this.picture() : undefined
    view.width = width
    view.height = height
    view.style.width = `${width / ratio}px`
    view.style.height = `${height / ratio}px`
    this.show(picture)
  }

  private readonly onDown = (event: PointerEvent): void => {
    if (this.stroke || event.button !== 0 || this.history.isMoving) return
    if (event.pointerType === 'touch' && event.timeStamp - this.lastStart <= BOUNCE_MS) return
    this.lastStart = event.timeStamp
    this.pointerId = event.pointerId
    this.view.setPointerCapture(event.pointerId)
    const start = this.place(event)
    this.stroke = new PointerStroke(start)
    // Next to no way: the round ends of the line make it a dot.
    this.draw({ from: start, bend: start, to: { x: start.x + 0.01, y: start.y + 0.01 } })
    this.mark(start)
    this.reportState()
  }

  private readonly onMove = (event: PointerEvent): void => {
    if (!this.stroke || event.pointerId !== this.pointerId) return
    const between = event.getCoalescedEvents?.() ?? []
    for (const passed of between.length ? between : [event]) {
      const curve = this.stroke.moveTo(this.place(passed))
      if (curve) this.draw(curve)
    }
    this.mark(this.place(event))
  }

  private readonly onUp = ({ pointerId }: PointerEvent): void => {
    if (!this.stroke || pointerId !== this.pointerId) return
    this.draw(this.stroke.end())
    this.stroke = undefined
    this.marker.hidden = true
    const picture = this.picture()
    const isBlank = !hasInk(picture)
    if (!isBlank || !this.history.isBlank) this.history.record(isBlank ? undefined : picture)
    this.reportState()
  }

  private place({ clientX, clientY, timeStamp }: PointerEvent): Sample {
    const { left, top } = this.view.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top, time: timeStamp }
  }

  private draw({ from, bend, to }: Curve): void {
    const { context, ratio } = this
    context.save()
    context.scale(ratio, ratio)
    context.globalCompositeOperation = this.tool === 'eraser' ? 'destination-out' : 'source-over'
    context.strokeStyle = INK
    context.lineWidth = this.size
    context.lineCap = 'round'
    context.beginPath()
    context.moveTo(from.x, from.y)
    context.quadraticCurveTo(bend.x, bend.y, to.x, to.y)
    context.stroke()
    context.restore()
  }

  private mark({ x, y }: Sample): void {
    const { marker, size } = this
    marker.hidden = this.tool !== 'eraser'
    marker.style.width = marker.style.height = `${size}px`
    marker.style.translate = `${x - size / 2}px ${y - size / 2}px`
  }
}
