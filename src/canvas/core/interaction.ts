/*
 * Turns pointer, selection and key events into selecting, dragging, drawing shapes, placing texts
 * and opening elements, and passes them on to plugins and listeners. A press on the viewport is
 * held in `press` until it is lifted or cancelled, and its state decides whether moves go to the
 * transformer, the selector or the shape being drawn. Presses on the selection's frame arrive
 * through the transformer and use `tap` instead. Transformer events are reported outwards, and a
 * committed transform becomes a history step. Nothing here reacts to events until `setupEvents`
 * has attached the listeners.
 */
import {
  CANVAS_EVENT,
  CLICK_BLANK_CONFIG,
  doubleClickDelay,
  EDIT_MODE,
  isPartsMode,
  MODE_EVENT,
  MULTI_SELECT_KEY,
  SUB_EDIT_MODE,
  TRANSFORMER_EVENT,
  UNDO_HISTORY_EVENT,
  type EditMode,
} from './constants'
import type { CanvasPointerEvent } from '@/canvas/renderer'
import type { Point } from '@/geometry'
import type { Display } from '../scene/display/display'
import { splitValidDisplays } from '../scene/display/groups'
import { reparentKeepTransform } from '../scene/display/tree'
import { DISPLAY_TYPE, DRAW_EVENT, type DisplayType } from '../scene/display/types'
import { createDisplay } from '../scene/json/factory'
import type { DisplayQuery } from './displays'
import { CanvasElementTree } from './element-tree'
import type { OperationLogEntry } from './history/log'
import type { OperationStack } from './history/operation-stack'
import { DoubleClickRecognizer } from './input/double-click'
import { isMousePointer, isSecondaryButton, isSinglePointer } from './input/predicates'
import { SELECTOR_EVENT } from './selector'
import type { PageShots } from './shots'

/**
 * Also serves as the test for drawing: in a mode without an entry a press neither starts a shape
 * nor drops one.
 */
const DRAW_MODE_DISPLAY_TYPE: Partial<Record<EditMode, DisplayType>> = {
  RECT: DISPLAY_TYPE.RECT,
  CIRCLE: DISPLAY_TYPE.CIRCLE,
  LINE: DISPLAY_TYPE.LINE,
}
/**
 * Having no mode at all counts as selecting.
 */
const SELECTING: (EditMode | undefined)[] = [undefined, EDIT_MODE.SELECT]

/**
 * Begins with both flags false. A press in a drawing mode or with the secondary button leaves them
 * so.
 */
interface Press {
  pointer: number
  at: Point
  /** Nothing selectable was hit. */
  isBlank: boolean
  /** The press selected something and moves it now. */
  moves: boolean
}

type Highlighted = Display & { highlightBound?(): void; reset?(): void }

/** Turns presses, moves and keys into what the user means by them. */
export class CanvasInteraction extends CanvasElementTree {
  private press: Press | undefined
  /** On the selection, with what lies under it there. */
  private tap: { under?: Display } | undefined
  private hovered: Highlighted[] = []
  /**
   * Shared by the viewport and the frame, because the first press may select a display and the
   * second then lands on the frame above it.
   */
  private readonly doubleClick = new DoubleClickRecognizer()
  /**
   * Holds the name of a property that is read from the DOM event; a missing or unknown setting
   * falls back to Shift.
   */
  private readonly multiKey =
    MULTI_SELECT_KEY[this.canvasOptions.shortcutKeyConfig?.multiSelectKey as keyof typeof MULTI_SELECT_KEY] ??
    'shiftKey'

  protected setupEvents(): void {
    this.modeManager.curMode = EDIT_MODE.SELECT
    this.setupViewportEvent()
    this.setupTransformEvent()
    this.selector.on(
      SELECTOR_EVENT.SELECT_VIEWPORT_ELEMENTS as never,
      (start: Point, end: Point, event: CanvasPointerEvent) => {
        const { curSubEditMode: task } = this.modeManager
        // A task with a `selectArea` of its own takes the area. Otherwise the area selects
        // elements, or empties the selection where selecting them is switched off.
        if (task?.selectArea) task.selectArea(start, end, this.isAdding(event))
        else if (this.enableSelectElements) this.selectAreaElements(start, end, this.isAdding(event))
        else this.executeSelect([])
      },
    )
    this.selector.on(SELECTOR_EVENT.SELECTING_VIEWPORT_ELEMENTS as never, (isSelecting: boolean) =>
      this.modeManager.selectingElements(isSelecting),
    )
    this.modeManager.on(MODE_EVENT.CHANGE, ({ mode, subMode, otherData }) =>
      this.emit(MODE_EVENT.CHANGE, mode, subMode, otherData),
    )
    this.stack.on(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, this.tellCanDo)
  }

