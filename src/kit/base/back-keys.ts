import { onBeforeUnmount, onMounted } from 'vue'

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

/** Handles the back key while the calling component is mounted. */
export function useSystemBack(handler: BackHandler, priority = 0): void {
  let release: (() => void) | undefined
  onMounted(() => (release = pushSystemBack(handler, priority)))
  onBeforeUnmount(() => release?.())
}

/** Runs the handler of the highest priority, the newest among equals. Tells whether the key was used. */
export function runSystemBack(): boolean {
  const chosen = entries.reduce<Entry | undefined>(
    (best, entry) => (best && best.priority > entry.priority ? best : entry),
    undefined,
  )
  return chosen ? chosen.handler() : false
}
