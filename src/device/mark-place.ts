import { findService, services } from '@/app/services'
import type { PositionPickerOptions } from '@/canvas/core/viewport/position-picker'

/** The application's own hints have this scene. */
const HOST_SCENE = 1

/** Lets the user point at a place of the canvas. Nothing when he gives up, or the signal ends. */
export function markPlace(hint: string, signal: AbortSignal, options: PositionPickerOptions = {}) {
  const canvas = findService('canvasStore')?.currentCanvas
  return new Promise<{ x: number; y: number } | undefined>((resolve) => {
    if (!canvas) return resolve(undefined)
    const { selected } = canvas
    canvas.clearSelected()
    const clear = canvas.setupAssistantEle(options)
    let isOver = false
    function end(place?: { x: number; y: number }) {
      if (isOver) return
      isOver = true
      canvas!.off('GET_POSITION', end)
      signal.removeEventListener('abort', cancel)
      clear()
      canvas!.executeSelect(selected)
      toast.close()
      resolve(place)
    }
    const cancel = () => end()
    canvas.once('GET_POSITION', end)
    signal.addEventListener('abort', cancel, { once: true })
    const toast = services.modal.showToast({
      ...{ icon: 'info', msg: hint, duration: 0, forbidClick: false, scene: HOST_SCENE },
      // The picker says where it stands, as a tap would.
      confirmCb: () => clear(true),
      closeCb: cancel,
    })
  })
}
