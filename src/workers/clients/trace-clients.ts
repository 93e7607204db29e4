import { reportFault } from '@/common/faults'
import type { TraceBitmap } from '../algorithms/colour-clusters'
import type { RgbaImage } from '../algorithms/resize'
import { documentPath } from '../algorithms/trace-document'
import { errorText } from '../framework/messages'
import { WorkerPool, type AddCallback } from '../framework/worker-pool'
import { SvgPathCombinedHelper, type GroupingEntry } from './path-clients'

export interface TraceRequest {
  /** Largest difference between colours of one layer, 0 to 255. */
  aberrationThreshold: number
  turdsize: number
  alphamax: number
  layeredByColor: boolean
}

/** Layers by colour, or one path text; "cancel" when cancelled, empty when it failed. */
export type TraceResult = GroupingEntry[] | string

const failedResult = (error: unknown): string => {
  if (errorText(error) === 'cancel') return 'cancel'
  reportFault('A picture could not be traced:', error)
  return ''
}

export class PotraceHelper extends WorkerPool {
  private svgPathCombinedHelper: SvgPathCombinedHelper | undefined

  constructor() {
    super(() => new Worker(new URL('../scripts/trace-worker.ts', import.meta.url), { type: 'module' }), 3)
  }

  /** The widest threshold at which an image stays what it is; takes its pixels away. */
  suggestThreshold({ data, width, height }: RgbaImage, thresholds: readonly [number, number]): Promise<number> {
    const params = [{ data, width, height }, thresholds]
    return this.executeTask({ type: 'suggestThreshold', params, buffers: [data.buffer] })
  }

  /** Takes the pixels of the image away: they go to the worker without being copied. */
  async convertToSvgPath(image: RgbaImage, options: TraceRequest, addCallback?: AddCallback): Promise<TraceResult> {
    try {
      const { data, width, height } = image
      const params = [{ data, width, height }, options.aberrationThreshold, width, height]
      const task = { type: 'imageDataToBitmap', params, buffers: [data.buffer], addCallback }
      return await this.generatorPath(await this.executeTask<Record<string, TraceBitmap>>(task), options, addCallback)
    } catch (error) {
      return failedResult(error)
    }
  }

  /** A document for each outline of a bitmap, whose pixels it takes away. */
  findPath(
    bitmap: TraceBitmap,
    { aberrationThreshold = 0, turdsize = 2, alphamax = 1 }: Partial<TraceRequest> = {},
    addCallback?: AddCallback,
  ): Promise<string[]> {
    return this.executeTask({
      type: 'findPath',
      params: [bitmap, aberrationThreshold, turdsize, alphamax],
      buffers: [bitmap.pixels.buffer],
      addCallback,
    })
  }

  async generatorPath(
    bitmaps: Record<string, TraceBitmap>,
    options: TraceRequest,
    addCallback?: AddCallback,
  ): Promise<TraceResult> {
    try {
      const entries = await Promise.all(
        Object.entries(bitmaps).map(async ([color, bitmap]): Promise<GroupingEntry> => ({
          path: await this.findPath(bitmap, options, addCallback),
          color,
        })),
      )
      if (options.layeredByColor) return await this.combinedPath(entries, addCallback)
      return entries.map(({ path }) => path?.map((svg) => ` ${documentPath(svg)}`).join('') ?? '').join(' ')
    } catch (error) {
      return failedResult(error)
    }
  }

  combinedPath(entries: GroupingEntry[], addCallback?: AddCallback): Promise<GroupingEntry[]> {
    this.svgPathCombinedHelper ??= new SvgPathCombinedHelper()
    return this.svgPathCombinedHelper.combinedPath(entries, addCallback)
  }
}

export class CenterTracingHelper extends WorkerPool {
  constructor() {
    super(() => new Worker(new URL('../scripts/centre-line-worker.ts', import.meta.url), { type: 'module' }), 3)
  }

  /** Path texts in the order of the images; "cancel" when cancelled, empty when it failed. */
  async genCenterTrace(
    images: RgbaImage[],
    { aberrationThreshold }: { aberrationThreshold?: number } = {},
    addCallback?: AddCallback,
  ): Promise<string[] | string> {
    try {
      return await Promise.all(
        images.map(async (image) => {
          const fixed = await this.executeTask({ type: 'fixTransparentPix', params: [image], addCallback })
          const params = [fixed, aberrationThreshold]
          return (await this.executeTask<string>({ type: 'genCenterTrace', params, addCallback })).trim()
        }),
      )
    } catch (error) {
      return failedResult(error)
    }
  }
}
