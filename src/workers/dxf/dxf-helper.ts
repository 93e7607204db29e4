import { newId } from '@/common/ids'
import { WorkerBasic } from '../framework/worker-basic'
import { readInput, type ConvertedDxf, type DxfInput } from './types'

/** Services of the application for the work on drawings. */
export interface DxfFiles {
  /** The host's algorithm kit; without it the worker does all. */
  wasmKit?: { process_path(path: string, tolerance: number): Promise<string> }
  fileHelper: {
    saveFileWithFetch(type: 'temporary', path: string, data: string): Promise<{ filePath: string }>
    readText(path: string): Promise<string>
  }
}

interface Preprocessor {
  preprocess(input: DxfInput): Promise<ConvertedDxf>
  destroy(): void
}

/** A damaged drawing can hold its reader for ever. */
const LONGEST_WORK = 120_000

export class DxfWorkerClient extends WorkerBasic implements Preprocessor {
  constructor() {
    super(() => new Worker(new URL('../scripts/dxf-worker.ts', import.meta.url), { type: 'module' }))
  }

  preprocess(input: DxfInput): Promise<ConvertedDxf> {
    return this.ask('preprocess', input)
  }

  convert(input: DxfInput): Promise<ConvertedDxf> {
    return this.ask('convert', input)
  }

  private async ask(type: string, data: DxfInput): Promise<ConvertedDxf> {
    try {
      return await this.request<ConvertedDxf>({ type, data }, LONGEST_WORK)
    } catch (error) {
      this.destroy()
      throw error
    }
  }
}

/** Has the host's kit close the contours. */
export class NativeDxfPreprocessor implements Preprocessor {
  constructor(
    private readonly host: Required<DxfFiles>,
    private readonly converter: Pick<DxfWorkerClient, 'convert' | 'destroy'> = new DxfWorkerClient(),
  ) {}

  async preprocess(input: DxfInput): Promise<ConvertedDxf> {
    const { wasmKit, fileHelper } = this.host
    const { svg, leftOut } = await this.converter.convert(input)
    // Several drawings may be on their way at once.
    const name = `/process_path-${newId()}.source`
    const { filePath } = await fileHelper.saveFileWithFetch('temporary', name, svg)
    const result = await wasmKit.process_path(filePath, readInput(input).precision)
    return { svg: await fileHelper.readText(result), leftOut }
  }

  destroy(): void {
    this.converter.destroy()
  }
}

/** Makes drawings into SVG documents with closed contours. */
export class DxfHelper implements Preprocessor {
  private readonly route: Preprocessor

  constructor({ wasmKit, fileHelper }: DxfFiles) {
    this.route = wasmKit ? new NativeDxfPreprocessor({ wasmKit, fileHelper }) : new DxfWorkerClient()
  }

  preprocess(input: DxfInput): Promise<ConvertedDxf> {
    return this.route.preprocess(input)
  }

  destroy(): void {
    this.route.destroy()
  }
}
