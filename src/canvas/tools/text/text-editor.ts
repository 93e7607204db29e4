import { reportFault } from '@/common/faults'
import { clamp, isEqual } from 'es-toolkit'
import type { Container } from 'pixi.js'
import type { CanvasPointerEvent } from '@/canvas/renderer'
import { boundsCorners, distanceToRect, getMatrixRelativeTo, invertMatrix, mapPoint, type Point } from '@/geometry'
import { CANVAS_EVENT, TRANSFORMER_EVENT } from '../../core/constants'
import type { CanvasParts } from '../../core/parts'
import { isOtherButton } from '../../core/input/predicates'
import type { CanvasPlugin } from '../../core/plugins/plugin'
import type { TextDisplay } from '../../scene/display/text'
import { splitTextToLines, toUnicodeCharArray } from '../../scene/text/chars'
import { TextLayout } from '../../scene/text/layout'
import { TextMetricsHandle } from '../../scene/text/metrics-handle'
import { findCaretIndex, getCaretLine, getSelectedRooms } from './caret-place'
import { TextEditView } from './text-edit-view'
import { TextField, type TextSelection } from './text-field'

/** Pixels beside a text in which a finger still means the text. */
const TOUCH_MARGIN = 12
/** Pixels that what is typed keeps from the edges of the screen. */
const CARET_MARGIN = 40
/** Letters that follow each other faster are undone together. */
const STEP_PAUSE = 500
const INPUT_STEP = 'InputText'
/** Makes a text with a placeholder. What is typed first takes its place in the same step. */
export const NEW_TEXT_STEP = 'NewText'

/** Writes in one text of a canvas. */
export class TextEditor implements CanvasPlugin {
  readonly name = 'textEditPlugin'
  /** The font of a character is still being opened. */
  isWaitingForGlyphs = false
  private readonly field: TextField
  private view: TextEditView | undefined
  private measures: TextMetricsHandle
  private lastInput = 0
  /** Both ends of the caret on the screen. */
  private caret: Point[] = []
  /** Index in the text at which the press began that selects now. */
  private dragFrom: number | undefined
  private isDoubleTap = false
  private isPressBeside = false

  constructor(
    private readonly canvas: CanvasParts,
    readonly target: TextDisplay,
    private readonly onLeave: (at?: Point) => void,
  ) {
    this.measures = new TextMetricsHandle(target)
    this.field = new TextField({
      onInput: ({ isComposing }) => this.takeInput(isComposing),
      onSelect: () => this.refresh(),
      onLeave: () => onLeave(),
      onUndo: () => canvas.history.undo(),
      onRedo: () => canvas.history.redo(),
    })
  }

  // As a part of the canvas

  init(): void {
    const { canvas, target } = this
    target.isEditing = true
    // Carets count a line break as one character.
    const text = splitTextToLines(target.text).join('\n')
    if (text !== target.text) target.parseJSON({ text })
    canvas.transformer.visible = false
    canvas.view.addEventListener('mousedown', keepFocus)
    this.field.text = text
    this.field.open()
    this.loadGlyphs(false)
  }

  initViewportDisplay(): Container {
    this.view = new TextEditView()
    return this.view
  }

  destroy(): void {
    const { canvas, target } = this
    target.isEditing = false
    canvas.transformer.visible = true
    canvas.view.removeEventListener('mousedown', keepFocus)
    this.field.close()
    this.view?.destroy({ children: true })
    this.view = undefined
  }

  readonly onViewportMove = () => this.refresh()
  readonly onViewportScale = () => this.refresh()

  /** A panel has changed the style, or a step was undone. */
  onTransformerChange(): void {
    if (!this.view || this.target.destroyed) return
    this.field.text = this.target.text
    this.refresh()
  }

  /** The text was deleted. */
  onTransformerSelect(): void {
    if (this.target.destroyed) this.onLeave()
  }

  // Selection