  /**
   * Kept as a field, so that the very same function can be taken off the old stack when the stack
   * is exchanged.
   */
  private readonly tellCanDo = (canUndo: boolean, canRedo: boolean) =>
    this.emit(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, canUndo, canRedo)

  override get operationStack(): OperationStack<OperationLogEntry> {
    return this.stack
  }
  override set operationStack(stack: OperationStack<OperationLogEntry>) {
    this.stack.off(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, this.tellCanDo)
    this.stack = stack
    stack.on(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, this.tellCanDo)
    // A stack tells only changes in its own answers, so the present ones are told here. Otherwise,
    // going from a page with steps to one without would leave undo looking possible. It must
    // follow the assignment, as the answers come from the new stack.
    this.tellCanDo(this.canUndo, this.canRedo)
  }

  isMultiSelectKeyDown(event: CanvasPointerEvent): boolean {
    return !!event.domEvent[this.multiKey]
  }

  private isAdding(event: CanvasPointerEvent): boolean {
    return this.isMultiSelectMode || this.isMultiSelectKeyDown(event)
  }

  private get isSelecting(): boolean {
    return SELECTING.includes(this.modeManager.curMode)
  }

  // Presses on the world

  private setupViewportEvent(): void {
    const { viewport } = this
    const on = viewport.on.bind(viewport) as (name: string, listener: (event: any) => void) => void
    on('pointerdown', (event) => this.onDown(event))
    on('globalpointermove', (event) => this.onMove(event))
    on('pointerup', (event) => this.onUp(event, 'onViewportPointerUp'))
    on('pointerupoutside', (event) => this.onUp(event, 'onViewportPointerupoutside'))
    // Ends the press before the plugins hear of it, and drops an unfinished shape instead of
    // completing it.
    on('pointercancel', (event) => {
      this.endPress(event, true)
      this.callPlugins('onViewportPointerCancel', event, viewport)
    })
    on('moved', () => this.callPlugins('onViewportMove', viewport))
    on('zoomed', () => {
      // Past the limits the view is on its way back.
      if (!viewport.isWithinLimits) return
      this.callPlugins('onViewportScale', viewport)
      this.emit(CANVAS_EVENT.ZOOMED, viewport.scaled)
    })
    on('zoomed-end', () => this.callPlugins('onViewportScaleEnd', viewport))
    on(CANVAS_EVENT.GET_POSITION, (position) => this.emit(CANVAS_EVENT.GET_POSITION, position))
  }

  private onDown(event: CanvasPointerEvent): void {
    // As no press is noted, the `pointerup` that belongs to it stops at the pointer check in
    // `onUp`.
    if (this.viewport.isAsking) return
    // While a text is written, a phone's keyboard stays open.
    const isWriting = this.modeManager.curSubEditModeName === SUB_EDIT_MODE.TEXT_EDIT
    if (!isWriting && document.activeElement instanceof HTMLElement) document.activeElement.blur()
    if (!isSinglePointer(event)) return this.onSecondFinger(event)
    const { x, y } = event.global
    this.press = { pointer: event.pointerId, at: { x, y }, isBlank: false, moves: false }
    // In drag mode or with the secondary button the press is still noted and plugins still hear of
    // it, but it neither selects nor draws.
    if (!this.isDragMode && !isSecondaryButton(event)) {
      if (this.isSelecting) this.handleSelectModePointerDown(event)
      else if (DRAW_MODE_DISPLAY_TYPE[this.modeManager.curMode!]) this.handleEditModePointerDown(event)
    }
    // The event's own time is used, so the gap is between the presses and not between their
    // handling. Presses at 1000 and 1200 ms that lie 5 pixels apart have a gap of 200, between 50
    // and 300, and count as a double click. Each press replaces the last one, so a third at 1400
    // counts again.
    if (this.doubleClick.press(event, event.domEvent.timeStamp))
      this.callPlugins('onViewportDoubleClick', event, this.viewport)
    this.callPlugins('onViewportPointerDown', event, this.viewport)
  }

