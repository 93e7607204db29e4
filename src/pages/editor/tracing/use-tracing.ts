import { debounce } from 'es-toolkit'
import { onBeforeUnmount, reactive, readonly, watch } from 'vue'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { useViewModel } from '@/app/view-model'
import { TracePreview, type TracedPath } from '@/canvas/tools/tracing/trace-preview'
import { DCanvasViewModel } from '@/project/canvas-manager/canvas-view-model'
import type { TraceRequest, TraceResult } from '@/workers/clients/trace-clients'
import { WorkerManager } from '@/workers/framework/worker-manager'
import { selectedPicture } from '../image-adjust/selected-picture'

const BURST = 300
/** More than this no machine and no page works through. */
const MOST = { characters: 6_000_000, curves: 100_000, paths: 2000 }

/** The thresholds for drawings and for photos. */
const THRESHOLDS = [180, 100] as const

const NOTHING = ['', 'M0,0']

function pathsOf(result: TraceResult): TracedPath[] {
  const entries = typeof result === 'string' ? [{ path: result, color: '' }] : result
  return entries
    .flatMap(({ path, color }) => {
      const channels = color ? color.split(',').map(Number) : undefined
      return [path ?? []].flat().map((dPath) => ({ dPath: dPath.trim(), color: channels }))
    })
    .filter(({ dPath }) => !NOTHING.includes(dPath))
}

const isTooMuch = (paths: readonly TracedPath[]) =>
  paths.length > MOST.paths ||
  paths.some(({ dPath }) => dPath.length > MOST.characters || (dPath.match(/c/gi)?.length ?? 0) > MOST.curves)

/** Traces the selected picture again whenever the options change, and begins with a threshold that fits it. */
export function useTracing(options: TraceRequest) {
  const canvas = services.canvasStore.pages.canvas
  const picture = selectedPicture()
  const preview = canvas && picture && new TracePreview(canvas, picture)
  const state = reactive({ isBusy: false, hasPaths: false })

  let latest = 0
  const cancels: (() => void)[] = []
  /** Ends the tracing; what was traced before stays. */
  function stop(): void {
    latest++
    trace.cancel()
    for (const cancel of cancels.splice(0)) cancel()
    state.isBusy = false
  }

  const trace = debounce(async (run: number) => {
    const fail = (error?: unknown) => {
      if (error) appLogger.error('the picture was not traced', error)
      services.modal.showToast({ icon: 'error', msg: 'editor.image_tracing.fail_to_fill_svg' })
    }
    try {
      const image = await preview!.read()
      const result = await WorkerManager.potraceWorker.convertToSvgPath(image, { ...options }, (_type, cancel) =>
        cancels.push(cancel),
      )
      if (run !== latest) return
      const paths = pathsOf(result)
      if (!paths.length || isTooMuch(paths)) fail()
      else preview!.show(paths)
      state.hasPaths ||= paths.length > 0 && !isTooMuch(paths)
    } catch (error) {
      if (run === latest) fail(error)
    } finally {
      if (run === latest) {
        cancels.length = 0
        state.isBusy = false
      }
    }
  }, BURST)

  function start(): void {
    stop()
    if (!preview) return
    state.isBusy = true
    void trace(latest)
  }
  function drop(): void {
    stop()
    preview?.drop()
    state.hasPaths = false
  }
  async function begin(): Promise<void> {
    if (!preview) return
    const run = latest
    state.isBusy = true
    try {
      const threshold = await WorkerManager.potraceWorker.suggestThreshold(await preview.read(), THRESHOLDS)
      if (run !== latest) return
      options.aberrationThreshold = threshold
    } catch {
      // A picture that can't be read is reported by the tracing.
      if (run !== latest) return
    }
    start()
  }
  void begin()
  watch(options, start)
  // The paths don't move along with their picture.
  const { uiState } = useViewModel(DCanvasViewModel)
  watch(
    () => uiState.isTransformTouch,
    (isTouched) => (isTouched ? drop() : start()),
  )
  onBeforeUnmount(drop)
  return { state: readonly(state), stop, drop, keep: () => preview?.keep() }
}
