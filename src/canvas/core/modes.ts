import EventEmitter from 'eventemitter3'
import type { CanvasPointerEvent } from '@/canvas/renderer'
import type { AnchorPointType, Point } from '@/geometry'
import type { Display } from '../scene/display/display'
import type { GraphicsDisplay } from '../scene/display/graphics'
import type { DisplayJSON } from '../scene/display/types'
import type { AlignType } from '../scene/pick/align-offsets'
import {
  EDIT_MODE,
  EDIT_MODE_CURSOR,
  MODE_EVENT,
  SUB_EDIT_MODE,
  type EditMode,
  type SubEditModeName,
} from './constants'
import type { CanvasTransformer } from './transformer/transformer'
import type { CanvasViewport } from './viewport/viewport'

type Options = Record<string, any>

/** Editor of a text or a path, as actions and panels speak to it. */
interface TaskEditor {
  /** Whether the pen adds nodes to a path. */
  readonly isAddMode?: boolean
  readonly isCutting?: boolean
  /** The selected part of a text. */
  readonly selection?: { start: number; end: number }
  align?(type: AlignType): void
  translateSelected?(way: Point): void
  /** Puts the selected nodes on a line or a point. */
  updateDisplayObjectsAttributes?(place: Partial<Point>): void
  updateAnchorType?(type: AnchorPointType): void
  toggleVectorEditorTool?(tool: { name: string; args?: { available?: boolean } }): void
  /** Replaces the whole outline; answers how many nodes it has then. */
  updateCurEditorPath?(dPath: string, options?: { makesStep?: boolean }): number
}

/** A task that takes the canvas over for a while, such as the editing of a text. */
export interface SubEditMode {
  readonly name: SubEditModeName
  readonly editor?: TaskEditor
  /** Whether the mask that is edited is a new one. */
  readonly maskState?: 'create' | 'update'
  /** Scope of the selection meanwhile: the elements of a container, or these. */
  readonly selectScope?: string | readonly Display[]
  startMode?(options?: Options): void
  updateMode?(startOptions?: Options, endOptions?: Options): void
  endMode?(options?: Options): void
  setSelected?(displays: Display[]): void
  /** Whether a press means something of the task; otherwise it clears the selection and draws a band. */
  meets?(event: CanvasPointerEvent): boolean
  /** Selects what lies in the area over which the user has drawn a rubber band. */
  selectArea?(start: Point, end: Point, isAdding: boolean): void
  removeSelected?(): void
  selectAll?(): void
  /** Hears that a step was written down. */
  afterRecord?(): void
  afterUndo?(stack: unknown, entry: unknown): void
  afterRedo?(stack: unknown, entry: unknown): void
  onEsc?(event?: unknown): void
  onDirection?(direction: unknown): void
  onEnter?(): void
  onCopy?(): string | undefined
  onCut?(): string | undefined
  onPaste?(content: string): void
  /** Takes the page's records, and answers them as they would be if the task ended now. */
  completeRecords?(records: readonly DisplayJSON[]): DisplayJSON[]
  /** Copies of elements join what is edited; without this they end it. */
  addCopies?(records: readonly DisplayJSON[]): DisplayJSON[]
  onDelete?(): void
}

interface SubEditModeEntry {
  create(): SubEditMode
  /** The same object serves every time. */
  persistent?: boolean
  /** The edit modes that don't end it. */
  noAutoFinishModes?: ReadonlySet<EditMode>
}

/** Present use of the canvas: its mode, and the task that has taken it over. */
export class ModeManager extends EventEmitter<string> {
  private mode: EditMode | undefined
  private current: SubEditMode | undefined
  private readonly registry: Partial<Record<SubEditModeName, SubEditModeEntry>> = {}
  private readonly kept = new Map<SubEditModeName, SubEditMode>()
  /** The shape that is being drawn. */
  drawing: GraphicsDisplay | undefined

  constructor(
    private readonly viewport: CanvasViewport,
    private readonly transformer: CanvasTransformer,
  ) {
    super()
  }

  /** The tools bring their modes along. */
  register(name: SubEditModeName, entry: SubEditModeEntry): void {
    this.registry[name] = entry
  }

  get curMode(): EditMode | undefined {
    return this.mode
  }
  set curMode(mode: EditMode | undefined) {
    if (mode === this.mode) return
    this.mode = mode
    this.emit(MODE_EVENT.CHANGE, { mode, subMode: this.curSubEditModeName })
  }

  get curSubEditMode(): SubEditMode | undefined {
    return this.current
  }
  get curSubEditModeName(): SubEditModeName | undefined {
    return this.current?.name
  }

  /** Whether the task under way ends when the canvas is used in another way. */
  private endsWith(mode: EditMode): boolean {
    const name = this.curSubEditModeName
    return !name || !this.registry[name]?.noAutoFinishModes?.has(mode)
  }

  private getSubMode(name: SubEditModeName): SubEditMode | undefined {
    const entry = this.registry[name]
    const mode = this.kept.get(name) ?? entry?.create()
    if (mode && entry?.persistent) this.kept.set(name, mode)
    return mode
  }

  updateEditMode(mode: EditMode = EDIT_MODE.SELECT): void {
    if (mode === this.mode) return
    if (this.endsWith(mode)) this.finishCurMode({ resetEditMode: false })
    this.curMode = mode
    const { viewport } = this
    if (mode !== EDIT_MODE.DRAG) viewport.toWheelMode()
    else if (!viewport.isDragMode) viewport.toDragMode()
    viewport.updateCursor(EDIT_MODE_CURSOR[mode])
    if (mode !== EDIT_MODE.SELECT) this.transformer.selected = []
    if (mode === EDIT_MODE.PEN) this.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, { mode: 'ADD', makesStep: true })
  }

  /** Ends whatever is under way, and goes back to selecting. */
  finishCurMode({ resetEditMode = true } = {}): void {
    this.drawing?.done?.()
    if (this.current) this.updateSubEditMode(null)
    if (resetEditMode && this.mode && this.mode !== EDIT_MODE.SELECT) this.updateEditMode(EDIT_MODE.SELECT)
    this.drawing = undefined
    this.viewport.updateCursor('default')
  }

  updateSubEditMode(name: SubEditModeName | null | undefined, startOptions?: Options, endOptions?: Options): void {
    const prevModeName = this.curSubEditModeName
    const nextModeName = name || undefined
    const carried = startOptions && { makesStep: startOptions.makesStep, autoSelected: startOptions.autoSelected }
    const ending = endOptions ?? (nextModeName ? carried : startOptions)
    if (prevModeName === nextModeName) this.current?.updateMode?.(startOptions, ending)
    else {
      const old = this.current
      // There is no sub mode any more while the old one ends.
      this.current = undefined
      old?.endMode?.(ending)
      this.current = nextModeName && this.getSubMode(nextModeName)
      this.current?.startMode?.(startOptions)
    }
    this.emit(MODE_EVENT.CHANGE, {
      mode: this.mode,
      subMode: this.curSubEditModeName,
      otherData: {
        mode: startOptions?.mode,
        formModeChanged: prevModeName === nextModeName,
        isCutting: startOptions?.tools === 'CUTTING',
      },
    })
  }
}
