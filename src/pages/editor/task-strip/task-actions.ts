import { computed } from 'vue'
import { EnterVecEditorEvent } from '@/common/canvas-events'
import { services } from '@/app/services'
import { SUB_EDIT_MODE } from '@/canvas/core/constants'
import type { BitmapMaskState } from '@/canvas/core/selection-report'
import { editSelectedMask, releaseSelectedMask } from '@/canvas/tools/mask'
import type { NodeViewModel } from '@/project/canvas-manager/node-view-model'
import type { DesignAction } from '../design/design-actions'

const editParts = () => {
  const { canvas } = services.canvasStore.pages
  canvas?.modes.updateSubEditMode(SUB_EDIT_MODE.COMPOUND_PATH_EDIT, { target: canvas.selection.displays[0] })
}
const editMask = () => editSelectedMask(services.canvasStore.pages.requireCanvas())
const releaseMask = () => releaseSelectedMask(services.canvasStore.pages.requireCanvas())

const isCompound = computed(() => !!services.canvasStore.selection.records[0]?.isCompoundPath)

/** Ways into the editing of nodes, contours and masks. */
export function taskActions(bitmapMask: BitmapMaskState, nodes: NodeViewModel): DesignAction[] {
  const hasNodes = nodes.uiState.enable
  return [
    ...(hasNodes
      ? [
          {
            id: 'points',
            icon: 'nodes',
            name: 'task.edit_points',
            run: () => nodes.sendEvent(new EnterVecEditorEvent()),
          },
        ]
      : []),
    ...(hasNodes && isCompound.value
      ? [{ id: 'parts', icon: 'exclude', name: 'task.edit_parts', run: editParts }]
      : []),
    ...(bitmapMask === 'can-build' ? [{ id: 'mask', icon: 'mask', name: 'task.cut_to_shape', run: editMask }] : []),
    ...(bitmapMask === 'can-modify'
      ? [
          { id: 'mask', icon: 'mask', name: 'task.edit_mask', run: editMask },
          { id: 'release', icon: 'mask-release', name: 'task.release_mask', run: releaseMask },
        ]
      : []),
  ]
}
