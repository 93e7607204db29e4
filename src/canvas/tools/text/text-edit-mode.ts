/*
 * Opens one text for writing in its place and takes it out of writing again. Starting settles
 * which text is meant, registers a TextEditor for it as a plugin and places the caret; copying,
 * cutting, pasting and deleting are then handed to that editor. Leaving goes through the canvas's
 * modes, while endMode unregisters the editor and removes a text that isn't worth keeping. The
 * recorded steps carry the id of the text and its selection, from which a later start finds the
 * text and an undo restores the caret.
 */
import type { Point } from '@/geometry'
import { SUB_EDIT_MODE } from '../../core/constants'
import type { CanvasParts } from '../../core/parts'
import type { SubEditMode } from '../../core/modes'
import { elementAt } from '../../core/pointer/picking'
import { TextDisplay } from '../../scene/display/text'
import { NEW_TEXT_STEP, TextEditor } from './text-editor'
import type { TextSelection } from './text-field'

interface StartOptions {
  /** A text, or the id of one; without it a new text is made. */
  target?: TextDisplay | string | null
  /** The place on the stage where the new text goes, or the caret. */
  globalPoint?: Point
  type?: 'create' | 'update'
  selection?: 'all'
  makesStep?: boolean
}

interface Step {
  data?: { target?: string; selection?: TextSelection }
}

/** A text is written in its place on the canvas. */
export class TextEditMode implements SubEditMode {
  readonly name = SUB_EDIT_MODE.TEXT_EDIT
  /** Nothing of the page is selected meanwhile. */
  readonly selectScope = 'tempLayer'
  editor: TextEditor | undefined

  constructor(private readonly canvas: CanvasParts) {}

  startMode(options: StartOptions = {}): void {
    const { canvas } = this
    const { globalPoint, type, selection, makesStep = true } = options
    // A given target wins over 'create': that text is opened and no second one is made.
    const isNew = type === 'create' && !options.target
    const target = isNew ? this.createText(globalPoint) : this.findText(options.target)
    canvas.transformer.selected = [target]
    const editor = new TextEditor(canvas, target, (at) => this.leave(at))
    this.editor = editor
    canvas.plugins.register(editor)
    // The caret goes to the pressed place only in a text that was there before. For a new text the
    // point has already served as its position, so the caret goes to the end, as it does without a
    // point: index 5 in "Hello".
    const index = globalPoint && !isNew ? editor.caretIndexAt(globalPoint) : target.text.length
    if (selection === 'all') editor.selectAll()
    else editor.selection = { start: index, end: index }
    if (makesStep) this.record(isNew ? NEW_TEXT_STEP : 'StartTextEdit', target, editor.selection)
  }

  endMode({ makesStep = true }: StartOptions = {}): void {
    const { canvas, editor } = this
    if (!editor) return
    // The selection is read from the input field, so it is taken before the unregistering, which
    // is meant to close that field.
    const { target, selection, isWaitingForGlyphs } = editor
    this.editor = undefined
    canvas.plugins.unregister(editor)
    if (target.destroyed) return
    // While glyphs are still loading, one character that isn't a space is enough to keep the text,
    // whatever isWorthKeeping answers.
    const isKept = target.isWorthKeeping() || (isWaitingForGlyphs && target.text.trim() !== '')
    if (!isKept) canvas.page.remove([target])
    if (makesStep) this.record('EndTextEdit', target, selection)
  }

  private record(cmd: string, target: TextDisplay, selection: TextSelection): void {
    const data = { makesStep: false, target: target.id, selection }
    // A destroyed text can't be recorded as an element, so the step names it by its id alone.
    const isGone = target.destroyed
    const changed = isGone ? { curIDs: new Set([target.id]) } : {}
    this.canvas.history.recordWith(isGone ? [] : [target], { cmd, data, ...changed })
  }

  private createText(globalPoint: Point = { x: 0, y: 0 }): TextDisplay {
    const { canvas } = this
    const text = new TextDisplay()
    const { x, y } = canvas.viewport.toWorld(globalPoint.x, globalPoint.y)
    const { bbox } = text.metrics
    // Puts the upper left corner of the box, not the origin, at the point: with x = 100, minX = -4
    // and a scale of 2 the position becomes 108.
    text.position.set(x - bbox.minX * text.scale.x, y - bbox.minY * text.scale.y)
    canvas.page.add([text], { autoSelected: false })
    return text
  }

  /** A text that history is about to bring back is empty until then. */
  private findText(target: StartOptions['target']): TextDisplay {
    if (target instanceof TextDisplay) return target
    const { canvas } = this
    const steps = canvas.history.stack.undoStack as readonly Step[]
    // Without a target, the latest undo step that names one decides.
    const id = target ?? steps.findLast(({ data }) => data?.target)?.data?.target
    const found = id && canvas.elements.find({ ids: [id] })[0]
    if (found instanceof TextDisplay) return found
    const text = new TextDisplay({ id, text: '' })
    canvas.page.add([text], { autoSelected: false })
    return text
  }

  private leave(at?: Point): void {
    const { canvas } = this
    // Read before the mode is left, because endMode clears the editor. The picking comes
    // afterwards, so it no longer meets a text that was removed for being empty.
    const target = this.editor?.target
    canvas.modes.updateSubEditMode(null)
    const hit = at && elementAt(canvas, at)
    if (hit && hit !== target) canvas.selection.setUnit(hit)
  }

  // Steps back and forth

  afterUndo(stack: { top?: Step }): void {
    const editor = this.editor
    // Undoing may have taken the text itself away, and then there is nothing left to write in.
    // Otherwise the caret returns to where the step now on top had it.
    if (editor?.target.destroyed) this.canvas.modes.updateSubEditMode(null)
    else editor?.restore(stack.top?.data?.selection)
  }

  afterRedo(stack: { top?: Step }): void {
    this.afterUndo(stack)
  }

  // What the canvas hands on

  /** The text stays selected, whatever is touched. */
  setSelected(): void {}

  selectAll(): void {
    this.editor?.selectAll()
  }

  onEsc(): void {
    this.leave()
  }

  onCopy(): string {
    return this.editor?.selectedText ?? ''
  }

  onCut(): string {
    return this.editor?.replaceSelection('') ?? ''
  }

  onPaste(text: string): void {
    // Pasting nothing must not reach the editor, where an empty replacement deletes the selection.
    if (text) this.editor?.replaceSelection(text)
  }

  onDelete(): void {
    this.editor?.replaceSelection('')
  }
}
