import { reportFault } from '@/common/faults'
import type { Display } from '../../scene/display/display'
import { isGroupTag, type DisplayAttributes, type DisplayJSON } from '../../scene/display/types'
import { applyDisplayJSON } from '../../scene/json/apply'
import { CanvasBatch } from '../batch'
import { CANVAS_EVENT, CONTAINER_TYPE, EDIT_MODE, isPartsMode } from '../constants'
import { byZOrder } from '../z-order'
import type { OperationLogEntry } from './log'

type Updated = Display & { updateData?(record: DisplayAttributes, isRedo: boolean): void }

/** Brings the page back to any state that was recorded. */
export class CanvasHistory extends CanvasBatch {
  undo(): void {
    this.goBack(false)
  }

  redo(): void {
    this.goBack(true)
  }

  private goBack(isRedo: boolean): void {
    const { stack, modeManager } = this
    if (!(isRedo ? this.canRedo : this.canUndo)) return
    const direction = isRedo ? 'redo' : 'undo'
    const step = (isRedo ? stack.redoStack[stack.redoStack.length - 1] : stack.top)!
    const about = { otherData: step.otherData }
    this.emit(CANVAS_EVENT.BEFORE_HISTORY_CHANG, direction, about)
    this.transformer.clear()
    if (isRedo) stack.redo()
    else stack.undo()
    const hook = isRedo ? step.onRedo : step.onUndo
    const result = hook?.call(step, stack, step)
    const subMode = stack.top?.subMode
    if (!hook && subMode !== modeManager.curSubEditModeName)
      this.updateSubEditMode(subMode ?? null, step.data ?? { willRecord: false })
    if (!result?.skipRedraw && step.curIDs) this.redraw(step.curIDs, isRedo)
    modeManager.curSubEditMode?.[isRedo ? 'afterRedo' : 'afterUndo']?.(stack, step)
    this.emit(CANVAS_EVENT.HISTORY_CHANG, direction, about)
  }

  /** The state to be shown. Steps of tools may not describe the page: then the one before them does. */
  private get targetState(): OperationLogEntry | undefined {
    const { undoStack, initOperation } = this.stack
    return undoStack.findLast(({ allIDs, curAttributes }) => allIDs && curAttributes) ?? initOperation
  }

  /** A display's newest record at or before the state. */
  private lookUp(id: string): DisplayAttributes | undefined {
    const { undoStack, initOperation } = this.stack
    const entry = undoStack.findLast(({ curAttributes }) => curAttributes?.has(id)) ?? initOperation
    return entry?.curAttributes?.get(id)
  }

  redraw(changedIds: ReadonlySet<string>, isRedo: boolean): void {
    const target = this.targetState
    const present = this.presentDisplays
    if (!target) {
      for (const display of present) this.removeElement(display)
      this.updateEditMode(EDIT_MODE.SELECT)
      this.curDisplayObject = undefined
      this.layerMap = {}
      return this.tellChange('all')
    }
    this.layerMap = structuredClone(target.layerData ?? {})
    const missing = new Set(target.allIDs)
    const found = new Map<string, Display[]>()
    for (const display of present) {
      const { id } = display
      if (target.allIDs!.has(id)) {
        missing.delete(id)
        found.set(id, [...(found.get(id) ?? []), display])
      } else {
        this.removeElement(display)
        this.updateEditMode(EDIT_MODE.SELECT)
      }
    }
    for (const id of changedIds) {
      const same = found.get(id) ?? []
      if (same.length > 1) reportFault('find redundant elements', id)
      else if (same.length) this.restore(same[0], isRedo)
    }
    const container = isPartsMode(this.modeManager.curSubEditModeName) ? CONTAINER_TYPE.TEMP_LAYER : undefined
    const records: DisplayJSON[] = []
    for (const id of missing) {
      const record = this.lookUp(id)
      if (record) records.push({ ...record, isFill: this.elementsFillMap.get(id) ?? record.isFill } as DisplayJSON)
      else reportFault('can not find attributes for', id)
    }
    const created = this.addDisplayToContainerByJSON(records, false, false, container, [], true)
    for (const display of created) {
      const matrixByViewport = this.lookUp(display.id)?.matrixByViewport
      if (matrixByViewport) applyDisplayJSON(display, { matrixByViewport }, this.viewport)
      if (!display.isVaild()) this.removeElement(display)
    }
    this.restoreOrder(target)
    this.refreshDisplaysAttr(this.getInteractiveElements())
    this.tellChange('all')
  }

  /** Fills are never undone. */
  private restore(display: Updated, isRedo: boolean): void {
    const record = this.lookUp(display.id)
    if (!record) return
    const { isFill: _fill, ...attributes } = record
    display.updateData?.(attributes, isRedo)
    applyDisplayJSON(display, attributes, this.viewport)
    if (!display.isVaild()) this.removeElement(display)
  }

  private restoreOrder({ zOrderImage = {}, groupData = {} }: OperationLogEntry): void {
    this.zOrderImage = { ...zOrderImage }
    this.groupMap = structuredClone(groupData)
    for (const display of this.getInteractiveElements().sort(byZOrder)) {
      display.zOrder = zOrderImage[display.id] ?? display.zOrder
      const group = isGroupTag(display.groupTag) ? this.groupMap[display.groupTag] : undefined
      if (group) group.zOrder = display.zOrder
    }
  }
}
