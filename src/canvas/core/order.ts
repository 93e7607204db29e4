/*
 * Changes the stacking of displays: copies go above the selection, displays dragged in the list go
 * beside a target, and the buttons move the selection by one place or to an end. Pasting and
 * dragging hand a base z-order to stackAbove and then renumber the page, while the buttons
 * rearrange a sorted array and renumber from that. Joining or leaving a group alters what a
 * display inherits, so pasting and dragging refresh the switches before a step is recorded.
 */
import { newId } from '@/common/ids'
import type { Display } from '../scene/display/display'
import { splitInvalidForImport } from '../scene/display/groups'
import { isGroupTag, type DisplayJSON } from '../scene/display/types'
import { CHANGE_LAYER_TYPE, isPartsMode, type ChangeLayerType } from './constants'
import { CanvasEditMode } from './edit-mode'
import { byZOrder, renumber, stackAbove, type GroupRecord } from './z-order'

export interface PasteOptions {
  /** Copies of whole groups become groups of their own. */
  createNewGroupTag?: boolean
  needRecord?: boolean
  autoSelected?: boolean
  groupTags?: string[]
  pasteGroupMap?: Record<string, Partial<GroupRecord>>
  /**
   * Copies then keep the z-order they were created with, and don't join the group of the
   * selection.
   */
  ignoreUpdateZOrder?: boolean
}

/** Moves displays towards the front and the back, and puts copies above the selection. */
export class CanvasOrder extends CanvasEditMode {
  // Pasting

  private addCopies(records: readonly DisplayJSON[], options: PasteOptions): Display[] {
    const { createNewGroupTag = true, groupTags = [], pasteGroupMap = {}, ignoreUpdateZOrder } = options
    // A group that the page already has keeps its record; the pasted one only fills a gap.
    Object.assign(
      this.groupMap,
      Object.fromEntries(groupTags.map((tag) => [tag, this.groupMap[tag] ?? pasteGroupMap[tag]])),
    )
    const copies = this.createDisplayByJSON(
      records.map((record) => ({ ...record, sourceId: record.id, id: newId() })),
      false,
      createNewGroupTag,
      groupTags,
    )
    // The selection must stay as it was, because topOfSelection reads it below to find the place
    // for the copies.
    this.addDisplaysToLayer(copies, { autoSelected: false, ignoreUpdateZOrder: true })
    if (!ignoreUpdateZOrder) {
      const top = this.topOfSelection()
      if (top?.groupTag) for (const copy of copies) copy.groupTag = top.groupTag
      // Pairs copies with records by index, so createDisplayByJSON has to return one display per
      // record in the same order.
      const places = new Map(records.map(({ zOrder }, i) => [copies[i], zOrder]))
      const sorted = [...copies].sort((a, b) => (places.get(a) ?? 0) - (places.get(b) ?? 0))
      const isNew = new Set(copies)
      // Copies are left out because they are on the page by now, and their own z-orders would push
      // up the base.
      const old = this.getInteractiveElements().filter((display) => !isNew.has(display))
      stackAbove(sorted, top?.zOrder ?? Math.max(0, ...old.map(({ zOrder }) => zOrder)))
      this.refreshDisplayListZOrder()
    }
    this.refreshDisplaysAttr(copies)
    return copies
  }

  importCopyPasteData(records: readonly DisplayJSON[], options: PasteOptions = {}): DisplayJSON[] {
    if (!Array.isArray(records) || !records.length) return []
    const { curSubEditMode: task } = this.modeManager
    if (task?.addCopies) return task.addCopies(records)
    if (isPartsMode(task?.name)) this.finishCurMode()
    const { needRecord = true, autoSelected = true } = options
    // Read before addCopies adds to groupMap; afterwards the tags that came with this paste could
    // not be told from the older ones.
    const before = new Set(Object.keys(this.groupMap))
    const { validDisplays } = splitInvalidForImport(this.addCopies(records, options))
    if (needRecord) this.recordOperationLog(...validDisplays)
    else this.addToInitialOperation(validDisplays)
    const tags = [...new Set(validDisplays.map(({ groupTag }) => groupTag))].filter((tag) => !before.has(tag))
    if (autoSelected) this.executeSelect(validDisplays, tags)
    return this.getMultiDisplayJSON(validDisplays)
  }

  /** Displays that belong to the page from its beginning: what it began with stays known. */
  private addToInitialOperation(displays: readonly Display[]): void {
    // Merges the displays into the first snapshot instead of adding a step. Where an id is in
    // both, the new attributes win.
    const initial = this.operationStack.initOperation
    const { curIDs, curAttributes } = this.snapshotDisplays(displays)
    this.recordFinalOperationLog(
      {
        allIDs: new Set([...(initial?.allIDs ?? []), ...curIDs!]),
        curIDs: new Set([...(initial?.curIDs ?? []), ...curIDs!]),
        curAttributes: new Map([...(initial?.curAttributes ?? []), ...curAttributes!]),
      },
      false,
    )
  }