  /** The user zooms. What the first finger moves stays with it. */
  private onSecondFinger(event: CanvasPointerEvent): void {
    this.selector.done()
    // Has to run before the press is forgotten, as `dropDrawing` does nothing without one.
    this.dropDrawing()
    // Forgetting a press that spanned an area or drew a shape means that lifting its finger later
    // ends nothing.
    if (!this.press?.moves) this.press = undefined
    this.tap = undefined
    this.callPlugins('onViewportPointerCancel', event, this.viewport)
  }

  handleSelectModePointerDown(event: CanvasPointerEvent): void {
    const { curSubEditModeName: subMode, curSubEditMode: task } = this.modeManager
    // Relies on `onDown` having noted the press just before.
    const press = this.press!
    // Leaves `isBlank` false, so that lifting the pointer does not clear the selection in the
    // midst of writing.
    if (subMode === SUB_EDIT_MODE.TEXT_EDIT) return
    if (!subMode) {
      const { validDisplays, invalidDisplays } = splitValidDisplays(this.selected)
      if (invalidDisplays.length) {
        // The invalid displays leave the selection before they are removed, so the transformer
        // does not go on holding what is gone.
        this.executeSelect(validDisplays)
        this.removeElements(invalidDisplays)
      }
    }
    const picks = !subMode || isPartsMode(subMode)
    // Elements are picked without a task or in a parts mode. Any other task says through `meets`
    // whether it was hit, and one without `meets` has its press taken as blank.
    press.isBlank = picks ? !this.pierceSelect(event) : !task?.meets?.(event)
    if (!press.isBlank) return
    // A finger may still become a pinch: it clears when it is lifted.
    if (!this.isAdding(event) && isMousePointer(event)) this.clearSelection()
    // The area starts on the press itself, even if the selection was kept; `onMove` stretches it
    // and `endPress` closes it.
    this.selector.start(this.getPointByViewport(event))
  }

  private clearSelection(): void {
    if (!this.transformer.enableClearSelected) return
    this.executeSelect([])
    this.transformer.clear()
  }

  /** The element that a press at this point means. */
  getPenetrableElement(at: CanvasPointerEvent | { point: Point }): Display | undefined {
    // Only an event updates `pointedAt`; asking with a bare point leaves it as it was.
    const point = 'point' in at ? at.point : (this.pointedAt = this.getPointByViewport(at))
    return this.usesPreciseAreas ? this.getMinDistElementByPoint(point) : this.getMinAreaElementByPoint(point)
  }

  /**
   * Selects first and drags second, since the transformer moves what is selected. The caller takes
   * `undefined` to mean a blank press.
   */
  pierceSelect(event: CanvasPointerEvent): Display | undefined {
    const element = this.getPenetrableElement(event)
    if (!element) return undefined
    if (this.isAdding(event)) this.multiSelect(element)
    else this.selectSameGroup(element)
    this.resetPointerOverTarget()
    if (this.selected.length && this.press) {
      // If the transformer declines the drag, `moves` is false and later moves go to the selector.
      this.press.moves = this.transformer.startBodyDrag(event)
      this.callPlugins('onTransformerPointerDown', event)
    }
    return element
  }

  /** Draws a shape from here to where the pointer is lifted. */
  handleEditModePointerDown(event: CanvasPointerEvent): void {
    const type = DRAW_MODE_DISPLAY_TYPE[this.modeManager.curMode!]!
    const shape = createDisplay(type) as Display
    const { layerTag, layerColor } = this.configManager.displayConfig
    // A new shape takes the layer and colour that are set at present.
    shape.parseJSON({ layerTag, layerColor })
    this.executeSelect([])
    this.curDisplayObject = shape
    // Both listeners are attached before `start`, so that nothing emitted from then on is missed.
    // The shape joins the temporary layer only once drawing has begun.
    shape.once(DRAW_EVENT.DRAW_BEGIN as never, () => this.viewport.tempLayer.addChild(shape))
    shape.once(DRAW_EVENT.DRAW_DONE as never, () => this.handleDrawDisplayDone(shape))
    this.curDisplayObject.start(this.getPointByViewport(event), event)
  }

