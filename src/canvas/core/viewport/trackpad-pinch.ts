/** Pixels that a wheel turns to make the design twice as large. */
const DOUBLING = 180

/** Safari's own event. */
type GestureEvent = MouseEvent & { scale: number }

/**
 * Safari tells of a pinch on a trackpad by events of its own, and enlarges the whole page. Here it zooms the design, by
 * the turns of a wheel with Ctrl that other browsers make of it.
 */
export function zoomByTrackpad(view: HTMLElement): void {
  let last = 1
  view.addEventListener('gesturestart', (event) => {
    event.preventDefault()
    last = 1
  })
  view.addEventListener('gesturechange', (event) => {
    event.preventDefault()
    // Fingers on glass zoom already.
    if (navigator.maxTouchPoints) return
    const { scale, clientX, clientY } = event as GestureEvent
    const deltaY = -DOUBLING * Math.log2(scale / last)
    last = scale
    view.dispatchEvent(
      new WheelEvent('wheel', { ctrlKey: true, deltaY, clientX, clientY, bubbles: true, cancelable: true }),
    )
  })
}