  get selection(): TextSelection {
    return this.field.selection
  }
  set selection(selection: TextSelection) {
    const { length } = this.field.text
    const [start, end] = [selection.start, selection.end].map((index) => Math.min(Math.max(index, 0), length))
    this.field.selection = { ...selection, start: Math.min(start, end), end: Math.max(start, end) }
    this.refresh()
  }

  selectAll(): void {
    this.field.focus()
    this.selection = { start: 0, end: this.field.text.length }
  }

  /** Changes the selection with Shift: the end that was moved last follows, or the other one when it is passed. */
  private extendSelection(index: number): void {
    const { start, end, direction } = this.field.selection
    const movesStart = direction === 'backward' ? index <= end : index < start
    this.selection = movesStart
      ? { start: index, end, direction: 'backward' }
      : { start, end: index, direction: 'forward' }
  }

  // Pointers

  caretIndexAt(stagePoint: Point): number {
    return findCaretIndex(this.measures, this.toText(stagePoint))
  }

  private toText({ x, y }: Point): Point {
    return mapPoint(invertMatrix(this.target.getGlobalTransform()), x, y)
  }

  private isOnText({ global }: CanvasPointerEvent): boolean {
    const { x, y } = this.toText(global)
    const { a, b, c, d } = this.target.getGlobalTransform()
    const { minX, minY, maxX, maxY } = this.measures.metrics.emBox
    return distanceToRect(x, y, minX, minY, maxX, maxY, Math.hypot(a, b), Math.hypot(c, d)) <= TOUCH_MARGIN
  }

  onViewportDoubleClick(): void {
    this.isDoubleTap = true
  }

  onViewportPointerDown(event: CanvasPointerEvent): void {
    const { isDoubleTap } = this
    this.isDoubleTap = false
    this.isPressBeside = !this.isOnText(event)
    if (this.isPressBeside) return
    this.field.focus()
    if (isOtherButton(event)) return
    if (isDoubleTap) return this.selectAll()
    const index = this.caretIndexAt(event.global)
    if (event.shiftKey) return this.extendSelection(index)
    this.selection = { start: index, end: index }
    this.dragFrom = index
  }

  onViewportPointerMove({ global }: CanvasPointerEvent): void {
    const { dragFrom: from } = this
    if (from === undefined) return
    const index = this.caretIndexAt(global)
    const direction = index < from ? 'backward' : 'forward'
    this.selection = { start: Math.min(from, index), end: Math.max(from, index), direction }
  }

  /** Places the caret when the finger is lifted, and not before: it may be the first of two that zoom. */
  onViewportPointerUp(event: CanvasPointerEvent): void {
    this.dragFrom = undefined
    if (this.isPressBeside) this.onLeave(event.getLocalPosition(this.canvas.viewport))
  }

  readonly onViewportPointerupoutside = () => {
    this.dragFrom = undefined
  }
  readonly onViewportPointerCancel = () => {
    this.dragFrom = undefined
  }

  // Text

  /** Puts a text in the place of the selection, and answers what was there. */
  replaceSelection(text: string): string {
    const { start, end } = this.selection
    if (!text && start === end) return ''
    const removed = this.field.replaceSelection(splitTextToLines(text).join('\n'))
    this.lastInput = 0
    this.takeInput(false)
    this.lastInput = 0
    return removed
  }

  get selectedText(): string {
    const { start, end } = this.selection
    return this.field.text.slice(start, end)
  }

  private takeInput(isComposing: boolean): void {
    this.draw(this.field.text)
    this.followCaret()
    this.loadGlyphs(true)
    this.record(isComposing)
  }

  /** Who has zoomed in would soon write out of sight. */
  private followCaret(): void {
    const { caret, canvas } = this
    const { viewport, view } = canvas
    if (!viewport.isZoomedIn || !caret.length) return
    // A phone's keyboard covers the lower part.
    const keyboardTop = (window.visualViewport?.height ?? window.innerHeight) - view.getBoundingClientRect().top
    const x = measureHidden(caret, 'x', viewport.screenWidth)
    const y = measureHidden(caret, 'y', Math.min(viewport.screenHeight, keyboardTop))
    if (x || y) viewport.updatePosition(viewport.x - x, viewport.y - y)
  }

