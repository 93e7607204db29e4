import { reportFault } from '@/common/faults'
import { getMatrixRelativeTo } from '@/geometry'
import type { Display } from '../../scene/display/display'
import { isGroupTag, type DisplayAttributes, type DisplayJSON } from '../../scene/display/types'
import { applyDisplayJSON } from '../../scene/json/apply'
import {
  CANVAS_EVENT,
  CONTAINER_TYPE,
  EDIT_MODE,
  isPartsMode,
  UNDO_HISTORY_EVENT,
  type EditMode,
  type SubEditModeName,
} from '../constants'
import type { CanvasElements } from '../elements'
import type { ModeManager } from '../modes'
import type { CanvasPage } from '../page'
import type { Emit } from '../plugins/plugins'
import type { CanvasTransformer } from '../transformer/transformer'
import type { CanvasViewport } from '../viewport/viewport'
import { byZOrder, type GroupMap, type LayerMap } from '../z-order'
import { OperationStack } from './operation-stack'

type Hook = (stack: unknown, entry: OperationLogEntry) => { skipRedraw?: boolean } | void

/** The state of a page after one step; only what the step touched is written out. */
interface OperationLogEntry {
  /** Every display that there is. */
  allIDs?: Set<string>
  /** The displays that the step changed, added or removed. */
  curIDs?: Set<string>
  curAttributes?: Map<string, DisplayAttributes>
  layerData?: LayerMap
  groupData?: GroupMap
  zOrderImage?: Record<string, number>
  mode?: EditMode
  subMode?: SubEditModeName
  /** A step of a tool undoes itself. */
  onUndo?: Hook
  onRedo?: Hook
  data?: Record<string, unknown>
  [field: string]: unknown
}

export type DisplaySnapshot = Pick<OperationLogEntry, 'curIDs' | 'curAttributes'>

/** Writes every change of the page down, and brings it back to any state that was recorded. */
export class CanvasHistory {
  private steps = new OperationStack<OperationLogEntry>()

  constructor(
    private readonly viewport: CanvasViewport,
    private readonly elements: CanvasElements,
    private readonly transformer: CanvasTransformer,
    private readonly modes: ModeManager,
    private readonly page: CanvasPage,
    private readonly emit: Emit,
  ) {
    this.steps.on(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, this.tellCanDo)
  }

  private readonly tellCanDo = (canUndo: boolean, canRedo: boolean) =>
    this.emit(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, canUndo, canRedo)

  /** The steps of the page that is shown; each page has its own. */
  get stack(): OperationStack<OperationLogEntry> {
    return this.steps
  }
  set stack(stack: OperationStack<OperationLogEntry>) {
    this.steps.off(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, this.tellCanDo)
    this.steps = stack
    stack.on(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, this.tellCanDo)
    this.tellCanDo(this.canUndo, this.canRedo)
  }

  undo(): void {
    if (this.canUndo) this.goTo('undo')
  }

  redo(): void {
    if (this.canRedo) this.goTo('redo')
  }