  /** The pointer was taken away before the shape was done. */
  private dropDrawing(): void {
    // Needs the press to be still set. Outside a drawing mode `curDisplayObject` is left alone.
    if (!this.press || !DRAW_MODE_DISPLAY_TYPE[this.modeManager.curMode!]) return
    this.curDisplayObject?.destroy({ children: true })
    this.curDisplayObject = undefined
  }

  private onMove(event: CanvasPointerEvent): void {
    const { press } = this
    // While a press runs, another pointer fits neither branch: it moves nothing and highlights
    // nothing.
    if (press?.pointer === event.pointerId) {
      if (press.moves) this.transformer.moveBody(event)
      else if (this.isSelecting) this.selector.update(this.getPointByViewport(event))
      else this.curDisplayObject?.update?.(this.getPointByViewport(event), event)
    } else if (!press && event.isInView && !this.isDragMode) this.hover(event)
    // A press goes on following its pointer outside the view, whereas plugins hear only of moves
    // inside it and with a single pointer.
    if (event.isInView && isSinglePointer(event)) this.callPlugins('onViewportPointerMove', event, this.viewport)
  }

  private onUp(event: CanvasPointerEvent, hook: 'onViewportPointerUp' | 'onViewportPointerupoutside'): void {
    const { press } = this
    // Stops here for a pointer that did not make the press, and for one whose press a second
    // finger has ended; plugins are not told either.
    if (press?.pointer !== event.pointerId) return
    const { x, y } = event.global
    const way = Math.hypot(x - press.at.x, y - press.at.y)
    const isTap = way <= CLICK_BLANK_CONFIG.clickBlankClearMaxMovement
    // In multi-select mode only a tap clears, so that a drawn area can add to the selection.
    // Otherwise a mouse had its turn on the way down, and just fingers and pens clear here. This
    // comes before `endPress`, where the area may select anew.
    if (press.isBlank && (this.isMultiSelectMode ? isTap : !isMousePointer(event))) this.clearSelection()
    this.endPress(event)
    this.callPlugins(hook, event, this.viewport)
    // A lift outside the viewport places no text.
    if (this.modeManager.curMode === EDIT_MODE.TEXT && hook === 'onViewportPointerUp') this.beginText(event)
  }

  private endPress(event: CanvasPointerEvent, isCancelled = false): void {
    const { press } = this
    if (isCancelled) this.dropDrawing()
    // Whatever is called from here on already finds no press running.
    this.press = undefined
    // A drag is handed back to the transformer even when it is cancelled; an area or a shape is
    // ended only by a real lift.
    if (press?.moves) {
      this.transformer.endBodyDrag(event)
      this.callPlugins('onTransformerPointerUp', event)
    } else if (press && !this.isDragMode && !isCancelled) {
      const point = this.getPointByViewport(event)
      if (this.isSelecting) this.selector.end(point, event)
      else this.curDisplayObject?.end?.(point, event)
    }
    this.selector.done()
  }

  /** A tap places a new text, which is written at once. */
  private beginText(event: CanvasPointerEvent): void {
    // Goes back to selecting first, so that the next tap does not place another text.
    this.updateEditMode(EDIT_MODE.SELECT)
    const { x, y } = event.global
    const globalPoint = { x, y }
    const options = { target: null, globalPoint, type: 'create', willRecord: true, selection: 'all' }
    this.updateSubEditMode(SUB_EDIT_MODE.TEXT_EDIT, options)
  }

  // What lies under the mouse

