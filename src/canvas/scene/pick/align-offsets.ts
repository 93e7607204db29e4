/*
 * Works out where items have to go to be aligned or evenly spread, without moving them. Each
 * item's box is measured once, and the frame is either given or the union of these boxes.
 * Distribution walks through the sorted items with a running position, while the other types place
 * each item in the frame on its own. The result holds only the coordinates that the chosen type
 * decides.
 */
import { addRectToBounds, boundsToRectangle, emptyBounds, type Rect } from '@/geometry'
import type { DisplayUnit } from '../display/groups'

export const ALIGN_TYPE = {
  LEFT: 'alignToLeft',
  RIGHT: 'alignToRight',
  TOP: 'alignToTop',
  BOTTOM: 'alignToBottom',
  HORIZONTAL_CENTER: 'alignToHorizontalCenter',
  VERTICAL_CENTER: 'alignToVerticalCenter',
  ALIGN_CENTER: 'alignToCenter',
  HORIZONTAL_DISTRIBUTE: 'horizontalDistribute',
  VERTICAL_DISTRIBUTE: 'verticalDistribute',
} as const

export type AlignType = (typeof ALIGN_TYPE)[keyof typeof ALIGN_TYPE]

/** Target of an item on the screen: for its left and for its top side. */
interface AlignTarget {
  worldTargetX?: number
  worldTargetY?: number
}

interface AlignOptions<T> {
  alignType: AlignType
  /** An item's box on the screen. */
  cusCalcGroupBounds: (item: DisplayUnit<T>) => Rect
  /** All items together, unless given. */
  targetBounds?: Rect
}

/** Targets by the id of a display or the tag of a group. Distribution puts the items into their order. */
export function calcAlignOffsets<T extends { id: string; groupTag: string }>(
  items: DisplayUnit<T>[],
  { alignType, cusCalcGroupBounds: boundsOf, targetBounds }: AlignOptions<T>,
): Map<string, AlignTarget> {
  // Keyed by the item itself, so a box is still found after the items are sorted, and a group
  // needs no id here.
  const boxes = new Map(items.map((item) => [item, boundsOf(item)]))
  const all =
    targetBounds ?? boundsToRectangle([...boxes.values()].reduce((b, box) => addRectToBounds(b, box), emptyBounds()))
  const targets = new Map<string, AlignTarget>()
  // A group goes by the tag of its first member, so its array must not be empty.
  const set = (item: DisplayUnit<T>, target: AlignTarget) =>
    targets.set(Array.isArray(item) ? item[0].groupTag : item.id, target)

  const distribute = (start: 'x' | 'y', length: 'width' | 'height', name: keyof AlignTarget) => {
    // Fewer than three items leave the map empty. This also keeps the divisor of the gap above
    // zero.
    if (items.length <= 2) return
    items.sort((a, b) => boxes.get(a)![start] - boxes.get(b)![start])
    const used = items.reduce((sum, item) => sum + boxes.get(item)![length], 0)
    // Negative if the items need more room than there is: three items of 20 in a frame of 50 get a
    // gap of -5 and overlap evenly.
    const gap = (all[length] - used) / (items.length - 1)
    let at = all[start]
    for (const item of items) {
      set(item, { [name]: at })
      at += boxes.get(item)![length] + gap
    }
  }

  if (alignType === ALIGN_TYPE.HORIZONTAL_DISTRIBUTE) distribute('x', 'width', 'worldTargetX')
  else if (alignType === ALIGN_TYPE.VERTICAL_DISTRIBUTE) distribute('y', 'height', 'worldTargetY')
  else for (const item of items) set(item, alignTo(all, boxes.get(item)!, alignType))
  return targets
}

/**
 * Targets are for the left and top side, so the item's own size is taken off: in a frame from 0 to
 * 110, an item of 10 goes to 100 at the right and to 50 in the middle.
 */
function alignTo(all: Rect, { width, height }: Rect, type: AlignType): AlignTarget {
  const centreX = all.x + (all.width - width) / 2
  const centreY = all.y + (all.height - height) / 2
  switch (type) {
    case ALIGN_TYPE.LEFT:
      return { worldTargetX: all.x }
    case ALIGN_TYPE.RIGHT:
      return { worldTargetX: all.x + all.width - width }
    case ALIGN_TYPE.TOP:
      return { worldTargetY: all.y }
    case ALIGN_TYPE.BOTTOM:
      return { worldTargetY: all.y + all.height - height }
    // The items share a vertical axis, so it is x that is set; the horizontal one sets y.
    case ALIGN_TYPE.VERTICAL_CENTER:
      return { worldTargetX: centreX }
    case ALIGN_TYPE.HORIZONTAL_CENTER:
      return { worldTargetY: centreY }
    // Reached by ALIGN_CENTER alone, as the caller handles both distributions itself.
    default:
      return { worldTargetX: centreX, worldTargetY: centreY }
  }
}
