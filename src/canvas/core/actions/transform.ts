import { worldMatrix } from '@/canvas/renderer'
import { createMatrix, mapPoint, prependWorldTransformToAll, rotationAbout, type Point, type Size } from '@/geometry'
import { groupByGroupTag } from '../../scene/display/groups'
import { alignItems, isAlignType } from '../align'
import { SUB_EDIT_MODE } from '../constants'
import type { CanvasParts } from '../parts'
import { calculateGroupOrientedBounds } from '../transformer/oriented-rect'

type Moved = Pick<CanvasParts, 'viewport' | 'transformer'>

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
  transformer.updateGroupBounds()
  alignItems(type, groupByGroupTag(transformer.selected), transformer.groupBounds.innerBounds, viewport)
  transformer.updateGroupBounds()
  transformer.tellChange('matrix')
  transformer.commit()
}

// What follows is committed by who asks for it.

/** Turns the selection about the middle of its frame, which turns along: in however many steps, nothing wanders off. */
export function turnSelectedTo({ transformer }: Moved, degrees: number): void {
  transformer.updateGroupBounds()
  const { center, rotation } = transformer.groupBounds
  const target = (degrees * Math.PI) / 180
  prependWorldTransformToAll(transformer.selected, rotationAbout(center, target - rotation))
  transformer.updateGroupBounds(target)
}

/** Gives the selection another size. Its top left corner stays. */
export function resizeSelected(
  { viewport, transformer }: Moved,
  { width, height }: Partial<Size>,
  { keepsRatio = transformer.lockAspectRatio } = {},
): void {
  if (!Number.isFinite(width) && !Number.isFinite(height)) return
  transformer.updateGroupBounds(0)
  const { minX, minY, maxX, maxY } = transformer.worldGroupBounds
  const oldWidth = maxX - minX
  const oldHeight = maxY - minY
  let newWidth = width ?? oldWidth
  let newHeight = height ?? oldHeight
  if (keepsRatio && width) newHeight = (newWidth * oldHeight) / oldWidth
  else if (keepsRatio && height) newWidth = (newHeight * oldWidth) / oldHeight
  transformer.scaleGroup('bottomRight', mapPoint(worldMatrix(viewport), minX + newWidth, minY + newHeight))
}

export function moveSelectedTo({ viewport, transformer }: Moved, x?: number, y?: number): void {
  if (!Number.isFinite(x) && !Number.isFinite(y)) return
  const { minX, minY } = transformer.worldGroupBounds
  const { scaled } = viewport
  transformer.translateGroup({ x: ((x ?? minX) - minX) * scaled, y: ((y ?? minY) - minY) * scaled })
}