  private hover(event: CanvasPointerEvent): void {
    if (!this.isSelecting || this.selector.visible) return this.resetPointerOverTarget()
    // A pressed mouse moves something: it points at nothing else.
    if (!isMousePointer(event) || event.buttons) return
    const element = this.getPenetrableElement(event)
    if (!element || this.selected.includes(element)) return this.resetPointerOverTarget()
    // While the pointer stays within the highlighted group nothing is done, so listeners are not
    // told again with each move.
    if (!this.hovered.includes(element)) this.highlightDisplays(this.findSameGroupElements(element))
  }

  highlightDisplays(query: DisplayQuery): void {
    // Takes the old highlight off first: passing from one group to another, listeners get an empty
    // list and then the new one.
    this.resetPointerOverTarget()
    this.hovered = this.getViewportDisplayObjects(query)
    for (const display of this.hovered) display.highlightBound?.()
    this.emit(CANVAS_EVENT.DISPLAYS_HOVER_CHANGED, this.mergeGroups(this.getTreeNodesJson(this.hovered)))
  }

  /** What lies under the pointer looks like all others there. */
  override getPageShots(scaleNum: number): Promise<PageShots> {
    const { hovered } = this
    for (const display of hovered) display.reset?.()
    try {
      return super.getPageShots(scaleNum)
    } finally {
      for (const display of hovered) display.highlightBound?.()
    }
  }

  resetHighlightDisplays(): void {
    this.resetPointerOverTarget()
  }

  resetPointerOverTarget(): void {
    // With nothing highlighted no event goes out, so this can be called on each move.
    if (!this.hovered.length) return
    // A display that was taken off the page meanwhile has no parent and is left as it is.
    for (const display of this.hovered) if (display.parent) display.reset?.()
    this.hovered = []
    this.emit(CANVAS_EVENT.DISPLAYS_HOVER_CHANGED, [])
  }

  // The selection

  private setupTransformEvent(): void {
    const { transformer } = this
    const on = transformer.on.bind(transformer) as (name: string, listener: (...args: any[]) => void) => void
    on(TRANSFORMER_EVENT.SELECT, () => {
      const tags = new Set(transformer.selected.map(({ groupTag }) => groupTag))
      // Drops the groups of which no member is selected any longer: with tags a and b and only
      // members of a selected, a remains. This precedes the report, so that the report can rest on
      // the trimmed tags.
      this.selectedGroupTags = this.selectedGroupTags.filter((tag) => tags.has(tag))
      // With `enableEmit` off the outside hears nothing, but plugins are still called.
      if (transformer.enableEmit) this.emit(CANVAS_EVENT.SELECT_OBJECT, this.selectionReport(true))
      this.callPlugins('onTransformerSelect', transformer)
    })
    on(TRANSFORMER_EVENT.TRANSFORM_CHANGE, (kind) => {
      if (transformer.enableEmit) this.emit(CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED, this.selectionReport(), kind)
      this.callPlugins('onTransformerChange', transformer)
      this.emitThumbnailChanged(transformer.selected)
    })
    on(TRANSFORMER_EVENT.TRANSFORM_COMMIT, () => {
      // `placeSelectedToViewport` emits this event too, so placed files and texts get their step
      // here. With `enableEmit` off no step is written.
      if (transformer.enableEmit) {
        this.recordOperationLog(...transformer.selected)
        this.emitTransformerCommit()
      }
      this.callPlugins('onTransformerCommit', transformer)
    })
    this.setupBodyEvents()
  }

  emitThumbnailChanged(displays: readonly Display[]): void {
    this.emit(
      CANVAS_EVENT.THUMBNAIL_CHANGED,
      displays.map(({ id }) => id),
    )
  }

