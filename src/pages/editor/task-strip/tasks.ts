import { computed } from 'vue'
import { FinishVecEditorEvent } from '@/common/canvas-events'
import { services } from '@/app/services'
import { useViewModel } from '@/app/view-model'
import { removeSelected } from '@/canvas/core/actions/remove'
import { EDIT_MODE, SUB_EDIT_MODE, type SubEditModeName } from '@/canvas/core/constants'
import { DCanvasViewModel } from '@/project/canvas-manager/canvas-view-model'
import { NodeViewModel } from '@/project/canvas-manager/node-view-model'
import { nodeButtons } from './node-buttons'

export interface TaskButton {
  id: string
  icon: string
  /** A message key. */
  name: string
  isOn?: boolean
  disabled?: boolean
  run?: () => unknown
}

const HINTS: Partial<Record<SubEditModeName, string>> = {
  VECTOR_EDITOR: 'task.points_hint',
  COMPOUND_PATH_EDIT: 'task.parts_hint',
  BITMAP_MASK: 'task.mask_hint',
}

/** Whether something is edited that has a strip of its own. */
export const isTask = (mode: SubEditModeName | undefined): boolean => !!mode && mode in HINTS

/** Buttons for the parts of a path, or of a mask, which can't be copied. */
function partButtons(mode: SubEditModeName | undefined, hasSelection: boolean): TaskButton[] {
  const { pages, clipboard } = services.canvasStore
  const copy = {
    id: 'copy',
    icon: 'copy',
    name: 'mobile.editor.panel.design.copy',
    disabled: !hasSelection,
    run: () => clipboard.duplicate(),
  }
  const remove = {
    id: 'delete',
    icon: 'delete',
    name: 'mobile.editor.panel.design.delete',
    disabled: !hasSelection,
    run: () => removeSelected(pages.requireCanvas()),
  }
  return mode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT ? [copy, remove] : [remove]
}

/** The strip for what is edited: nodes, parts or a mask. */
export function useTask() {
  const { uiState } = useViewModel(DCanvasViewModel)
  const nodes = useViewModel(NodeViewModel)

  const isEditingNodes = computed(() => uiState.subMode === SUB_EDIT_MODE.VECTOR_EDITOR)
  const isDrawing = computed(() => uiState.opMode === EDIT_MODE.PEN)
  const selectedNodes = computed(() => (isEditingNodes.value && !isDrawing.value ? nodes.uiState.selectedNum : 0))

  const buttons = computed(() =>
    isEditingNodes.value
      ? nodeButtons(nodes, selectedNodes.value, isDrawing.value)
      : partButtons(uiState.subMode, uiState.eleSelected),
  )

  const hint = computed(() => {
    if (isDrawing.value) return 'task.pen_hint'
    if (isEditingNodes.value && nodes.uiState.isCutting) return 'task.scissors_hint'
    const hasSelection = selectedNodes.value || uiState.eleSelected
    return uiState.subMode && !hasSelection ? HINTS[uiState.subMode] : undefined
  })

  const finish = () =>
    isEditingNodes.value
      ? nodes.sendEvent(new FinishVecEditorEvent())
      : services.canvasStore.pages.canvas?.modes.finishCurMode()

  return { buttons, hint, selectedNodes, finish }
}
