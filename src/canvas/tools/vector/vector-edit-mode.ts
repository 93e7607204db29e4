/*
 * Takes a display's outline, or a new path, into editing by nodes and puts the result back on the
 * page as a path display. startMode settles on a subject, hides the display with its id and
 * registers a VectorEditor; endMode unregisters that editor and saves only if the contours have
 * changed. Until then a display on the page keeps its old outline, so completeRecords supplies the
 * path as saving would make it. History steps hold whole subjects, with which undo and redo enter
 * the mode again without recording anew.
 */
import { pick } from 'es-toolkit'
import type { CanvasPointerEvent } from '@/canvas/renderer'
import { newId } from '@/common/ids'
import { getMatrixRelativeTo, pointDistance, type Point } from '@/geometry'
import { EDIT_MODE, SUB_EDIT_MODE } from '../../core/constants'
import type { CanvasParts } from '../../core/parts'
import type { SubEditMode } from '../../core/modes'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayJSON } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'
import { pickInheritedAttributes } from '../../scene/util/records'
import { readContours, toPath, type Contours } from './nodes'
import { VectorEditor } from './vector-editor'
import type { VectorState } from './vector-state'
import { OVERLAP_PIXELS } from './vector-tool'

/** Path that is edited, and its display's values. */
interface Subject {
  /** The id of the display that there is, or will be. */
  id: string
  /** The display's values, should there be none any more. */
  attributes: DisplayAttributes
  /**
   * The state with which the editor opens. Its contours are later compared by identity, so a
   * reopened subject counts as unchanged until it is edited again.
   */
  state: VectorState
}

interface StartOptions {
  /** A display or its id; the pen begins without. */
  display?: Display | string
  mode?: 'EDITOR' | 'ADD'
  makesStep?: boolean
  /** A step back or forth goes on here. */
  subject?: Subject
}

interface EndOptions {
  saveChanged?: boolean
  makesStep?: boolean
  autoSelected?: boolean
}

/**
 * openDisplay turns these types away before it asks for path data.
 */
const NO_OUTLINE: readonly string[] = [DISPLAY_TYPE.TEXT, DISPLAY_TYPE.BITMAP]
const MORE_ATTRIBUTES = ['name', 'originColor', 'sourceId', 'enableTransform', 'lockState', 'visibleState'] as const
const SHAPE_ATTRIBUTES = ['fillRule', 'enableFill'] as const

const attributesOf = (display: Display): DisplayAttributes => ({
  ...pickInheritedAttributes(display),
  ...pick(display, [...MORE_ATTRIBUTES]),
  ...pick(display as Display & DisplayAttributes, [...SHAPE_ATTRIBUTES]),
})

/** A path is edited by its nodes, or drawn. */
export class VectorEditMode implements SubEditMode {
  readonly name = SUB_EDIT_MODE.VECTOR_EDITOR
  /** Nothing of the page is selected meanwhile. */
  readonly selectScope: readonly never[] = []
  editor: VectorEditor | undefined
  private subject: Subject | undefined

  constructor(private readonly canvas: CanvasParts) {}

  /**
   * A given subject wins over mode and display. If nothing can be opened, no editor is made, and
   * endMode returns early without one.
   */
  startMode({ display, mode = 'EDITOR', makesStep = true, subject }: StartOptions = {}): void {
    const { canvas } = this
    this.subject = subject ?? (mode === 'ADD' ? this.beginPath() : this.openDisplay(display))
    // There is nothing that could be edited.
    if (!this.subject) return void canvas.modes.updateSubEditMode(null)
    const { id, attributes, state } = this.subject
    canvas.transformer.selected = []
    const edited = this.findDisplay(id)
    // Recorded before the display is hidden, so that history is handed it with the alpha it came
    // with.
    if (makesStep) this.recordStart(this.subject, edited)
    // Hidden rather than removed: endMode finds it again by its id, and an edit that changes
    // nothing only has to show it again.
    if (edited) edited.alpha = 0
    this.editor = new VectorEditor(canvas, state, id, attributes.layerColor ?? '#000000')
    canvas.plugins.register(this.editor)
    this.editor.track('parseNode', { pointCount: state.contours.reduce((sum, { nodes }) => sum + nodes.length, 0) })
  }

