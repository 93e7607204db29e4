import { onBeforeUnmount, ref, watch, type Ref } from 'vue'

const PRESS = ['touchstart', 'mousedown'] as const
const RELEASE = ['touchend', 'touchcancel', 'mouseup'] as const

/** Whether an icon inside the holder is held down; an icon that leads the text is no control and does not count. */
export function usePressedIcon(holder: Ref<HTMLElement | undefined>): Ref<boolean> {
  const pressed = ref(false)
  const onPress = (event: Event) => {
    const icon = (event.target as Element).closest('.kit-icon, .svg-icon')
    pressed.value = !!icon && !!icon.previousSibling
  }
  const onRelease = () => {
    pressed.value = false
  }
  watch(holder, (element) => {
    for (const name of PRESS) element?.addEventListener(name, onPress, { passive: true })
    for (const name of RELEASE) document.addEventListener(name, onRelease, { passive: true })
  })
  onBeforeUnmount(() => RELEASE.forEach((name) => document.removeEventListener(name, onRelease)))
  return pressed
}
