import { onBeforeUnmount, onMounted } from 'vue'
import { services } from '@/app/services'
import { useClosingQuestion } from '@/kit'

/**
 * While a tool covers the whole editor, nothing is imported behind it and no job's bubble lies over it. What was done
 * with it is on no page yet: the browser asks before it closes.
 */
export function useCoveringTool(hasSteps: () => boolean): void {
  const { canvasStore, taskListManager } = services
  const cover = (isOpen: boolean) => {
    canvasStore.isCovered = isOpen
    taskListManager.flags.hideMinimizedWindow = isOpen
  }
  onMounted(() => cover(true))
  onBeforeUnmount(() => cover(false))
  useClosingQuestion(hasSteps)
}