  // Dragging in the list of elements

  updateDisplaysZOrderAfterZOrder(
    ids: string[],
    targetId?: string,
    joinTargetGroup = false,
    keepGroups = false,
    placeAbove: boolean | number = false,
  ): void {
    const all = this.getInteractiveElements()
    const moved = all.filter(({ id }) => ids.includes(id)).sort(byZOrder)
    const target = all.find(({ id }) => id === targetId)
    const isWhole = (tag: string) => {
      const members = all.filter(({ groupTag }) => groupTag === tag)
      return members.length > 1 && members.every((member) => moved.includes(member))
    }
    let base = target ? target.zOrder : this.curMaxZOrder
    // Only whether placeAbove is truthy matters here. With a target at 5 in a group at 4 to 6, the
    // base becomes 3, below the whole group; when joining the group it becomes 4, just below the
    // target.
    if (target && !placeAbove) {
      const isBelowGroup = isGroupTag(target.groupTag) && !joinTargetGroup
      const group = all.filter(({ groupTag }) => groupTag === target.groupTag)
      if (isBelowGroup) base = Math.min(...group.map(({ zOrder }) => zOrder))
      base -= 1
    }
    // Has to be settled before the loop, since isWhole reads the group tags that the loop
    // rewrites. A group with a single member never counts as whole, so that member can leave it.
    const kept = new Set(moved.map(({ groupTag }) => groupTag).filter(isWhole))
    stackAbove(moved, base)
    for (const display of moved) {
      const { groupTag } = display
      if (joinTargetGroup && target) display.groupTag = target.groupTag
      else if (isGroupTag(groupTag) && !keepGroups && !kept.has(groupTag) && !this.selectedGroupTags.includes(groupTag))
        display.groupTag = ''
    }
    this.refreshDisplaysAttr(moved)
    this.refreshDisplayListZOrder()
    this.recordOperationLog(...all)
    this.tellChange('zOrder')
  }

  // The four buttons

  changeSelectedLayer(type: ChangeLayerType, record = true): void {
    if (!(type in CHANGE_LAYER_TYPE)) return
    // Downwards is upwards seen from behind.
    const isBackwards = type === CHANGE_LAYER_TYPE.DOWN || type === CHANGE_LAYER_TYPE.END
    const order = this.getInteractiveElements().sort(byZOrder)
    // With A B C and B going down, the reversed C B A becomes C A B, which turned back gives B A
    // C.
    if (isBackwards) order.reverse()
    const moved =
      type === CHANGE_LAYER_TYPE.UP || type === CHANGE_LAYER_TYPE.DOWN ? this.step(order) : this.toEnd(order)
    if (isBackwards) moved.reverse()
    renumber(moved, this.groupMap)
    this.tellChange('zOrder')
    if (record) this.recordOperationLog(...moved)
  }

  private isMovedWithin(display: Display): boolean {
    return isGroupTag(display.groupTag) && !this.selectedGroupTags.includes(display.groupTag)
  }

  /** One place on: past the next display, or past the whole of the next group. */
  private step(order: readonly Display[]): Display[] {
    const selected = new Set(this.selected)
    const list = [...order]
    // Works from the top down to keep the selected displays in order. With A and B selected in A B
    // C D, B moves first to give A C B D, then A to give C A B D; starting with A would end in C B
    // A D.
    for (const display of order.filter((each) => selected.has(each)).reverse()) {
      const at = order.indexOf(display)
      const within = this.isMovedWithin(display)
      const next = order
        .slice(at + 1)
        .find((other) => !selected.has(other) && (!within || other.groupTag === display.groupTag))
      // Nothing unselected lies ahead, or nothing of the same group for a member moved within it,
      // so the display keeps its place.
      if (!next) continue
      const isPastGroup = !within && isGroupTag(next.groupTag)
      const last = isPastGroup ? [...list].reverse().find(({ groupTag }) => groupTag === next.groupTag)! : next
      list.splice(list.indexOf(display), 1)
      list.splice(list.indexOf(last) + 1, 0, display)
    }
    return list
  }

  /** To the front; members of a group that is open only to the front of their group. */
  private toEnd(order: readonly Display[]): Display[] {
    const selected = this.selected
    const list = [...order]
    const placed = new Map<string, number>()
    for (const display of order.filter((each) => selected.includes(each))) {
      list.splice(list.indexOf(display), 1)
      if (!this.isMovedWithin(display)) {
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
      // The shift counts members already put on top. With g1 and g2 selected in g1 g2 g3, g1 lands
      // after g3, then g2 one further, giving g3 g1 g2; without it they would swap.
      list.splice(top + 1 + shift, 0, display)
      placed.set(groupTag, shift + 1)
    }
    return list
  }
}
