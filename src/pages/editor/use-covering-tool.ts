import { onBeforeUnmount, onMounted } from 'vue'
import { services } from '@/app/services'
import { useClosingQuestion } from '@/kit'

interface CoveringTool {
  /** What was done with it is on no page yet: who goes away is asked first, and so is who closes the browser. */
  hasSteps(): boolean
  /** Message keys of the question. */
  question: { title: string; content: string; stay: string }
  close(): void
  /** Puts what was done onto the page. */
  keep(): Promise<void>
}

/**
 * While a tool covers the whole editor, nothing is imported behind it and no job's bubble lies over it. Answers how it
 * is left.
 */
export function useCoveringTool({ hasSteps, question: texts, close, keep }: CoveringTool): () => void {
  const { canvasStore, taskListManager, modal } = services
  /** Open while the user is asked whether to leave. */
  let question: ReturnType<typeof modal.showTipModal> | undefined

  function leave(): void {
    if (question) return question.exposed?.handleClose()
    if (!hasSteps()) return close()
    const end = () => {
      question = undefined
    }
    question = modal.showTipModal({
      title: texts.title,
      content: texts.content,
      hasClose: false,
      confirmTxt: texts.stay,
      cancelTxt: 'mobile.graffiti.confirm',
      onClose: end,
      onConfirm: end,
      onCancel() {
        end()
        close()
      },
    })
  }

  /** Keeps Escape from the dialog: to it this key is its second button, which here throws the work away. */
  function onKeydown(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !question) return
    event.stopPropagation()
    leave()
  }

  const cover = (tool: typeof canvasStore.coveringTool) => {
    canvasStore.coveringTool = tool
    taskListManager.flags.hideMinimizedWindow = !!tool
  }
  onMounted(() => {
    cover({
      async keep() {
        if (hasSteps()) await keep()
      },
    })
    window.addEventListener('keydown', onKeydown, true)
  })
  onBeforeUnmount(() => {
    cover(undefined)
    window.removeEventListener('keydown', onKeydown, true)
  })
  useClosingQuestion(hasSteps)
  return leave
}
