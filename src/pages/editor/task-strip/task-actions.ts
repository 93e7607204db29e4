import { BitMaskOpt, EnterVecEditorEvent } from '@/common/canvas-events'
import { services } from '@/app/services'
import { SUB_EDIT_MODE } from '@/canvas/core/constants'
import type { NodeViewModel } from '@/project/canvas-manager/node-view-model'
import type { DesignAction } from '../design/design-actions'

const WITH_NODES: readonly string[] = ['LINE', 'RECT', 'CIRCLE', 'POLYGON', 'PATH', 'PEN']

const editParts = () => {
  const { currentCanvas: canvas } = services.canvasStore
  canvas?.modes.updateSubEditMode(SUB_EDIT_MODE.COMPOUND_PATH_EDIT, { target: canvas.selection.displays[0] })
}
const mask = (operation: BitMaskOpt) => () => services.canvasStore.bitMaskOpt(operation)

/** Ways into the editing of nodes, contours and masks. */
export function taskActions(bitmapMask: string, nodes: NodeViewModel): DesignAction[] {
  const { canvasStore } = services
  const { selectJSON } = canvasStore
  const [first, ...others] = selectJSON
  const isOne = !others.length && WITH_NODES.includes(first?.type)
  return [
    ...(isOne
      ? [
          {
            id: 'points',
            icon: 'nodes',
            name: 'task.edit_points',
            run: () => nodes.sendEvent(new EnterVecEditorEvent()),
          },
        ]
      : []),
    ...(isOne && first.isCompoundPath
      ? [{ id: 'parts', icon: 'exclude', name: 'task.edit_parts', run: editParts }]
      : []),
    ...(bitmapMask === 'can-build'
      ? [{ id: 'mask', icon: 'mask', name: 'task.cut_to_shape', run: mask(BitMaskOpt.CREATE) }]
      : []),
    ...(bitmapMask === 'can-modify'
      ? [
          { id: 'mask', icon: 'mask', name: 'task.edit_mask', run: mask(BitMaskOpt.MODIFY) },
          { id: 'release', icon: 'mask-release', name: 'task.release_mask', run: mask(BitMaskOpt.RELEASE) },
        ]
      : []),
  ]
}