  /**
   * Switches between pen and nodes while the same editor stays; without options it goes to the
   * nodes.
   */
  updateMode({ mode = 'EDITOR' }: StartOptions = {}): void {
    this.editor?.draw(mode === 'ADD')
  }

  /**
   * With saveChanged false the editor is taken off and the display shown, but nothing is saved,
   * recorded or selected. An unchanged outline leaves the display as it is, so a shape that was
   * only looked at doesn't turn into a path.
   */
  endMode({ saveChanged = true, makesStep = true, autoSelected = true }: EndOptions = {}): void {
    const { canvas, editor, subject } = this
    if (!editor || !subject) return
    // Cleared first, so that a call that leads back here returns at once. The local editor still
    // holds the state to save.
    this.editor = undefined
    canvas.plugins.unregister(editor)
    canvas.modes.curMode = EDIT_MODE.SELECT
    const edited = this.findDisplay(subject.id)
    if (edited) edited.alpha = 1
    if (!saveChanged) return
    const path = editor.isChanged ? this.save(subject, editor.state.contours, edited) : edited
    // The step gets the editor's last state, so undo opens the nodes as they were left, not as
    // they were found.
    if (makesStep) this.recordEnd({ ...subject, state: editor.state }, path)
    if (path && autoSelected) canvas.selection.set([path])
    editor.track('exitVectorDraw')
  }

  /**
   * Finds nothing for a new path until save has added a display with its id.
   */
  private findDisplay(id: string): Display | undefined {
    return this.canvas.elements.find({ ids: [id] })[0]
  }

  /**
   * Reads the outline with the matrix relative to the viewport, the space in which the editor also
   * reads pointers.
   */
  private openDisplay(display: StartOptions['display']): Subject | undefined {
    const found = typeof display === 'string' ? this.findDisplay(display) : display
    if (!found || NO_OUTLINE.includes(found.type)) return undefined
    const contours = readContours(found.toPathData(), getMatrixRelativeTo(found, this.canvas.viewport))
    if (!contours.length) return undefined
    return { id: found.id, attributes: attributesOf(found), state: { contours, selected: [], isDrawing: false } }
  }

  /**
   * Its attributes name no zOrder, by which save tells a new path from one that has its place
   * already.
   */
  private beginPath(): Subject {
    const { layerColor } = this.canvas.defaults.displayConfig
    return {
      id: newId(),
      attributes: { layerColor },
      state: { contours: [], selected: [], isDrawing: true },
    }
  }

  /**
   * The display made here is not on the page; the caller adds or destroys it. Attributes of a
   * display that still exists win over those in the subject, which may be older.
   */
  private createPath({ id, attributes, state }: Subject, contours: Contours, old?: Display): Display | undefined {
    // Untouched means the very same object as at the start; an edited copy is measured again.
    const untouched = new Set(state.contours)
    // A slip of the pen is no line; what the path had before stays, however short it is.
    const kept = contours.filter((contour) => untouched.has(contour) || !this.isSlip(contour))
    const dPath = toPath(kept).toString()
    const inherited = old ? attributesOf(old) : attributes
    const path = dPath ? createDisplay(DISPLAY_TYPE.PATH, { ...inherited, id, dPath }) : undefined
    if (path?.isWorthKeeping()) return path
    path?.destroy()
    return undefined
  }

  /** Puts the path in the place of what was edited. */
  private save(subject: Subject, contours: Contours, old?: Display): Display | undefined {
    const { canvas } = this
    const path = this.createPath(subject, contours, old)
    if (!path) {
      // When no path is left, the edited display goes too; a new path has none to remove.
      if (old) canvas.page.remove([old])
      return undefined
    }
    // Only a path that neither replaces a display nor brings a zOrder lets the page give it one.
    const hasPlace = !!old || subject.attributes.zOrder !== undefined
    // The old display goes first, because the new one carries the same id.
    canvas.page.drop(old)
    canvas.page.add([path], { autoSelected: false, ignoreUpdateZOrder: hasPlace })
    canvas.page.refresh([path])
    return path
  }

