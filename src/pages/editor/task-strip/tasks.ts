import { computed } from 'vue'
import { ChangeNodeTypeEvent, CutToolEvent, DeleteNodeEvent, FinishVecEditorEvent } from '@/common/canvas-events'
import { services } from '@/app/services'
import { useViewModel } from '@/app/view-model'
import { removeSelected } from '@/canvas/core/actions/remove'
import { EDIT_MODE, SUB_EDIT_MODE, type SubEditModeName } from '@/canvas/core/constants'
import { DCanvasViewModel } from '@/project/canvas-manager/canvas-view-model'
import { NodeViewModel } from '@/project/canvas-manager/node-view-model'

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

const KINDS = [
  ['STRAIGHT', 'node-corner', 'corner'],
  ['NO_MIRRORING', 'node-free', 'free'],
  ['MIRROR_ANGLE', 'node-smooth', 'smooth'],
  ['MIRROR_ANGLE_AND_LENGTH', 'node-even', 'even'],
] as const

export function useTask() {
  const { uiState } = useViewModel(DCanvasViewModel)
  const nodes = useViewModel(NodeViewModel)
  const { canvasStore } = services

  const isEditingNodes = computed(() => uiState.subMode === SUB_EDIT_MODE.VECTOR_EDITOR)
  const isDrawing = computed(() => uiState.opMode === EDIT_MODE.PEN)
  const selectedNodes = computed(() => (isEditingNodes.value && !isDrawing.value ? nodes.uiState.selectedNum : 0))

  const nodeButtons = computed((): TaskButton[] => {
    const { isCutting, curAnchorType } = nodes.uiState
    const tools: TaskButton[] = [
      {
        id: 'pen',
        icon: 'pen',
        name: 'task.pen',
        isOn: isDrawing.value,
        run: () => {
          if (isCutting) nodes.sendEvent(new CutToolEvent(false))
          canvasStore.pages.canvas?.modes.updateSubEditMode('VECTOR_EDITOR', {
            mode: isDrawing.value ? 'EDITOR' : 'ADD',
          })
        },
      },
      {
        id: 'scissors',
        icon: 'scissors',
        name: 'task.scissors',
        isOn: isCutting,
        run: () => nodes.sendEvent(new CutToolEvent(!isCutting)),
      },
    ]
    if (!selectedNodes.value) return tools
    const kinds = KINDS.map(([type, icon, name]): TaskButton => ({
      id: type,
      icon,
      name: `task.${name}`,
      isOn: curAnchorType.includes(type),
      run: () => nodes.sendEvent(new ChangeNodeTypeEvent(type)),
    }))
    return [
      {
        id: 'delete',
        icon: 'delete',
        name: 'mobile.editor.panel.design.delete',
        run: () => nodes.sendEvent(new DeleteNodeEvent()),
      },
      ...kinds,
      ...(selectedNodes.value > 1 ? [{ id: 'align', icon: 'align-left', name: 'editor.operation.align' }] : []),
      ...tools,
    ]
  })

  const partButtons = computed((): TaskButton[] => [
    ...(uiState.subMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT
      ? [
          {
            id: 'copy',
            icon: 'copy',
            name: 'mobile.editor.panel.design.copy',
            disabled: !uiState.eleSelected,
            run: () => canvasStore.clipboard.duplicate(),
          },
        ]
      : []),
    {
      id: 'delete',
      icon: 'delete',
      name: 'mobile.editor.panel.design.delete',
      disabled: !uiState.eleSelected,
      run: () => removeSelected(canvasStore.pages.requireCanvas()),
    },
  ])

  const hint = computed(() => {
    if (isDrawing.value) return 'task.pen_hint'
    if (isEditingNodes.value && nodes.uiState.isCutting) return 'task.scissors_hint'
    const hasSelection = selectedNodes.value || uiState.eleSelected
    return uiState.subMode && !hasSelection ? HINTS[uiState.subMode] : undefined
  })

  const buttons = computed(() => (isEditingNodes.value ? nodeButtons.value : partButtons.value))
  const finish = () =>
    isEditingNodes.value ? nodes.sendEvent(new FinishVecEditorEvent()) : canvasStore.pages.canvas?.modes.finishCurMode()
  return { buttons, hint, selectedNodes, finish }
}