  /** The frame lies over the displays: a tap on it may mean what is under it, and two fingers still zoom. */
  private setupBodyEvents(): void {
    const { transformer, viewport } = this
    const on = transformer.on.bind(transformer) as (name: string, listener: (event: any) => void) => void
    on('pointerdown', (event: CanvasPointerEvent) => {
      // The frame receives this press, so the viewport's input is told of it by hand; `release`
      // makes the matching call to `up`.
      viewport.input.down(event)
      if (!isSinglePointer(event)) return this.onSecondFinger(event)
      const element = event.button === 0 ? this.getPenetrableElement(event) : undefined
      // The tap is noted even with nothing under it, as adding to the selection looks for its
      // element afresh on release.
      this.tap = { under: element && !this.selected.includes(element) ? element : undefined }
      if (this.doubleClick.press(event, event.domEvent.timeStamp)) this.onSelectionDoubleClick(event)
      this.callPlugins('onTransformerPointerDown', event)
    })
    on(TRANSFORMER_EVENT.BODY_MOVED, (event: CanvasPointerEvent) => this.callPlugins('onTransformerPointerMove', event))
    const release = (event: CanvasPointerEvent) => {
      viewport.input.up(event)
      const { tap } = this
      this.tap = undefined
      // A press that moved the selection is no tap and leaves the selection as it is.
      if (tap && !transformer.isTranslateChange) {
        // Adding asks again at the point of release and may also find an element that is selected
        // already. A plain tap uses what lay under the frame when it was pressed.
        const tapped = this.isAdding(event) ? this.getPenetrableElement(event) : tap.under
        if (tapped && this.isAdding(event)) this.multiSelect(tapped)
        else if (tapped) this.selectSameGroup(tapped)
      }
      this.callPlugins('onTransformerPointerUp', event)
    }
    for (const name of ['pointerup', 'pointerupoutside', 'pointercancel']) on(name, release)
  }

  private onSelectionDoubleClick(event: CanvasPointerEvent): void {
    const { value: delay } = doubleClickDelay
    const { x, y } = event.global
    const act = () => this.openSelection({ x, y }, event.shiftKey)
    // `null` acts at once; a delay of 0 still goes through a timer and runs after the current
    // event.
    if (delay === null) act()
    else setTimeout(act, delay)
  }

  /** Goes into a text, a path or a masked picture. */
  private openSelection(globalPoint: Point, isShift: boolean): void {
    // Mode and selection are read when this runs, which with a delay is later than the double
    // click.
    const { curMode, curSubEditModeName } = this.modeManager
    const [element, ...others] = this.selected
    const isFree = curMode === EDIT_MODE.SELECT && !isPartsMode(curSubEditModeName)
    // Goes on only without Shift, in select mode outside parts modes, and with exactly one
    // selected element that can be transformed.
    if (isShift || !this.transformer.enableDBClick || !isFree || !element?.enableTransform || others.length) return
    if (element.type === DISPLAY_TYPE.TEXT) {
      // Takes the text out of its present parent while it keeps its place on the page.
      reparentKeepTransform(element, this.viewport.displayLayer)
      this.updateSubEditMode(SUB_EDIT_MODE.TEXT_EDIT, { target: element, globalPoint, willRecord: true })
      return
    }
    // Without a configuration `enable` is undefined, and paths are not opened.
    const { enable, lifeCycleConfig } = this.canvasOptions.vectorEditorConfig ?? {}
    if (element.type === DISPLAY_TYPE.BITMAP) return
    // An element whose path has no contours is not opened and stays selected.
    if (enable && element.toPathData().toPathEditData().contours.length) {
      this.transformer.selected = []
      this.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, { display: element.id })
      lifeCycleConfig?.onStart?.()
    }
  }

  // Keys

  onEsc(event?: unknown): void {
    const { curSubEditMode, curMode } = this.modeManager
    // A running task takes the key even if it has no `onEsc`; selection and mode then stay as they
    // are.
    if (curSubEditMode) return curSubEditMode.onEsc?.(event)
    this.clearSelected()
    if (curMode !== EDIT_MODE.SELECT) this.finishCurMode()
  }

  onDirection(direction: unknown): void {
    // This key and those below reach only the running task; without one they do nothing.
    this.modeManager.curSubEditMode?.onDirection?.(direction)
  }

  onEnter(): void {
    this.modeManager.curSubEditMode?.onEnter?.()
  }

  onCopy(): string | undefined {
    // `undefined` tells the caller that no task, or none that can copy, has answered.
    return this.modeManager.curSubEditMode?.onCopy?.()
  }

  onCut(): string | undefined {
    return this.modeManager.curSubEditMode?.onCut?.()
  }

  onPaste(content: string): void {
    this.modeManager.curSubEditMode?.onPaste?.(content)
  }
}