  /**
   * Answers what the records would be if the edit were saved now, and leaves page and editor as
   * they are. The record with the subject's id gives way to the new path, or is left out if no
   * path is worth keeping.
   */
  completeRecords(records: readonly DisplayJSON[]): DisplayJSON[] {
    const { canvas, editor, subject } = this
    if (!editor?.isChanged || !subject) return [...records]
    const others = records.filter(({ id }) => id !== subject.id)
    const path = this.createPath(subject, editor.state.contours, this.findDisplay(subject.id))
    if (!path) return others
    // toJSON is given the viewport, so the path hangs in its temporary layer for that call alone
    // and never joins the page.
    canvas.viewport.tempLayer.addChild(path)
    const record = path.toJSON(canvas.viewport)
    path.destroy()
    // A zOrder of 0 or none means on top: if the highest is 7, the path gets 8.
    return [...others, { ...record, zOrder: record.zOrder || canvas.elements.topZOrder + 1 }]
  }

  /**
   * Distance times zoom gives pixels: nodes 2 apart are a slip at zoom 2 with 4 pixels, but not at
   * zoom 3 with 6. The length is checked before the positions are read, so fewer nodes do no harm.
   */
  private isSlip({ nodes }: Contours[number]): boolean {
    const [a, b] = nodes
    return nodes.length === 2 && pointDistance(a.position, b.position) * this.canvas.viewport.scaled <= OVERLAP_PIXELS
  }

  // Steps back and forth

  private reopen(subject: Subject) {
    // History already holds the step that runs here, so entering the mode must not record another.
    this.canvas.modes.updateSubEditMode(this.name, { subject, makesStep: false })
    return { skipRedraw: true }
  }

  /** History puts the display back as it was: it can't make a rectangle of a path. */
  private discard(id: string): void {
    // The mode ends before the display is dropped, and without saving, so the edit is neither
    // written to the page nor recorded.
    this.canvas.modes.updateSubEditMode(null, { saveChanged: false })
    this.canvas.page.drop(this.findDisplay(id))
  }

  /**
   * Undo leaves the mode and redo enters it with the same subject. A new path has no display to
   * record, so its step stands alone.
   */
  private recordStart(subject: Subject, edited: Display | undefined): void {
    const steps = { onUndo: () => this.discard(subject.id), onRedo: () => this.reopen(subject) }
    if (edited) this.canvas.history.recordWith([edited], steps)
    else this.canvas.history.push(steps)
  }

  /**
   * The mirror of recordStart: undoing the end opens the nodes again, redoing it leaves them.
   */
  private recordEnd(subject: Subject, path: Display | undefined): void {
    const steps = { onUndo: () => this.reopen(subject), onRedo: () => this.discard(subject.id) }
    this.canvas.history.recordWith(path ? [path] : [], steps)
  }

  // What the canvas hands on

  /** Displays can't be selected; nothing can be. */
  setSelected(displays: unknown[]): void {
    const { editor } = this
    if (!displays.length && editor && !editor.isCutting && !editor.isAddMode) editor.select([])
  }

  /**
   * No slot is passed on, so a picked handle is let go.
   */
  selectAll(): void {
    const { editor } = this
    editor?.select(editor.state.contours.flatMap(({ nodes }) => nodes.map(({ id }) => id)))
  }

  meets(event: CanvasPointerEvent): boolean {
    return !!this.editor?.meets(event)
  }

  selectArea(start: Point, end: Point, isAdding: boolean): void {
    this.editor?.selectArea(start, end, isAdding)
  }

  removeSelected(): void {
    this.editor?.removeSelected()
  }

  onDelete(): void {
    this.removeSelected()
  }

  onEsc(event?: { isHotKey?: boolean }): void {
    this.editor?.onEsc(!!event?.isHotKey)
  }
}
