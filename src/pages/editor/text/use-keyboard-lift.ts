import { onMounted, onUnmounted, ref } from 'vue'
import { services } from '@/app/services'

/** Less is the browser's own bar. */
const LOWEST_KEYBOARD = 100
const ROOM = 44

/** How far the canvas moves, so that the text that is being written stays above the phone's keyboard; zero or less. */
export function useKeyboardLift() {
  const lift = ref(0)

  function measure(): void {
    const canvas = services.canvasStore.pages.canvas
    const screen = window.innerHeight
    const keyboard = screen - (window.visualViewport?.height ?? screen)
    const before = lift.value
    lift.value = 0
    if (
      keyboard < LOWEST_KEYBOARD ||
      canvas?.modes.curSubEditModeName !== 'TEXT_EDIT' ||
      !canvas.selection.displays.length
    )
      return
    const { x, y, height } = canvas.viewport.boundsInWorld([...canvas.selection.displays])
    const { top } = canvas.view.getBoundingClientRect()
    const room = screen - keyboard - (top - before) - canvas.viewport.toScreen(x, y + height).y
    if (room < 0) lift.value = Math.max(room, -keyboard) - ROOM
  }

  onMounted(() => window.visualViewport?.addEventListener('resize', measure))
  onUnmounted(() => window.visualViewport?.removeEventListener('resize', measure))
  return lift
}
