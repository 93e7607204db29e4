import { getMatrixRelativeTo, type Matrix2D } from '@/geometry'
import type { Display } from '../../scene/display/display'
import type { DisplayAttributes } from '../../scene/display/types'
import { CANVAS_EVENT, type EditMode, type SubEditModeName } from '../constants'
import { CanvasView } from '../view'
import type { GroupMap, LayerMap } from '../z-order'

type Hook = (stack: unknown, entry: OperationLogEntry) => { skipRedraw?: boolean } | void

/** The state of a page after one step; only what the step touched is written out. */
export interface OperationLogEntry {
  /** Every display that there is. */
  allIDs?: Set<string>
  /** Those that the step changed, added or removed. */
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

/** Writes every change of the page down. */
export class CanvasLog extends CanvasView {
  /** Displays as they are now, with their pictures and their place in the world. */
  snapshotDisplays(displays: Iterable<Display>): DisplaySnapshot {
    const curIDs = new Set<string>()
    const curAttributes = new Map<string, DisplayAttributes>()
    for (const display of displays) {
      const matrixByViewport: Matrix2D = getMatrixRelativeTo(display, this.viewport)
      curIDs.add(display.id)
      curAttributes.set(display.id, { ...display.toJSON(this.viewport, { texture: true }), matrixByViewport })
    }
    return { curIDs, curAttributes }
  }

  protected get presentDisplays(): Display[] {
    return [...this.viewport.getInteractiveElements(), ...this.viewport.getInteractiveElements({ scope: 'tempLayer' })]
  }

  recordOperationLog(...displays: Display[]): void {
    this.recordOperationLogWithProps(displays)
  }

  /** `push` false makes it the state from which the page begins. */
  recordOperationLogWithProps(displays: readonly Display[], props: Partial<OperationLogEntry> = {}, push = true): void {
    const snapshot = this.snapshotDisplays(displays)
    const allIDs = new Set([...this.presentDisplays.map(({ id }) => id), ...snapshot.curIDs!])
    this.recordFinalOperationLog({ ...snapshot, allIDs, ...props }, push)
  }

  recordOuterOperationLog(otherData: unknown): void {
    this.recordOperationLogWithProps([], { otherData })
  }

  recordVectorEditorOperationLog(entry: OperationLogEntry): void {
    this.recordFinalOperationLog(entry)
  }

  recordFinalOperationLog(entry: OperationLogEntry, push = true): void {
    const { curMode: mode, curSubEditModeName: subMode } = this.modeManager
    this.zOrderImage = Object.fromEntries(this.viewport.getInteractiveElements().map(({ id, zOrder }) => [id, zOrder]))
    const complete: OperationLogEntry = {
      layerData: structuredClone(this.layerMap),
      ...entry,
      mode,
      subMode: subMode ?? entry.subMode,
      groupData: structuredClone(this.groupMap),
      zOrderImage: { ...this.zOrderImage },
    }
    if (!push) {
      this.stack.initOperation = complete
      return
    }
    this.stack.push(complete)
    this.modeManager.curSubEditMode?.afterRecord?.()
    this.emit(CANVAS_EVENT.STEP_RECORDED)
  }
}
