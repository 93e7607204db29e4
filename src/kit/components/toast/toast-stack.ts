import { computed, onBeforeUnmount, reactive, shallowReactive, watch, type ComputedRef, type Ref } from 'vue'

const GAP = 8

interface Entry {
  shown: boolean
  /** Pixels from the top of the page, when this is the first toast. */
  start: number
  height: number
}

// The whole page has one column: toasts of every kind stand one below the other.
const column = shallowReactive<Entry[]>([])

/** The top edge of a toast: its own start for the first one, else a gap below the toast before it. */
export function useToastPlace(element: Ref<HTMLElement | undefined>, isShown: () => boolean, start: () => number) {
  const entry = reactive<Entry>({ shown: false, start: 0, height: 0 })
  column.push(entry)
  watch([isShown, start], ([shown, top]) => Object.assign(entry, { shown, start: top }), { immediate: true })

  const observer = new ResizeObserver(() => {
    entry.height = element.value?.offsetHeight ?? 0
  })
  watch(element, (now, before) => {
    if (before) observer.unobserve(before)
    if (now) observer.observe(now)
  })
  onBeforeUnmount(() => {
    observer.disconnect()
    column.splice(column.indexOf(entry), 1)
  })

  const top: ComputedRef<number> = computed(() => {
    let below: number | undefined
    for (const other of column) {
      if (other === entry) break
      if (other.shown && other.height) below = (below ?? other.start) + other.height + GAP
    }
    return below ?? entry.start
  })
  return top
}
