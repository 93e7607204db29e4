import { watch } from 'vue'
import { services } from '@/app/services'
import type { DCanvas } from '@/canvas/core/d-canvas'
import type { PositionPickerOptions } from '@/canvas/core/viewport/position-picker'
import { boundsToRectangle, rectToBounds, type Point, type Rect } from '@/geometry'
import type { ToastRequest } from '@/kit'

/** Toasts of the application with buttons to confirm and to close; and with a labelled one. */
const CONFIRM = 1
const LABELLED = 2

/** Tool on the canvas with which the user answers. */
interface Aid {
  confirm(): void
  remove(): void
}

/** What is asked about a page has no place on another: it ends when `where` changes, as well as with the signal. */
export function whileHere(where: () => unknown, signal: AbortSignal): AbortSignal {
  const left = new AbortController()
  watch(where, () => left.abort(), { once: true })
  return AbortSignal.any([signal, left.signal])
}

/** Nothing when he gives up, or the signal ends. */
function askOnCanvas<Answer>(
  hint: ToastRequest,
  signal: AbortSignal,
  show: (canvas: DCanvas, end: (answer?: Answer) => void) => Aid,
): Promise<Answer | undefined> {
  const canvas = services.canvasStore.pages.canvas
  return new Promise((resolve) => {
    if (!canvas || signal.aborted) return resolve(undefined)
    const { selection } = canvas
    const { displays: selected } = selection
    selection.clear()
    let isOver = false
    function end(answer?: Answer) {
      if (isOver) return
      isOver = true
      signal.removeEventListener('abort', cancel)
      aid.remove()
      selection.set(selected)
      toast.close()
      resolve(answer)
    }
    const cancel = () => end()
    const aid = show(canvas, end)
    signal.addEventListener('abort', cancel, { once: true })
    const answers = { confirmCb: aid.confirm, customCb: aid.confirm, closeCb: cancel }
    const toast = services.modal.showToast({ icon: 'info', duration: 0, forbidClick: false, ...hint, ...answers })
  })
}

/** Lets the user point at a place of the canvas. */
export const markPlace = (hint: string, signal: AbortSignal, options: PositionPickerOptions = {}) =>
  askOnCanvas<Point>({ msg: hint, scene: CONFIRM }, signal, (canvas, end) => {
    const clear = canvas.viewport.askForPlace(options)
    canvas.once('GET_POSITION', end)
    return {
      // The picker says where it stands, as a tap would.
      confirm: () => clear(true),
      remove() {
        canvas.off('GET_POSITION', end)
        clear()
      },
    }
  })

/** Lets the user bring a frame around something. */
export const frameArea = (hint: string, confirmText: string, signal: AbortSignal, area: Rect) =>
  askOnCanvas<Rect>({ msg: hint, scene: LABELLED, btnLabel: confirmText, closeable: true }, signal, (canvas, end) => {
    const bounds = rectToBounds(area)
    const remove = canvas.viewport.frameArea(bounds)
    return { confirm: () => end(boundsToRectangle(bounds)), remove }
  })
