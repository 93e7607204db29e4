import { onBeforeUnmount, onMounted } from 'vue'
import { services } from '@/app/services'

/** While a tool covers the whole editor, nothing is imported behind it and no job's bubble lies over it. */
export function useCoveringTool(): void {
  const { canvasStore, taskListManager } = services
  const cover = (isOpen: boolean) => {
    canvasStore.isCovered = isOpen
    taskListManager.flags.hideMinimizedWindow = isOpen
  }
  onMounted(() => cover(true))
  onBeforeUnmount(() => cover(false))
}
