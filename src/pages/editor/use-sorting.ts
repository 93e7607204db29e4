import Sortable from 'sortablejs'
import { onUnmounted, watch, type Ref } from 'vue'
import { DeApi } from '@/app/services/de-api'

interface SortingOptions {
  /** Milliseconds of pressing after which a row can be dragged. */
  delay: number
  /** Presses on these never start a drag. */
  filter?: string
  /** The part by which rows are dragged; without it, that is all of them. */
  handle?: () => string | undefined
  onDrag?: (isDragging: boolean) => void
  onSort: (from: number, to: number) => void
}

/** Lets the user drag the rows of a list into another order. */
export function useSorting(list: Ref<HTMLElement | undefined>, options: SortingOptions): void {
  const { delay, filter, handle, onDrag, onSort } = options
  let sortable: Sortable | undefined
  const stop = () => sortable?.destroy()
  watch(
    [list, () => handle?.()],
    ([element, part]) => {
      stop()
      sortable = element && create(element, part)
    },
    { flush: 'post' },
  )
  onUnmounted(stop)

  const create = (element: HTMLElement, part?: string) =>
    Sortable.create(element, {
      delay,
      filter,
      preventOnFilter: false,
      handle: part,
      animation: 520,
      touchStartThreshold: 5,
      // The browser's own dragging looks different everywhere.
      forceFallback: true,
      fallbackOnBody: true,
      fallbackTolerance: 3,
      onStart() {
        onDrag?.(true)
        void DeApi.openNative.generateImpactFeedback()
      },
      onEnd({ item, oldIndex = 0, newIndex = 0 }) {
        onDrag?.(false)
        if (oldIndex === newIndex) return
        // The rows belong to the template, which moves them itself.
        item.remove()
        element.insertBefore(item, element.children[oldIndex])
        onSort(oldIndex, newIndex)
      },
    })
}
