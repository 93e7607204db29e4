import { debounce } from 'es-toolkit'
import { onBeforeUnmount, reactive, readonly, watch } from 'vue'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { useViewModel } from '@/app/view-model'
import { TracePreview, type TracedPath } from '@/canvas/tools/tracing/trace-preview'
import { DCanvasViewModel } from '@/project/canvas-manager/canvas-view-model'
import type { TraceRequest } from '@/workers/clients/trace-clients'
import { WorkerManager } from '@/workers/framework/worker-manager'
import { selectedPicture } from '../image-adjust/selected-picture'
import { isTooMuch, pathsOf } from './traced-paths'

/** Time without a further change of the options after which the picture is traced (ms). */
const BURST_MS = 300

/** Thresholds for drawings and for photos. */
const THRESHOLDS = [180, 100] as const

const showFailure = () => void services.modal.showToast({ icon: 'error', msg: 'editor.image_tracing.fail_to_fill_svg' })

/** Traces one picture, as often as asked. Only the latest run counts. Without a picture it does nothing. */
class Tracing {
  readonly state = reactive({ isBusy: false, hasPaths: false })
  private latest = 0
  private readonly cancels: (() => void)[] = []
  private readonly traceSoon = debounce((run: number) => this.trace(run), BURST_MS)

  constructor(
    private readonly preview: TracePreview | undefined,
    private readonly options: TraceRequest,
  ) {}

  /** Begins with a threshold that fits the picture. */
  async begin(): Promise<void> {
    if (!this.preview) return
    const run = this.latest
    this.state.isBusy = true
    try {
      const picture = await this.preview.read()
      const threshold = await WorkerManager.potraceWorker.suggestThreshold(picture, THRESHOLDS)
      if (run !== this.latest) return
      this.options.aberrationThreshold = threshold
    } catch {
      // A picture that can't be read is reported by the tracing.
      if (run !== this.latest) return
    }
    this.start()
  }

  start(): void {
    this.stop()
    if (!this.preview) return
    this.state.isBusy = true
    this.traceSoon(this.latest)
  }

  /** Ends the run; what was traced before stays. */
  stop(): void {
    this.latest++
    this.traceSoon.cancel()
    for (const cancel of this.cancels.splice(0)) cancel()
    this.state.isBusy = false
  }

  drop(): void {
    this.stop()
    this.preview?.drop()
    this.state.hasPaths = false
  }

  keep(): void {
    this.preview?.keep()
  }

  private async trace(run: number): Promise<void> {
    try {
      const picture = await this.preview!.read()
      const result = await WorkerManager.potraceWorker.convertToSvgPath(picture, { ...this.options }, (_type, cancel) =>
        this.cancels.push(cancel),
      )
      if (run === this.latest) this.show(pathsOf(result))
    } catch (error) {
      if (run !== this.latest) return
      appLogger.error('the picture was not traced', error)
      showFailure()
    } finally {
      if (run === this.latest) {
        this.cancels.length = 0
        this.state.isBusy = false
      }
    }
  }

  private show(paths: TracedPath[]): void {
    if (!paths.length || isTooMuch(paths)) return showFailure()
    this.preview!.show(paths)
    this.state.hasPaths = true
  }
}

/** Traces the selected picture, and again whenever the options change. */
export function useTracing(options: TraceRequest) {
  const canvas = services.canvasStore.pages.canvas
  const picture = selectedPicture()
  const tracing = new Tracing(canvas && picture && new TracePreview(canvas, picture), options)
  void tracing.begin()
  watch(options, () => tracing.start())
  // The paths don't move along with their picture.
  const { uiState } = useViewModel(DCanvasViewModel)
  watch(
    () => uiState.isTransformTouch,
    (isTouched) => (isTouched ? tracing.drop() : tracing.start()),
  )
  onBeforeUnmount(() => tracing.drop())
  return {
    state: readonly(tracing.state),
    stop: () => tracing.stop(),
    drop: () => tracing.drop(),
    keep: () => tracing.keep(),
  }
}
