import { reportFault } from '@/common/faults'
import { sleep } from '@/common/timing'
import { isEqual } from 'es-toolkit'
import type { Size } from '@/geometry'
import { HandedOver } from '@/workers/framework/messages'
import { WorkerBasic } from '@/workers/framework/worker-basic'
import { adjustBands, runPixelSteps, type AdjustStep } from './adjust'
import { createCanvas, getImageSourceSize, type ImageSource } from './convert'
import type { Pixels } from './filters'

/** Size of the picture that is adjusted while a finger moves a slider (pixels in all). */
const DRAFT_PIXELS = 600_000
/** Size of the bands in which a picture is read (pixels). */
const BAND_PIXELS = 1 << 19
/** Time for which a picture is read before the page may do something else (ms): nobody notices it. */
const LONGEST_TURN = 20

let worker: WorkerBasic | undefined

const getWorker = (): WorkerBasic => {
  worker ??= new WorkerBasic(() => new Worker(new URL('./adjust-worker.ts', import.meta.url), { type: 'module' }))
  return worker
}

/** A picture as it came, and as its adjustments make it; every change starts from the picture as it came. */
export class AdjustedPicture {
  readonly size: Size
  private steps: readonly AdjustStep[] = []
  /** The adjusted picture as a worker has left it, until someone needs it on a canvas. */
  private bands: readonly Pixels[] | undefined
  private result: HTMLCanvasElement | undefined
  /** The pixels of the picture as it came, which are adjusted once it stays as it is. */
  private reading: Promise<Pixels[]> | undefined
  private draft: { original: ImageData; canvas: HTMLCanvasElement } | undefined

  constructor(readonly source: ImageSource) {
    this.size = getImageSourceSize(source)
  }

  /** Answers whether the picture has to be shown anew. */
  adjust(steps: readonly AdjustStep[]): boolean {
    if (isEqual(steps, this.steps)) return false
    // Values may be changed where they are kept.
    this.steps = structuredClone(steps) as AdjustStep[]
    this.bands = undefined
    this.result = undefined
    return true
  }

  get isFinished(): boolean {
    return this.steps.length === 0 || !!this.bands || !!this.result
  }

  /** The adjusted picture in all its pixels, for those who only show it. */
  get finished(): ImageSource | readonly Pixels[] {
    return this.bands ?? this.finish()
  }

  /** The picture, adjusted in all its pixels. */
  finish(): ImageSource {
    this.draft = undefined
    this.reading = undefined
    if (this.steps.length === 0) return this.source
    this.result ??= drawBands(this.bands ?? adjustBands([...readBands(this.source, this.size)], this.steps), this.size)
    this.bands = undefined
    return this.result
  }

  /**
   * Adjusts the picture without holding up the page: then `finish` has little left to do, unless something changed
   * meanwhile.
   */
  async prepare(): Promise<void> {
    const { steps } = this
    try {
      this.reading ??= readInTurns(this.source, this.size)
      const bands = await this.reading
      // What was read serves whoever asks next.
      if (this.steps !== steps || this.result) return
      this.reading = undefined
      const buffers = bands.map(({ data }) => data.buffer)
      const request = { type: 'adjust', data: new HandedOver({ bands, steps }, buffers) }
      const adjusted = await getWorker().request<Pixels[]>(request)
      if (this.steps !== steps || this.result) return
      this.bands = adjusted
      this.draft = undefined
    } catch (error) {
      reportFault('A picture could not be adjusted in the background:', error)
      this.reading = undefined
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
}

/**
 * Reads a picture from top to bottom. In one piece it would need its memory twice, on a canvas and beside it, and hold
 * up the page.
 */
function* readBands(source: ImageSource, { width, height }: Size): Generator<ImageData> {
  const rows = Math.min(height, Math.ceil(BAND_PIXELS / width))
  const isCanvas = source instanceof HTMLCanvasElement
  const context = (isCanvas ? source : createCanvas(width, rows)).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('There is no canvas to read the picture from')
  for (let top = 0; top < height; top += rows) {
    if (!isCanvas) {
      context.clearRect(0, 0, width, rows)
      context.drawImage(source, 0, -top, width, height)
    }
    yield context.getImageData(0, isCanvas ? top : 0, width, Math.min(rows, height - top))
  }
}

/** Lets the page do something else again and again. */
async function readInTurns(source: ImageSource, size: Size): Promise<Pixels[]> {
  const bands: Pixels[] = []
  let turnBegan = performance.now()
  for (const { data, width, height } of readBands(source, size)) {
    bands.push({ data, width, height })
    if (performance.now() - turnBegan < LONGEST_TURN) continue
    await sleep(0)
    turnBegan = performance.now()
  }
  return bands
}

function drawBands(bands: readonly Pixels[], { width, height }: Size): HTMLCanvasElement {
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  let top = 0
  for (const band of bands) {
    context?.putImageData(new ImageData(band.data as Uint8ClampedArray<ArrayBuffer>, band.width), 0, top)
    top += band.height
  }
  return canvas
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
