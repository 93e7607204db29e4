import { groupByGroupTag } from '../scene/display/groups'
import { DISPLAY_TYPE } from '../scene/display/types'
import { CANVAS_EVENT } from './constants'
import type { CanvasParts } from './parts'

type Asked = Pick<CanvasParts, 'id' | 'transformer' | 'modes' | 'selection' | 'page' | 'history'>

/** Attributes of the selection for the screens. */
export function getSelectedData(canvas: Asked) {
  const { displays: selected, groupTags } = canvas.selection
  const selectedJSON = canvas.page.toJSON('selected')
  const groupJSON = { ...canvas.transformer.groupJSON }
  if (selected.length === 1) {
    const { x: _x, y: _y, width: _w, height: _h, angle: _a, ...own } = selectedJSON[0]
    Object.assign(groupJSON, own)
  }
  return {
    canvasId: canvas.id,
    selectedJSON,
    isGroup: groupTags.length > 0,
    groupNum: groupTags.length,
    selectedLength: groupByGroupTag(selected).length,
    groupJSON,
    bitmapMask: bitmapMaskState(canvas),
  }
}

/** Whether one path can be made of the selection: of closed ones it can. */
function isCombinable({ selection: { displays } }: Asked): boolean {
  return displays.length > 1 && displays.every(({ isClosePath }) => isClosePath)
}

/** State of a picture's mask: what the selection allows, or what is being done. */
export type BitmapMaskState = '' | 'can-build' | 'can-modify' | 'create' | 'update'

function bitmapMaskState(canvas: Asked): BitmapMaskState {
  const { displays: selected } = canvas.selection
  const { maskState } = canvas.modes.curSubEditMode ?? {}
  if (maskState) return maskState
  const bitmaps = selected.filter(({ type }) => type === DISPLAY_TYPE.BITMAP)
  if (selected.length === 1 && bitmaps[0]?.mask) return 'can-modify'
  const isPair = selected.length === 2 && bitmaps.length === 1 && !bitmaps[0].mask
  return isPair ? 'can-build' : ''
}

/** Event data about the selection. Listeners read the values only when they need them. */
export function selectionReport(canvas: Asked, { withCombine = false } = {}) {
  return {
    getData: () => ({
      ...getSelectedData(canvas),
      enableRedo: canvas.history.canRedo,
      enableUndo: canvas.history.canUndo,
      ...(withCombine && { enableCombine: isCombinable(canvas) }),
    }),
  }
}

/** A change of the selection is done. */
export function tellCommit(canvas: CanvasParts): void {
  canvas.emit(CANVAS_EVENT.SELECTED_TRANSFORM_COMMIT, selectionReport(canvas))
}
