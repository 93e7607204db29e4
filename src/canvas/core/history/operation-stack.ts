import EventEmitter from 'eventemitter3'
import { UNDO_HISTORY_EVENT } from '../constants'

/** The steps of one page that can be undone and done again. It knows nothing of what they hold. */
export class OperationStack<Entry = any> extends EventEmitter<string> {
  /** The state before the first step. */
  initOperation: Entry | undefined
  private done: Entry[] = []
  private undone: Entry[] = []
  private told = { canUndo: false, canRedo: false }

  constructor(
    private readonly maxSize = Infinity,
    /** Takes over what a dropped step alone still knows. */
    private readonly fold?: (dropped: Entry, initial: Entry | undefined) => Entry,
  ) {
    super()
  }

  get undoStack(): readonly Entry[] {
    return this.done
  }
  get redoStack(): readonly Entry[] {
    return this.undone
  }
  get canUndo(): boolean {
    return this.done.length > 0
  }
  get canRedo(): boolean {
    return this.undone.length > 0
  }
  get top(): Entry | undefined {
    return this.done[this.done.length - 1] ?? this.initOperation
  }

  push(entry: Entry): void {
    this.done.push(entry)
    if (this.done.length > this.maxSize) {
      const dropped = this.done.shift()!
      if (this.fold) this.initOperation = this.fold(dropped, this.initOperation)
    }
    this.undone = []
    this.emitCanDoEvent()
  }

  undo(): void {
    if (!this.canUndo) return
    this.undone.push(this.done.pop()!)
    this.emitCanDoEvent()
  }

  redo(): void {
    if (!this.canRedo) return
    this.done.push(this.undone.pop()!)
    this.emitCanDoEvent()
  }

  clear(): void {
    this.done = []
    this.undone = []
    this.emitCanDoEvent()
  }

  emitCanDoEvent(): void {
    const { canUndo, canRedo, told } = this
    if (canUndo === told.canUndo && canRedo === told.canRedo) return
    this.told = { canUndo, canRedo }
    this.emit(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, canUndo, canRedo)
  }
}
