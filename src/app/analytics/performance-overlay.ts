const PERIOD_MS = 1000
const SWITCH_KEY = 'showPerformance'

function createLine(id: string, text: string) {
  return Object.assign(document.createElement('div'), { id, textContent: text })
}

function createPerformanceOverlay(): HTMLElement {
  const overlay = document.createElement('div')
  overlay.id = 'performance-display'
  overlay.style.cssText = `position: fixed; right: 10px; bottom: 10px; z-index: 9999; padding: 8px; display: flex;
    flex-direction: column; background: rgba(0, 0, 0, 0.5); color: #fff; font-size: 14px; cursor: move`
  overlay.append(
    createLine('fps-monitor', 'FPS: 0'),
    createLine('memory-monitor-used', 'Memory: N/A'),
    createLine('memory-monitor-total', 'Memory: N/A'),
  )
  document.body.append(overlay)
  return overlay
}

function startPerformanceMonitor(): void {
  const show = (id: string, text: string) => {
    const element = document.getElementById(id)
    if (element) element.textContent = text
  }
  const megabytes = (bytes: number) => `${(bytes / 1024 / 1024).toFixed(2)} MB`
  let frames = 0
  let since = performance.now()

  function onFrame() {
    frames++
    const now = performance.now()
    if (now - since >= PERIOD_MS) {
      show('fps-monitor', `FPS: ${Math.floor((frames * 1000) / (now - since))}`)
      const { memory } = performance as { memory?: { usedJSHeapSize: number; totalJSHeapSize: number } }
      if (memory) {
        show('memory-monitor-used', `Used Memory: ${megabytes(memory.usedJSHeapSize)}`)
        show('memory-monitor-total', `Total Memory: ${megabytes(memory.totalJSHeapSize)}`)
      }
      frames = 0
      since = now
    }
    requestAnimationFrame(onFrame)
  }
  requestAnimationFrame(onFrame)
}

/** Lets the pointer move an element inside the window. */
function makeDraggable(element: HTMLElement): void {
  element.style.touchAction = 'none'
  element.addEventListener('pointerdown', (down) => {
    const box = element.getBoundingClientRect()
    const grip = { x: down.clientX - box.left, y: down.clientY - box.top }
    const clamp = (value: number, limit: number) => Math.max(0, Math.min(value, limit))
    const move = (event: PointerEvent) => {
      element.style.left = `${clamp(event.clientX - grip.x, window.innerWidth - box.width)}px`
      element.style.top = `${clamp(event.clientY - grip.y, window.innerHeight - box.height)}px`
      element.style.right = element.style.bottom = 'auto'
    }
    const release = () => {
      element.style.cursor = 'move'
      element.removeEventListener('pointermove', move)
    }
    element.style.cursor = 'grabbing'
    element.setPointerCapture(down.pointerId)
    element.addEventListener('pointermove', move)
    element.addEventListener('lostpointercapture', release, { once: true })
    down.preventDefault()
  })
}

/** Developers switch the overlay on in their own storage. */
export function setupPerformanceOverlay(): void {
  if (localStorage.getItem(SWITCH_KEY) !== 'true') return
  makeDraggable(createPerformanceOverlay())
  startPerformanceMonitor()
}
