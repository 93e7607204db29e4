import { debounce } from 'es-toolkit'
import { onBeforeUnmount, reactive, readonly, watch } from 'vue'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { useViewModel } from '@/app/view-model'
import { OutlinePreview, readOutlineSource } from '@/canvas/tools/outline'
import { DCanvasViewModel } from '@/project/canvas-manager/canvas-view-model'
import { getOutlinePath } from '@/project/canvas-manager/outline-path'

const BURST_MS = 300

interface OutlineRequest {
  /** The distance in millimetres; below 0 the line lies within the selection. */
  offset: number
  addBitmapInner: boolean
}

/** A line around the selection that follows it while the panel is open. */
export function useOutline(request: () => OutlineRequest) {
  const { uiState } = useViewModel(DCanvasViewModel)
  const canvas = services.canvasStore.pages.canvas
  const preview = canvas && new OutlinePreview(canvas)
  const state = reactive({ isBusy: false, hasOutline: false })

  let latest = 0
  /** The outline that is being made. One follows the other: they share their workers. */
  let running = Promise.resolve()

  function drop() {
    latest++
    compute.cancel()
    preview?.drop()
    state.isBusy = false
    state.hasOutline = false
  }

  const compute = debounce((run: number) => {
    running = running.then(async () => {
      if (run !== latest || !canvas) return
      const { offset, addBitmapInner } = request()
      const path = await readOutlineSource(canvas, canvas.selection.displays, offset)
        .then((source) => getOutlinePath(source, offset, { addBitmapInner }))
        .catch((error) => void appLogger.error('no outline was made', error))
      if (run !== latest) return
      preview?.show(path ?? '')
      state.isBusy = false
      state.hasOutline = !!path
    })
  }, BURST_MS)

  function generate() {
    state.isBusy = true
    compute(++latest)
  }

  // While a finger moves the selection, the old line would only be in the way.
  let isOutdated = false
  watch(
    () => uiState.selectedAttrs,
    () => {
      if (!uiState.isTransformTouch) return generate()
      isOutdated = true
      drop()
    },
  )
  watch(
    () => uiState.isTransformTouch,
    (isTouched) => {
      if (isTouched || !isOutdated) return
      isOutdated = false
      generate()
    },
  )
  watch(request, generate, { immediate: true })
  onBeforeUnmount(drop)

  return { state: readonly(state), drop, keep: () => preview?.keep() }
}
