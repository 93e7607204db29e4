import { onBeforeUnmount, onMounted } from 'vue'

/**
 * From now on the browser asks before it closes or reloads a page that has work to lose. Answers what ends that.
 */
export function askBeforeClosing(hasWork: () => boolean): () => void {
  const askIfNeeded = (event: Event) => {
    if (hasWork()) event.preventDefault()
  }
  addEventListener('beforeunload', askIfNeeded)
  return () => removeEventListener('beforeunload', askIfNeeded)
}

/** The same while the calling component is mounted. */
export function useClosingQuestion(hasWork: () => boolean): void {
  let stop: (() => void) | undefined
  onMounted(() => {
    stop = askBeforeClosing(hasWork)
  })
  onBeforeUnmount(() => stop?.())
}
