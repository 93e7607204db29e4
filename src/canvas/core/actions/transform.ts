import { createMatrix, prependWorldTransformToAll, type Point } from '@/geometry'
import { groupByGroupTag } from '../../scene/display/groups'
import { alignItems, isAlignType } from '../align'
import { SUB_EDIT_MODE } from '../constants'
import type { CanvasParts } from '../parts'
import { calculateGroupOrientedBounds } from '../transformer/oriented-rect'

/** Moves the selection by millimetres; in a path that is edited, the selected nodes. */
export function translateSelected({ modes, transformer }: CanvasParts, { x, y }: Point): void {
  const { curSubEditMode } = modes
  if (curSubEditMode?.name === SUB_EDIT_MODE.VECTOR_EDITOR) {
    curSubEditMode.editor?.translateSelected?.({ x, y })
    return transformer.tellChange('matrix')
  }
  for (const display of transformer.movable) {
    display.x += x
    display.y += y
  }
  transformer.updateGroupBounds()
  transformer.tellChange('matrix')
  transformer.commit()
}

/** Moves all that lies on the page by millimetres, also what is hidden or locked. That is no step of the history. */
export function translateAll({ elements, transformer }: CanvasParts, { x, y }: Point): void {
  for (const display of elements.find()) {
    display.x += x
    display.y += y
  }
  transformer.updateGroupBounds()
  transformer.tellChange('matrix')
}

export function flipSelected({ transformer, history }: CanvasParts, { flipX = false, flipY = false }): void {
  const { selected } = transformer
  const { x, y } = calculateGroupOrientedBounds(selected).center
  const scaleX = flipX ? -1 : 1
  const scaleY = flipY ? -1 : 1
  const matrix = createMatrix(scaleX, 0, 0, scaleY, x - scaleX * x, y - scaleY * y)
  prependWorldTransformToAll(selected, matrix)
  transformer.updateGroupBounds()
  transformer.tellChange('matrix', matrix)
  history.record(...selected)
}

/** Lines the selected elements up with each other, or one alone with the work area. */
export function align({ modes, viewport, transformer }: CanvasParts, type: string): void {
  if (!isAlignType(type)) return
  const { editor } = modes.curSubEditMode ?? {}
  if (editor?.align) return editor.align(type)
  alignItems(type, groupByGroupTag(transformer.selected), viewport)
  transformer.updateGroupBounds()
  transformer.tellChange('matrix')
  transformer.commit()
}