  /** Brings the page one step back, or forth again. */
  private goTo(direction: 'undo' | 'redo'): void {
    const { stack, modes } = this
    const isRedo = direction === 'redo'
    const step = (isRedo ? stack.redoStack[stack.redoStack.length - 1] : stack.top)!
    const about = { otherData: step.otherData }
    this.emit(CANVAS_EVENT.BEFORE_HISTORY_CHANGE, direction, about)
    this.transformer.clear()
    if (isRedo) stack.redo()
    else stack.undo()
    const hook = isRedo ? step.onRedo : step.onUndo
    const result = hook?.call(step, stack, step)
    const subMode = stack.top?.subMode
    if (!hook && subMode !== modes.curSubEditModeName)
      modes.updateSubEditMode(subMode ?? null, step.data ?? { makesStep: false })
    if (!result?.skipRedraw && step.curIDs) this.redraw(step.curIDs, isRedo)
    modes.curSubEditMode?.[isRedo ? 'afterRedo' : 'afterUndo']?.(stack, step)
    this.emit(CANVAS_EVENT.HISTORY_CHANGE, direction, about)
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

  private redraw(changedIds: ReadonlySet<string>, isRedo: boolean): void {
    const target = this.targetState
    const present = this.elements.present
    if (!target) {
      for (const display of present) this.page.drop(display)
      this.modes.updateEditMode(EDIT_MODE.SELECT)
      this.modes.drawing = undefined
      this.elements.layers = {}
      return this.transformer.tellChange('all')
    }
    this.elements.layers = structuredClone(target.layerData ?? {})
    const missing = new Set(target.allIDs)
    const found = new Map<string, Display[]>()
    for (const display of present) {
      const { id } = display
      if (target.allIDs!.has(id)) {
        missing.delete(id)
        found.set(id, [...(found.get(id) ?? []), display])
      } else {
        this.page.drop(display)
        this.modes.updateEditMode(EDIT_MODE.SELECT)
      }
    }
    for (const id of changedIds) {
      const same = found.get(id) ?? []
      if (same.length > 1) reportFault('find redundant elements', id)
      else if (same.length) this.restore(same[0], isRedo)
    }
    const container = isPartsMode(this.modes.curSubEditModeName) ? CONTAINER_TYPE.TEMP_LAYER : undefined
    const records: DisplayJSON[] = []
    for (const id of missing) {
      const record = this.lookUp(id)
      if (record) records.push({ ...record, isFill: this.page.fills.get(id) ?? record.isFill } as DisplayJSON)
      else reportFault('can not find attributes for', id)
    }
    const created = this.page.addRecords(records, { renewGroups: false, container, ignoreUpdateZOrder: true })
    for (const display of created) {
      const matrixByViewport = this.lookUp(display.id)?.matrixByViewport
      if (matrixByViewport) applyDisplayJSON(display, { matrixByViewport }, this.viewport)
      if (!display.isWorthKeeping()) this.page.drop(display)
    }
    this.restoreOrder(target)
    this.page.refresh(this.elements.find())
    this.transformer.tellChange('all')
  }

  /** Brings a display back into its recorded state, but for its fill: fills are never undone. */
  private restore(display: Display, isRedo: boolean): void {
    const record = this.lookUp(display.id)
    if (!record) return
    const { isFill: _fill, ...attributes } = record
    display.updateData?.(attributes, isRedo)
    applyDisplayJSON(display, attributes, this.viewport)
    if (!display.isWorthKeeping()) this.page.drop(display)
  }

  private restoreOrder({ zOrderImage = {}, groupData = {} }: OperationLogEntry): void {
    this.elements.groups = structuredClone(groupData)
    for (const display of this.elements.find().sort(byZOrder)) {
      display.zOrder = zOrderImage[display.id] ?? display.zOrder
      const group = isGroupTag(display.groupTag) ? this.elements.groups[display.groupTag] : undefined
      if (group) group.zOrder = display.zOrder
    }
  }

  /** Displays as they are now, with their pictures and their place in the world. */
  snapshot(displays: Iterable<Display>): DisplaySnapshot {
    const curIDs = new Set<string>()
    const curAttributes = new Map<string, DisplayAttributes>()
    for (const display of displays) {
      const record: DisplayAttributes = display.toJSON(this.viewport, { texture: true })
      record.matrixByViewport = getMatrixRelativeTo(display, this.viewport)
      curIDs.add(display.id)
      curAttributes.set(display.id, record)
    }
    return { curIDs, curAttributes }
  }

  /** Writes a step down that has changed, added or removed these displays. */
  record(...displays: Display[]): void {
    this.recordWith(displays)
  }

  /** Writes a step down with what a tool adds to it. */
  recordWith(displays: readonly Display[], props: Partial<OperationLogEntry> = {}): void {
    this.push({ ...this.describe(displays), ...props })
  }

  push(entry: OperationLogEntry): void {
    this.stack.push(this.complete(entry))
    this.modes.curSubEditMode?.afterRecord?.()
    this.emit(CANVAS_EVENT.STEP_RECORDED)
  }

  private describe(displays: readonly Display[]): OperationLogEntry {
    const snapshot = this.snapshot(displays)
    return { ...snapshot, allIDs: new Set([...this.elements.present.map(({ id }) => id), ...snapshot.curIDs!]) }
  }

  /** Adds to a step what every step holds: the task, the layers, the groups and the order. */
  private complete(entry: OperationLogEntry): OperationLogEntry {
    const { curMode: mode, curSubEditModeName: subMode } = this.modes
    return {
      layerData: structuredClone(this.elements.layers),
      ...entry,
      mode,
      subMode: subMode ?? entry.subMode,
      groupData: structuredClone(this.elements.groups),
      zOrderImage: Object.fromEntries(this.elements.find().map(({ id, zOrder }) => [id, zOrder])),
    }
  }

  /** The page as it is now is where undoing ends. */
  begin(): void {
    this.stack.initOperation = this.complete(this.describe(this.elements.find()))
  }

  /** Displays that belong to the page from its beginning: what it began with stays known. */
  addToBeginning(displays: readonly Display[]): void {
    const initial = this.stack.initOperation
    const { curIDs, curAttributes } = this.snapshot(displays)
    this.stack.initOperation = this.complete({
      allIDs: new Set([...(initial?.allIDs ?? []), ...curIDs!]),
      curIDs: new Set([...(initial?.curIDs ?? []), ...curIDs!]),
      curAttributes: new Map([...(initial?.curAttributes ?? []), ...curAttributes!]),
    })
  }

  get canUndo(): boolean {
    return this.stack.canUndo
  }

  get canRedo(): boolean {
    return this.stack.canRedo
  }
}
