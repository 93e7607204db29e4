import { onBeforeUnmount, onMounted } from 'vue'

/**
 * While the calling component is mounted, the browser asks before it closes or reloads a page that has work to lose.
 */
export function useClosingQuestion(hasWork: () => boolean): void {
  const askIfNeeded = (event: Event) => {
    if (hasWork()) event.preventDefault()
  }
  onMounted(() => addEventListener('beforeunload', askIfNeeded))
  onBeforeUnmount(() => removeEventListener('beforeunload', askIfNeeded))
}
