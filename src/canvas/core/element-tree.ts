import type { Point } from '@/geometry'
import type { Display } from '../scene/display/display'
import { isGroupTag } from '../scene/display/types'
import { CanvasHistory } from './history/history'
import { byZOrder, type GroupRecord } from './z-order'

export interface TreeNode {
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

export type TreeItem = (Omit<TreeNode, 'type'> | Partial<GroupRecord>) & {
  type: string
  selected: boolean
  isLastSelected: boolean
  children?: TreeNode[]
  allChildren?: TreeNode[]
}

/** The page as a list of elements and groups, the front first. */
export class CanvasElementTree extends CanvasHistory {
  /** Where the pointer looked for an element last, in the world. */
  protected pointedAt: Point | undefined

  getTreeNodesJson(displays: readonly Display[]): TreeNode[] {
    return displays.map((display) => {
      const { id, name, groupTag, layerColor, layerTag, type, zOrder } = display
      const { enableTransform, lockState, visible, visibleState } = display
      const { isCompoundPath, text } = display as { isCompoundPath?: boolean; text?: string }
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

  mergeGroups(nodes: readonly TreeNode[], { needAllChildren = false } = {}): TreeItem[] {
    const selected = new Set(this.selected.map(({ id }) => id))
    const items: TreeItem[] = []
    const groups = new Map<string, TreeNode[]>()
    for (const node of nodes) {
      const { groupTag, id } = node
      if (!isGroupTag(groupTag)) {
        items.push({ ...node, selected: selected.has(id), isLastSelected: this.lastSelectedKey === id })
        continue
      }
      const members = groups.get(groupTag)
      if (members) {
        members.push(node)
        continue
      }
      const children = [node]
      groups.set(groupTag, children)
      const record = this.groupMap[groupTag] ?? this.addGroupMapItem(groupTag)
      record.zOrder ??= node.zOrder
      items.push({
        ...record,
        type: 'GROUP',
        selected: this.selectedGroupTags.includes(groupTag),
        isLastSelected: this.lastSelectedKey === groupTag,
        children,
        ...(needAllChildren && { allChildren: this.getTreeNodesJson(this.getElementsByGroupTag(groupTag)) }),
      })
    }
    return items
  }

  elementsToTreeJson(displays: Display[]): TreeItem[] {
    const frontFirst = [...displays].sort((a, b) => byZOrder(b, a))
    return this.mergeGroups(this.getTreeNodesJson(frontFirst), { needAllChildren: true })
  }

  exportCanvasJSONTree(): TreeItem[] {
    return this.elementsToTreeJson(this.getInteractiveElements())
  }

  /** What lies under the pointer, hidden and locked elements too. */
  exportPenetrableJSONTree(): TreeItem[] {
    return this.elementsToTreeJson(this.pointedAt ? this.getSelectionElementByPoint(this.pointedAt) : [])
  }
}
