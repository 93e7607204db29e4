import { onBeforeUnmount } from 'vue'

/** Returns true when it used the key. */
export type BackHandler = () => boolean

interface Entry {
  handler: BackHandler
  priority: number
}

const entries: Entry[] = []

/** Puts a handler on the stack. Returns the function that takes this one away again. */
export function pushSystemBack(handler: BackHandler, priority = 0): () => void {
  const entry = { handler, priority }
  entries.push(entry)
  return () => {
    const index = entries.indexOf(entry)
    if (index >= 0) entries.splice(index, 1)
  }
}

/**
 * Handles the back key as long as the calling component is there. What opens within the component comes later, also
 * when it opens at once: it hears the key first.
 */
export function useSystemBack(handler: BackHandler, priority = 0): void {
  onBeforeUnmount(pushSystemBack(handler, priority))
}

/** Runs the handler of the highest priority, the newest among equals. Tells whether the key was used. */
export function runSystemBack(): boolean {
  const chosen = entries.reduce<Entry | undefined>(
    (best, entry) => (best && best.priority > entry.priority ? best : entry),
    undefined,
  )
  return chosen ? chosen.handler() : false
}
