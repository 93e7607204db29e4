/*
 * Groups and ungroups displays, and switches the canvas between edit modes. Grouping sorts a copy
 * of the displays, gives them a fresh tag and writes new z-orders, so the caller's array keeps its
 * order. A mode switch runs through updateEditMode, which first ends the current mode if the mode
 * manager asks for it, while finishCurMode calls updateEditMode to get back to SELECT. The
 * resetEditMode flag keeps these two from calling each other in a circle.
 */
import {
  EDIT_MODE,
  EDIT_MODE_CURSOR,
  SUB_EDIT_MODE,
  TRANSFORMER_EVENT,
  type EditMode,
  type SubEditModeName,
} from './constants'
import { CanvasAttributes } from './attributes'
import type { Display } from '../scene/display/display'
import { newGroupTag } from '../scene/display/types'
import { byZOrder, slotWidth, stackAbove } from './z-order'

/** Groups are made and broken here, and the canvas changes what it is used for. */
export class CanvasEditMode extends CanvasAttributes {
  // Groups

  /** Puts new displays above a place, several of them as one group. Answers its tag. */
  createGroupByZOrder(displays: readonly Display[], base = this.curMaxZOrder): string {
    if (!displays.length) return ''
    // One display makes no group: it only moves to base + 1, keeps the groupTag it had, and the
    // caller gets an empty tag, as for an empty list.
    if (displays.length === 1) {
      displays[0].zOrder = base + 1
      this.tellChange('zOrder')
      return ''
    }
    const sorted = [...displays].sort(byZOrder)
    const tag = newGroupTag()
    for (const display of sorted) display.groupTag = tag
    stackAbove(sorted, base)
    this.addGroupMapItem(tag).zOrder = sorted[sorted.length - 1].zOrder
    this.tellChange('zOrder')
    return tag
  }

  /** The group stands where its topmost member stood. */
  createGroup(displays: readonly Display[] = this.selected, record = true, select = true): void {
    if (!displays.length) return
    this.refreshDisplayListZOrder()
    const sorted = [...displays].sort(byZOrder)
    const top = sorted[sorted.length - 1]
    // If the topmost display is already in a group, that group's z-order is the base, otherwise
    // its own. It has to be read before the loop below overwrites the tags.
    const base = this.groupMap[top.groupTag]?.zOrder ?? top.zOrder
    const tag = newGroupTag()
    const width = slotWidth(sorted.length)
    // Members keep their order among themselves: with base 4 and width w, three of them get 4 + w,
    // 4 + 2w and 4 + 3w.
    sorted.forEach((display, i) => {
      display.zOrder = base + (i + 1) * width
      display.groupTag = tag
    })
    this.addGroupMapItem(tag)
    this.refreshDisplayListZOrder()
    this.refreshDisplaysAttr(sorted)
    if (select) this.executeSelect([...displays], [tag])
    this.tellChange('zOrder')
    if (record) this.recordOperationLog(...displays)
  }

  breakGroup(displays: readonly Display[] = this.selected): void {
    // Collected before the tags are cleared, because the filter below needs them to drop the
    // broken groups from the selection.
    const tags = new Set(displays.map(({ groupTag }) => groupTag))
    for (const display of displays) display.groupTag = ''
    this.refreshDisplaysAttr(displays)
    this.executeSelect(
      [...displays],
      this.selectedGroupTags.filter((tag) => !tags.has(tag)),
    )
    this.recordOperationLog(...displays)
  }

  // What the canvas is used for

  updateEditMode(mode: EditMode = EDIT_MODE.SELECT): void {
    const { modeManager } = this
    if (mode === modeManager.curMode) return
    // Without resetEditMode: false this would pass through SELECT before reaching the new mode. It
    // also runs before the new cursor and sub mode are set, since finishing resets both.
    if (modeManager.willFinishWhenEditModeChange(mode)) this.finishCurMode({ resetEditMode: false })
    modeManager.curMode = mode
    if (mode === EDIT_MODE.DRAG) this.toDragMode()
    else this.toWheelMode()
    this.updateEditModeCursor(mode)
    if (mode !== EDIT_MODE.SELECT) this.transformer.selected = []
    if (mode === EDIT_MODE.PEN) this.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, { mode: 'ADD', willRecord: true })
  }

  updateEditModeCursor(mode: EditMode): void {
    this.viewport.updateCursor(EDIT_MODE_CURSOR[mode])
  }

  updateSubEditMode(name: SubEditModeName | null, startOptions?: object, endOptions?: object) {
    return this.modeManager.updateSubEditMode(name, startOptions, endOptions)
  }

  /** Ends whatever is under way, and goes back to selecting. */
  finishCurMode({ resetEditMode = true } = {}): void {
    this.curDisplayObject?.done?.()
    if (this.modeManager.curSubEditMode) this.updateSubEditMode(null)
    // Read only after the sub mode has ended, so a mode change made on the way is seen here.
    const { curMode } = this.modeManager
    if (resetEditMode && curMode && curMode !== EDIT_MODE.SELECT) this.updateEditMode(EDIT_MODE.SELECT)
    this.curDisplayObject = undefined
    this.viewport.updateCursor('default')
  }

  toggleVectorEditorTool(tool: unknown): void {
    this.modeManager.curSubEditMode?.curPlugin?.toggleVectorEditorTool?.(tool)
  }

  updateAnchorType(type: unknown): void {
    this.modeManager.curSubEditMode?.curPlugin?.updateAnchorType?.(type)
  }

  protected tellSelection(): void {
    this.transformer.emit(TRANSFORMER_EVENT.SELECT as never)
  }
}