  private draw(text: string): void {
    const { target, canvas } = this
    target.parseJSON({ text })
    target.applyTextAnchorFixup()
    canvas.transformer.updateGroupBounds()
    canvas.transformer.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE as never, 'text' as never)
  }

  /** Fonts are opened while one goes on writing: until then, others lend what was typed. */
  private loadGlyphs(isTyped: boolean): void {
    const { canvas, target } = this
    const { text, style, fontData } = target
    const isMissing = (char: string) => !fontData?.glyphData[char]
    // A stored text stays as it is until somebody changes it.
    const isOpen = isTyped || splitTextToLines(text).flatMap(toUnicodeCharArray).some(isMissing)
    this.isWaitingForGlyphs = isOpen
    TextLayout.preloadFontAndGlyphs([text], style)
      .catch((error) => reportFault('A text is shown without some of its characters:', error))
      .finally(() => {
        if (!isOpen || target.destroyed || target.text !== text) return
        this.isWaitingForGlyphs = false
        if (isEqual(TextLayout.measureText({ ...style, text }), target.fontData)) return
        this.draw(text)
        const { top, canRedo } = canvas.history.stack
        if (!canRedo && top?.data?.target === target.id) Object.assign(top, canvas.history.snapshot([target]))
      })
  }

  /** Letters typed in one go are one step; so is a word that a Chinese or Japanese keyboard puts together. */
  private record(isComposing: boolean): void {
    const { canvas, target, selection } = this
    const { top, canRedo } = canvas.history.stack
    const now = performance.now()
    const data = { makesStep: false, target: target.id, selection }
    const isQuick = isComposing || now - this.lastInput < STEP_PAUSE
    const continues = top?.cmd === NEW_TEXT_STEP || (isQuick && top?.cmd === INPUT_STEP)
    this.lastInput = now
    if (continues && !canRedo && top.data?.target === target.id) {
      Object.assign(top, canvas.history.snapshot([target]), { cmd: INPUT_STEP, data })
      canvas.emit(CANVAS_EVENT.STEP_RECORDED)
    } else canvas.history.recordWith([target], { cmd: INPUT_STEP, data })
  }

  /** Shows what a step back or forth has left. */
  restore(selection?: TextSelection): void {
    const { length } = this.target.text
    this.field.text = this.target.text
    this.lastInput = 0
    this.canvas.transformer.selected = [this.target]
    this.field.focus()
    this.selection = selection ?? { start: length, end: length }
  }

  // Looks

  private refresh(): void {
    const { canvas, target, view } = this
    if (!view || target.destroyed) return
    this.measures = new TextMetricsHandle(target)
    const { start, end, direction } = this.field.selection
    const matrix = getMatrixRelativeTo(target, canvas.viewport)
    const toWorld = ({ x, y }: Point) => mapPoint(matrix, x, y)
    const caret = getCaretLine(this.measures, direction === 'backward' ? start : end)?.map(toWorld)
    view.show({
      box: boundsCorners(this.measures.metrics.emBox, matrix),
      selected: getSelectedRooms(this.measures, start, end).map((room) => room.map(toWorld)),
      caret: caret as [Point, Point] | undefined,
      zoom: canvas.viewport.scaled,
    })
    if (!caret) return
    const { left, top } = canvas.view.getBoundingClientRect()
    this.caret = caret.map((end) => canvas.viewport.toScreen(end.x, end.y))
    const { x, y } = this.caret[1]
    this.field.moveTo({ x: left + x, y: top + y }, target.style.align)
  }
}

/** How far a caret lies beside a screen. One that is longer than the screen may fill it. */
function measureHidden(caret: Point[], axis: 'x' | 'y', size: number): number {
  const ends = caret.map((end) => end[axis])
  const after = Math.max(...ends) + CARET_MARGIN - size
  const before = Math.min(...ends) - CARET_MARGIN
  return clamp(0, Math.min(after, before), Math.max(after, before))
}

const keepFocus = (event: Event) => event.preventDefault()
