import { reportFault } from '@/common/faults'
import { isEqual } from 'es-toolkit'
import type { Size } from '@/geometry'
import { WorkerBasic } from '@/workers/framework/worker-basic'
import { runPixelSteps, type AdjustStep } from './adjust'
import { createCanvas, getImageSourceSize, type ImageSource } from './convert'

/** Size of the picture that is adjusted while a finger moves a slider (pixels in all). */
const DRAFT_PIXELS = 600_000

let worker: WorkerBasic | undefined

const getWorker = (): WorkerBasic => {
  worker ??= new WorkerBasic(() => new Worker(new URL('./adjust-worker.ts', import.meta.url), { type: 'module' }))
  return worker
}

/** A picture as it came, and as its adjustments make it; every change starts from the picture as it came. */
export class AdjustedPicture {
  readonly size: Size
  private steps: readonly AdjustStep[] = []
  private result: HTMLCanvasElement | undefined
  private draft: { original: ImageData; canvas: HTMLCanvasElement } | undefined

  constructor(readonly source: ImageSource) {
    this.size = getImageSourceSize(source)
  }

  /** Answers whether the picture has to be shown anew. */
  adjust(steps: readonly AdjustStep[]): boolean {
    if (isEqual(steps, this.steps)) return false
    // Values may be changed where they are kept.
    this.steps = structuredClone(steps) as AdjustStep[]
    this.result = undefined
    return true
  }

  get isFinished(): boolean {
    return this.steps.length === 0 || !!this.result
  }

  /** The picture, adjusted in all its pixels. */
  finish(): ImageSource {
    this.draft = undefined
    if (this.steps.length === 0) return this.source
    this.result ??= this.render(createCanvas(this.size.width, this.size.height))
    return this.result
  }

  /**
   * Adjusts the picture without holding up the page: then `finish` has nothing left to do, unless something changed
   * meanwhile.
   */
  async prepare(): Promise<void> {
    const { steps } = this
    try {
      const canvas = createCanvas(this.size.width, this.size.height)
      const pixels = readSource(canvas, this.source)
      const { data, width, height } = pixels
      const request = { type: 'adjust', data: { pixels: { data, width, height }, steps } }
      data.set(await getWorker().request<Uint8ClampedArray>(request))
      if (this.steps !== steps || this.result) return
      canvas.getContext('2d')?.putImageData(pixels, 0, 0)
      this.result = canvas
    } catch (error) {
      reportFault('A picture could not be adjusted in the background:', error)
      if (this.steps === steps) this.finish()
    }
  }

  /** Good enough to look at for a moment. */
  preview(): ImageSource {
    const { width, height } = this.size
    const scale = Math.sqrt(DRAFT_PIXELS / (width * height))
    if (this.isFinished || scale >= 1) return this.finish()
    this.draft ??= this.createDraft(scale)
    const { original, canvas } = this.draft
    const pixels = new ImageData(original.data.slice(), original.width, original.height)
    runPixelSteps(pixels, this.steps, scale)
    canvas.getContext('2d')?.putImageData(pixels, 0, 0)
    return canvas
  }

  drawSample(size: Size, steps: readonly AdjustStep[]): HTMLCanvasElement {
    const { width, height } = this.size
    const scale = Math.max(size.width / width, size.height / height)
    const canvas = createCanvas(size.width, size.height)
    const context = canvas.getContext('2d', { willReadFrequently: true })
    if (!context) return canvas
    const x = (canvas.width - width * scale) / 2
    const y = (canvas.height - height * scale) / 2
    context.imageSmoothingQuality = 'medium'
    context.drawImage(this.source, x, y, width * scale, height * scale)
    const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
    runPixelSteps(pixels, steps, scale)
    context.putImageData(pixels, 0, 0)
    return canvas
  }

  private createDraft(scale: number) {
    const canvas = createCanvas(this.size.width * scale, this.size.height * scale)
    return { canvas, original: readSource(canvas, this.source) }
  }

  private render(canvas: HTMLCanvasElement): HTMLCanvasElement {
    const pixels = readSource(canvas, this.source)
    runPixelSteps(pixels, this.steps)
    canvas.getContext('2d')?.putImageData(pixels, 0, 0)
    return canvas
  }
}

function readSource(canvas: HTMLCanvasElement, source: ImageSource): ImageData {
  const { width, height } = canvas
  // Pixels that are read and written again and again are better kept away from the graphics processor.
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) return new ImageData(width, height)
  context.imageSmoothingQuality = 'medium'
  context.drawImage(source, 0, 0, width, height)
  return context.getImageData(0, 0, width, height)
}
