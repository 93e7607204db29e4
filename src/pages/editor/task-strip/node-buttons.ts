import { ChangeNodeTypeEvent, CutToolEvent, DeleteNodeEvent } from '@/common/canvas-events'
import { services } from '@/app/services'
import type { NodeViewModel } from '@/project/canvas-manager/node-view-model'
import type { TaskButton } from './tasks'

const KINDS = [
  ['STRAIGHT', 'node-corner', 'task.corner'],
  ['NO_MIRRORING', 'node-free', 'task.free'],
  ['MIRROR_ANGLE', 'node-smooth', 'task.smooth'],
  ['MIRROR_ANGLE_AND_LENGTH', 'node-even', 'task.even'],
] as const

function togglePen(nodes: NodeViewModel, isDrawing: boolean): void {
  if (nodes.uiState.isCutting) nodes.sendEvent(new CutToolEvent(false))
  services.canvasStore.pages.canvas?.modes.updateSubEditMode('VECTOR_EDITOR', { mode: isDrawing ? 'EDITOR' : 'ADD' })
}

const toolButtons = (nodes: NodeViewModel, isDrawing: boolean): TaskButton[] => [
  { id: 'pen', icon: 'pen', name: 'task.pen', isOn: isDrawing, run: () => togglePen(nodes, isDrawing) },
  {
    id: 'scissors',
    icon: 'scissors',
    name: 'task.scissors',
    isOn: nodes.uiState.isCutting,
    run: () => nodes.sendEvent(new CutToolEvent(!nodes.uiState.isCutting)),
  },
]

const kindButtons = (nodes: NodeViewModel): TaskButton[] =>
  KINDS.map(([type, icon, name]) => ({
    id: type,
    icon,
    name,
    isOn: nodes.uiState.curAnchorType.includes(type),
    run: () => nodes.sendEvent(new ChangeNodeTypeEvent(type)),
  }))

/** Buttons for the nodes of a path, those that are selected first; then the tools that draw and cut. */
export function nodeButtons(nodes: NodeViewModel, selectedCount: number, isDrawing: boolean): TaskButton[] {
  const tools = toolButtons(nodes, isDrawing)
  if (!selectedCount) return tools
  return [
    {
      id: 'delete',
      icon: 'delete',
      name: 'mobile.editor.panel.design.delete',
      run: () => nodes.sendEvent(new DeleteNodeEvent()),
    },
    ...kindButtons(nodes),
    ...(selectedCount > 1 ? [{ id: 'align', icon: 'align-left', name: 'editor.operation.align' }] : []),
    ...tools,
  ]
}
