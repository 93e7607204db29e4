import type { Display } from '../../scene/display/display'
import { isGroupTag } from '../../scene/display/types'
import { CHANGE_LAYER_TYPE, type ChangeLayerType } from '../constants'
import type { CanvasParts } from '../parts'
import { byZOrder, renumber, stackAbove } from '../z-order'

/** The four buttons: to the front, to the back, and one step either way. */
export function changeSelectedLayer(canvas: CanvasParts, type: ChangeLayerType, record = true): void {
  if (!(type in CHANGE_LAYER_TYPE)) return
  // Downwards is upwards seen from behind.
  const isBackwards = type === CHANGE_LAYER_TYPE.DOWN || type === CHANGE_LAYER_TYPE.END
  const order = canvas.elements.find().sort(byZOrder)
  if (isBackwards) order.reverse()
  const moved =
    type === CHANGE_LAYER_TYPE.UP || type === CHANGE_LAYER_TYPE.DOWN ? step(canvas, order) : toEnd(canvas, order)
  if (isBackwards) moved.reverse()
  renumber(moved, canvas.elements.groups)
  canvas.transformer.tellChange('zOrder')
  if (record) canvas.history.record(...moved)
}

function isMovedWithin(canvas: CanvasParts, display: Display): boolean {
  return isGroupTag(display.groupTag) && !canvas.selection.groupTags.includes(display.groupTag)
}

/** Moves the selection one place on: past the next display, or past the whole of the next group. */
function step(canvas: CanvasParts, order: readonly Display[]): Display[] {
  const selected = new Set(canvas.selection.displays)
  const list = [...order]
  for (const display of order.filter((each) => selected.has(each)).reverse()) {
    const at = order.indexOf(display)
    const within = isMovedWithin(canvas, display)
    const next = order
      .slice(at + 1)
      .find((other) => !selected.has(other) && (!within || other.groupTag === display.groupTag))
    if (!next) continue
    const isPastGroup = !within && isGroupTag(next.groupTag)
    const last = isPastGroup ? [...list].reverse().find(({ groupTag }) => groupTag === next.groupTag)! : next
    list.splice(list.indexOf(display), 1)
    list.splice(list.indexOf(last) + 1, 0, display)
  }
  return list
}

/** Moves the selection to the front; members of a group that is open only to the front of their group. */
function toEnd(canvas: CanvasParts, order: readonly Display[]): Display[] {
  const selected = canvas.selection.displays
  const list = [...order]
  const placed = new Map<string, number>()
  for (const display of order.filter((each) => selected.includes(each))) {
    list.splice(list.indexOf(display), 1)
    if (!isMovedWithin(canvas, display)) {
      list.push(display)
      continue
    }
    const { groupTag } = display
    const isOther = (other: Display) => other.groupTag === groupTag && !selected.includes(other)
    const top = list.findLastIndex(isOther)
    const shift = placed.get(groupTag) ?? 0
    if (top < 0 || order.indexOf(list[top]) < order.indexOf(display)) {
      list.splice(order.indexOf(display), 0, display)
      continue
    }
    list.splice(top + 1 + shift, 0, display)
    placed.set(groupTag, shift + 1)
  }
  return list
}

/** Dragging in the list of elements. */
export function updateDisplaysZOrderAfterZOrder(
  canvas: CanvasParts,
  ids: string[],
  targetId?: string,
  joinTargetGroup = false,
  keepGroups = false,
  placeAbove: boolean | number = false,
): void {
  const all = canvas.elements.find()
  const moved = all.filter(({ id }) => ids.includes(id)).sort(byZOrder)
  const target = all.find(({ id }) => id === targetId)
  const isWhole = (tag: string) => {
    const members = all.filter(({ groupTag }) => groupTag === tag)
    return members.length > 1 && members.every((member) => moved.includes(member))
  }
  let base = target ? target.zOrder : canvas.elements.topZOrder
  if (target && !placeAbove) {
    const isBelowGroup = isGroupTag(target.groupTag) && !joinTargetGroup
    const group = all.filter(({ groupTag }) => groupTag === target.groupTag)
    if (isBelowGroup) base = Math.min(...group.map(({ zOrder }) => zOrder))
    base -= 1
  }
  const kept = new Set(moved.map(({ groupTag }) => groupTag).filter(isWhole))
  stackAbove(moved, base)
  for (const display of moved) {
    const { groupTag } = display
    if (joinTargetGroup && target) display.groupTag = target.groupTag
    else if (
      isGroupTag(groupTag) &&
      !keepGroups &&
      !kept.has(groupTag) &&
      !canvas.selection.groupTags.includes(groupTag)
    )
      display.groupTag = ''
  }
  canvas.page.refresh(moved)
  canvas.page.renumber()
  canvas.history.record(...all)
  canvas.transformer.tellChange('zOrder')
}
