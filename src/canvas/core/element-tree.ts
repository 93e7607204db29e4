/*
 * Turns displays into plain entries for a list of elements, with the members of a group folded
 * into one item. Displays come from the whole page or from under the pointer, are sorted front
 * first, copied into nodes and then merged by group tag. Merging reads the selection to mark
 * items, and it also writes: a missing group record is added to the page, and a record without a
 * z-order gets one.
 */
import type { Display } from '../scene/display/display'
import { isGroupTag } from '../scene/display/types'
import type { CanvasParts } from './parts'
import { elementsAt } from './pointer/picking'
import { byZOrder, type GroupRecord } from './z-order'

interface TreeNode {
  id: string
  name: string
  groupTag: string
  layerColor?: string
  layerTag?: string
  type: string
  zOrder: number
  enableTransform: boolean
  lockState: boolean
  visible: boolean
  visibleState: boolean
  isCompoundPath?: boolean
  text?: string
}

/**
 * Either the entry of a single display or the record of a group; only groups have type 'GROUP' and
 * children.
 */
type TreeItem = (Omit<TreeNode, 'type'> | Partial<GroupRecord>) & {
  type: string
  selected: boolean
  isLastSelected: boolean
  children?: TreeNode[]
  allChildren?: TreeNode[]
}

type Asked = Pick<CanvasParts, 'highlight' | 'viewport' | 'elements' | 'selection' | 'page'>

/** Entries of displays in the list of elements. */
export function nodesOf(displays: readonly Display[]): TreeNode[] {
  return displays.map((display) => {
    const { id, name, groupTag, layerColor, layerTag, type, zOrder } = display
    const { enableTransform, lockState, visible, visibleState, isCompoundPath, text } = display
    return {
      id,
      name: name ?? '',
      groupTag,
      layerColor,
      layerTag,
      type,
      zOrder,
      enableTransform,
      lockState,
      visible,
      visibleState,
      isCompoundPath,
      text,
    }
  })
}

/** Members of a group become one item with children. */
export function mergeGroups(
  { elements, selection, page }: Pick<CanvasParts, 'elements' | 'selection' | 'page'>,
  nodes: readonly TreeNode[],
  { needAllChildren = false } = {},
): TreeItem[] {
  const selected = new Set(selection.displays.map(({ id }) => id))
  const items: TreeItem[] = []
  const groups = new Map<string, TreeNode[]>()
  // A group takes the place of its first member in the list. If A and C share a group tag and B
  // has none, the nodes A, B, C become two items: the group with children A and C, then B.
  for (const node of nodes) {
    const { groupTag, id } = node
    if (!isGroupTag(groupTag)) {
      items.push({ ...node, selected: selected.has(id), isLastSelected: selection.lastKey === id })
      continue
    }
    const members = groups.get(groupTag)
    if (members) {
      // The group's item holds this same array, so a member added later still shows up among its
      // children.
      members.push(node)
      continue
    }
    const children = [node]
    groups.set(groupTag, children)
    const record = elements.groups[groupTag] ?? page.addGroup(groupTag)
    // Fills in only a missing z-order, and 0 counts as present. With nodes sorted front first, the
    // value is that of the foremost member in the list.
    record.zOrder ??= node.zOrder
    items.push({
      ...record,
      type: 'GROUP',
      selected: selection.groupTags.includes(groupTag),
      isLastSelected: selection.lastKey === groupTag,
      children,
      ...(needAllChildren && { allChildren: nodesOf(selection.membersOf(groupTag)) }),
    })
  }
  return items
}

function elementsToTreeJson(canvas: Asked, displays: Display[]): TreeItem[] {
  const frontFirst = [...displays].sort((a, b) => byZOrder(b, a))
  return mergeGroups(canvas, nodesOf(frontFirst), { needAllChildren: true })
}

/** The page as a list of elements and groups, the front first. */
export function exportCanvasJSONTree(canvas: Asked): TreeItem[] {
  return elementsToTreeJson(canvas, canvas.elements.find())
}

/** Elements under the pointer, also hidden and locked ones. */
export function exportPenetrableJSONTree(canvas: Asked): TreeItem[] {
  // Before the pointer has looked for anything there is no point, and the list is empty.
  return elementsToTreeJson(canvas, canvas.highlight.at ? elementsAt(canvas, canvas.highlight.at) : [])
}
