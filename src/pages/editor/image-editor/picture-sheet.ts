import type { Point, Rect } from '@/geometry'
import { findContentEdges, readPixels } from '@/canvas/scene/image/clip'
import { createCanvas } from '@/canvas/scene/image/convert'
import { floodFillTransparent } from '@/canvas/scene/image/flood-fill'
import type { Curve } from '../drawing-board/pointer-stroke'
import { SheetHistory } from '../drawing-board/sheet-history'

/** What is left of a picture, in its pixels; nothing when all of it is transparent. */
function findContent(picture: ImageData): Rect | undefined {
  const edges = findContentEdges(picture)
  if (!edges.length) return undefined
  let left = Infinity
  let right = 0
  for (let i = 0; i < edges.length; i += 4) {
    left = Math.min(left, edges[i])
    right = Math.max(right, edges[i + 2])
  }
  const top = edges[1]
  const bottom = edges[edges.length - 1]
  return { x: left, y: top, width: right - left + 1, height: bottom - top + 1 }
}

export function eraseCurve(context: CanvasRenderingContext2D, { from, bend, to }: Curve, width: number): void {
  context.save()
  context.globalCompositeOperation = 'destination-out'
  context.lineWidth = width
  context.lineCap = 'round'
  context.beginPath()
  context.moveTo(from.x, from.y)
  context.quadraticCurveTo(bend.x, bend.y, to.x, to.y)
  context.stroke()
  context.restore()
}

/** A copy of a picture from which parts are taken away, step by step. All measures are its pixels. */
export class PictureSheet {
  content: Rect | undefined
  private readonly context: CanvasRenderingContext2D
  private readonly history: SheetHistory

  constructor(
    readonly canvas: HTMLCanvasElement,
    private readonly onChange: () => void,
  ) {
    this.context = canvas.getContext('2d', { willReadFrequently: true })!
    const picture = readPixels(canvas)
    this.content = findContent(picture)
    this.history = new SheetHistory((step) => {
      const { data, width, height } = step!
      const shown = new ImageData(data, width, height)
      this.context.putImageData(shown, 0, 0)
      this.content = findContent(shown)
    }, picture)
  }

  get canUndo(): boolean {
    return this.history.canUndo
  }

  get canRedo(): boolean {
    return this.history.canRedo
  }

  /** Another step is about to be shown. */
  get isMoving(): boolean {
    return this.history.isMoving
  }

  async go(by: -1 | 1): Promise<void> {
    const moved = this.history.go(by)
    this.onChange()
    await moved.finally(this.onChange)
  }

  /** A piece of a stroke; `record` ends the stroke. */
  erase(curve: Curve, width: number): void {
    eraseCurve(this.context, curve, width)
  }

  /** Takes away what hangs together with a point and has its colour. */
  clearAround(at: Point, tolerance: number): void {
    const x = Math.floor(at.x)
    const y = Math.floor(at.y)
    const isPictured = this.context.getImageData(x, y, 1, 1).data[3] > 0
    if (!isPictured) return
    const picture = readPixels(this.canvas)
    const { data, width, height } = picture
    floodFillTransparent(data, width, height, x, y, tolerance)
    this.context.putImageData(picture, 0, 0)
    this.record(picture)
  }

  /** Clears all but a part of the picture. */
  cut({ x, y, width, height }: Rect): void {
    const [left, top, right, bottom] = [x, y, x + width, y + height].map(Math.round)
    const { context, canvas } = this
    context.clearRect(0, 0, canvas.width, top)
    context.clearRect(0, bottom, canvas.width, canvas.height)
    context.clearRect(0, top, left, bottom - top)
    context.clearRect(right, top, canvas.width, bottom - top)
    this.record()
  }

  record(picture = readPixels(this.canvas)): void {
    this.content = findContent(picture)
    this.history.record(picture)
    this.onChange()
  }

  /** What is left, without its transparent border. */
  takeContent(): HTMLCanvasElement | undefined {
    if (!this.content) return undefined
    const { x, y, width, height } = this.content
    const part = createCanvas(width, height)
    part.getContext('2d')!.drawImage(this.canvas, -x, -y)
    return part
  }

  close(): void {
    this.history.close()
  }
}
