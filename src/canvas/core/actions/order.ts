import type { Display } from '../../scene/display/display'
import { isGroupTag } from '../../scene/display/types'
import { ORDER_STEP, type OrderStep } from '../constants'
import type { CanvasParts } from '../parts'
import { byZOrder, renumber, stackAbove } from '../z-order'

/** Moves the selection to the front, to the back, or one step either way. */
export function moveSelectedInOrder(canvas: CanvasParts, type: OrderStep): void {
  if (!(type in ORDER_STEP)) return
  // Downwards is upwards seen from behind.
  const isBackwards = type === ORDER_STEP.DOWN || type === ORDER_STEP.END
  const isOneStep = type === ORDER_STEP.UP || type === ORDER_STEP.DOWN
  const order = canvas.elements.find().sort(byZOrder)
  if (isBackwards) order.reverse()
  const moved = isOneStep ? moveOneStep(canvas, order) : moveToFront(canvas, order)
  if (moved.every((display, i) => display === order[i])) return
  if (isBackwards) moved.reverse()
  renumber(moved, canvas.elements.groups)
  canvas.transformer.tellChange('zOrder')
  canvas.history.record(...moved)
}

/** Whether a member of an open group moves only among the others of its group. */
function isMovedWithin(canvas: CanvasParts, display: Display): boolean {
  return isGroupTag(display.groupTag) && !canvas.selection.groupTags.includes(display.groupTag)
}

/** Moves the selection one place on: past the next display, or past the whole of the next group. */
function moveOneStep(canvas: CanvasParts, order: readonly Display[]): Display[] {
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
function moveToFront(canvas: CanvasParts, order: readonly Display[]): Display[] {
  const selected = canvas.selection.displays
  const list = [...order]
  const placed = new Map<string, number>()
  for (const display of order.filter((each) => selected.includes(each))) {
    if (!isMovedWithin(canvas, display)) {
      list.splice(list.indexOf(display), 1)
      list.push(display)
      continue
    }
    const { groupTag } = display
    const top = order.findLast((other) => other.groupTag === groupTag && !selected.includes(other))
    if (!top || order.indexOf(top) < order.indexOf(display)) continue
    const shift = placed.get(groupTag) ?? 0
    list.splice(list.indexOf(display), 1)
    list.splice(list.indexOf(top) + 1 + shift, 0, display)
    placed.set(groupTag, shift + 1)
  }
  return list
}

interface OrderPlace {
  /** The element beside which the others go; without one they go to the front. */
  targetId?: string
  isAbove?: boolean
  /** Whether they become members of the target's group. */
  joinsGroup?: boolean
  /** Whether what is moved out of a group still belongs to it. */
  keepsGroups?: boolean
}

/** Puts elements into another place of the order, as dragging in a list of elements does. */
export function placeInOrder(
  canvas: CanvasParts,
  ids: string[],
  { targetId, isAbove = false, joinsGroup = false, keepsGroups = false }: OrderPlace = {},
): void {
  const all = canvas.elements.find()
  const moved = all.filter(({ id }) => ids.includes(id)).sort(byZOrder)
  const target = all.find(({ id }) => id === targetId)
  const isWhole = (tag: string) => {
    const members = all.filter(({ groupTag }) => groupTag === tag)
    return members.length > 1 && members.every((member) => moved.includes(member))
  }
  let base = target ? target.zOrder : canvas.elements.topZOrder
  if (target && !isAbove) {
    const isBelowGroup = isGroupTag(target.groupTag) && !joinsGroup
    const group = all.filter(({ groupTag }) => groupTag === target.groupTag)
    if (isBelowGroup) base = Math.min(...group.map(({ zOrder }) => zOrder))
    base -= 1
  }
  const kept = new Set(moved.map(({ groupTag }) => groupTag).filter(isWhole))
  stackAbove(moved, base)
  for (const display of moved) {
    const { groupTag } = display
    if (joinsGroup && target) display.groupTag = target.groupTag
    else if (
      isGroupTag(groupTag) &&
      !keepsGroups &&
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
