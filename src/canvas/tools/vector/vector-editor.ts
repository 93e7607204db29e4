/*
 * Holds the editing state of one path and turns pointer events and canvas commands into new
 * states. A state is replaced, not altered: show puts one on the screen, commit records the step
 * between two, and change does both for an edit made at one go. Pointer events are read into a
 * VectorPointer and go to the pen or the node tool, as isDrawing in the current state decides.
 * Since edits leave old states intact, history can simply keep them and show them again.
 */
import type { Container } from 'pixi.js'
import { createMatrix, PathData, type AnchorNode, type AnchorPointType, type Point } from '@/geometry'
import type { CanvasPointerEvent } from '@/canvas/renderer'
import { CANVAS_EVENT, EDIT_MODE } from '../../core/constants'
import type { CanvasParts } from '../../core/parts'
import { isMousePointer, isOtherButton } from '../../core/input/predicates'
import { answerRequest, BUS_REQUEST } from '../../core/plugins/bus'
import type { CanvasPlugin } from '../../core/plugins/plugin'
import { DISPLAY_TYPE } from '../../scene/display/types'
import type { AlignType } from '../../scene/pick/align-offsets'
import { alignNodes } from './align-nodes'
import { NodeGuides } from './node-guides'
import { changeKind, findNode, joinOverlaps, moveNodes, readContours, removeHandle, removeNodes } from './nodes'
import { NodeTool } from './node-tool'
import { PenTool } from './pen-tool'
import { findHit, selectedNodes, type Hit, type VectorState } from './vector-state'
import { OVERLAP_PIXELS, type VectorPointer, type VectorTool } from './vector-tool'
import { VectorView } from './vector-view'

/** Pixels within which a pointer means a node, and a segment. */
const REACH = { mouse: { point: 8, line: 6 }, touch: { point: 20, line: 12 } }

/** Edits the outline of one path by its nodes. */
export class VectorEditor implements CanvasPlugin {
  readonly name = 'vectorEditor'
  /**
   * Not a part of the state, so steps back and forth don't bring it back.
   */
  isCutting = false
  /**
   * Missing before initViewportDisplay and after destroy, hence the optional calls on it.
   */
  private view: VectorView | undefined
  private current: VectorState
  /**
   * Both tools are made before the constructor's body runs, so their constructors must not read
   * the state or the guides.
   */
  private readonly nodeTool = new NodeTool(this)
  private readonly penTool = new PenTool(this)
  readonly guides: NodeGuides

  constructor(
    readonly canvas: CanvasParts,
    private readonly initial: VectorState,
    displayId: string,
    private readonly color: string,
  ) {
    this.current = initial
    this.guides = new NodeGuides(canvas, displayId)
  }

  // As a part of the canvas

  init(): void {
    const { canvas } = this
    canvas.transformer.visible = false
    // The page stays faintly visible behind the path; destroy must set this back.
    canvas.viewport.displayLayer.alpha = 0.3
  }

  initViewportDisplay(): Container {
    this.view = new VectorView(this.color)
    // Goes through show and not refresh, which would leave the edit mode and the cursor unset for
    // the initial state.
    this.show(this.initial)
    return this.view
  }

  /**
   * Gives back what init and show took: transformer, layer and cursor. With the view unset, a late
   * refresh draws nothing.
   */
  destroy(): void {
    const { canvas } = this
    this.guides.drop()
    this.view?.destroy()
    this.view = undefined
    canvas.transformer.visible = true
    canvas.viewport.displayLayer.alpha = 1
    canvas.viewport.updateCursor('default')
  }

  /**
   * Marks and the highlight are sized in pixels, so they have to be fitted to the new zoom.
   */
  readonly onViewportScale = () => this.refresh()

  // State

  get state(): VectorState {
    return this.current
  }

  /**
   * Compares by identity, so selecting or taking up the pen changes nothing. Undoing every edit
   * makes it false again, because the steps keep the states themselves.
   */
  get isChanged(): boolean {
    return this.current.contours !== this.initial.contours
  }

  get isAddMode(): boolean {
    return this.current.isDrawing
  }

  get zoom(): number {
    return this.canvas.viewport.scaled
  }

  /**
   * Chosen anew for each event, so a state that changes during a press hands the rest of it to the
   * other tool.
   */
  private get tool(): VectorTool {
    return this.current.isDrawing ? this.penTool : this.nodeTool
  }

  /** Shows a state without writing it down. */
  show(state: VectorState): void {
    // Taken before the state is replaced, to tell the panels only of a new selection. Arrays are
    // compared by identity, so an equal copy counts as new.
    const { selected, slot } = this.current
    this.current = state
    // A step back may lead to the pen.
    this.isCutting &&= !state.isDrawing
    const { modes, viewport } = this.canvas
    modes.curMode = state.isDrawing ? EDIT_MODE.PEN : EDIT_MODE.SELECT
    viewport.updateCursor(state.isDrawing ? 'crosshair' : 'default')
    this.refresh()
    if (selected !== state.selected || slot !== state.slot) this.tellSelection()
  }

  private refresh(): void {
    this.view?.show(this.current, this.zoom)
    // The highlight belongs to the former outline or zoom, so it goes until a segment is pointed
    // out again.
    this.pointOut(undefined)
  }

  /** Writes down what has changed since a state. */
  commit(before: VectorState): void {
    const after = this.current
    // A change of selection alone makes no step, though a step does restore the selection its
    // state had.
    if (after.contours === before.contours && after.isDrawing === before.isDrawing) return
    const { canvas } = this
    // Reopening the mode makes a new editor, so the step looks up the one in use instead of this
    // one, which may be destroyed by then.
    const goTo = (state: VectorState) => () => {
      const editor = canvas.modes.curSubEditMode?.editor
      if (editor instanceof VectorEditor) editor.restore(state)
      return { skipRedraw: true }
    }
    canvas.history.push({ onUndo: goTo(before), onRedo: goTo(after) })
    // Nodes can move while the selection stays the same array, and then show has told nothing of
    // their new positions.
    this.tellSelection()
  }

  private restore(state: VectorState): void {
    // Cancels while the old state still decides the tool, so that a press under way ends where it
    // began; the restored state then has the last word.
    this.tool.cancel()
    this.show(state)
  }

  /**
   * For edits that are done in one go. An edit that lasts can call show many times and commit once
   * with the state from before.
   */
  private change(changes: Partial<VectorState>): void {
    const before = this.current
    this.show({ ...before, ...changes })
    this.commit(before)
  }

  /**
   * Makes no step. Without a slot, a picked handle is let go.
   */
  select(selected: readonly string[], slot?: VectorState['slot']): void {
    this.show({ ...this.current, selected, slot })
  }

  /** Selects the nodes in an area. Further ones are looked for on the contours that are selected already. */
  selectArea(start: Point, end: Point, isAdding: boolean): void {
    const { contours, selected, slot } = this.current
    if (this.isCutting) return
    // With a handle picked, its node doesn't count as selected, so adding starts afresh. If
    // nothing is kept, all contours are searched.
    const kept = new Set(isAdding && slot === undefined ? selected : [])
    // A product of zero or less means between the corners, whichever way the area was drawn: from
    // 10 to 2, x = 5 gives -5 * 3 = -15. The edges belong to it.
    const isWithin = ({ position: { x, y } }: AnchorNode) =>
      (x - start.x) * (x - end.x) <= 0 && (y - start.y) * (y - end.y) <= 0
    const found = contours
      .filter(({ nodes }) => !kept.size || nodes.some(({ id }) => kept.has(id)))
      .flatMap(({ nodes }) => nodes.filter(isWithin).map(({ id }) => id))
    this.select([...new Set([...kept, ...found])])
  }

  /** The panels show nodes as they show elements. */
  private tellSelection(): void {
    const type = DISPLAY_TYPE.ANCHOR_POINT
    // Nodes come in the order of the outline, not in that of selecting.
    const selectedJSON = selectedNodes(this.current).map(({ id, position, cpType }) => ({
      id,
      type,
      ...position,
      cpType,
    }))
    const groupJSON = { type }
    this.canvas.emit(CANVAS_EVENT.SELECT_OBJECT, { selectedJSON, selectedLength: selectedJSON.length, groupJSON })
  }

  track(eventName: string, details?: object): void {
    answerRequest(this.canvas, { eventName: BUS_REQUEST.EVENT_TRACKING, data: { eventName, ...details } })
  }

  // Pointers

  private readPointer(event: CanvasPointerEvent): VectorPointer {
    // The global place is copied, so a tool can keep it longer than the event.
    const { canvas } = this
    const { x, y } = event.global
    return {
      at: event.getLocalPosition(canvas.viewport),
      global: { x, y },
      isTouch: !isMousePointer(event),
      isAdding: canvas.selection.isAdding(event),
    }
  }

  /**
   * Dividing by the zoom keeps the reach equal on the screen: at zoom 2 the mouse meets nodes
   * within 4 and segments within 3 in the world. No distance is as small as -1, so cutting finds
   * segments only.
   */
  hit({ at, isTouch }: VectorPointer): Hit | undefined {
    const { point, line } = isTouch ? REACH.touch : REACH.mouse
    return findHit(this.current, at, this.isCutting ? -1 : point / this.zoom, line / this.zoom)
  }

  meets(event: CanvasPointerEvent): boolean {
    return !!this.hit(this.readPointer(event))
  }

  /** Shows what a press would do to a segment. */
  pointOut(hit: Hit | undefined): void {
    this.view?.pointOut(hit, this.current, this.zoom, this.isCutting)
  }

  onViewportDoubleClick(event: CanvasPointerEvent): void {
    if (!isOtherButton(event)) this.tool.doubleClick?.(this.readPointer(event))
  }

  onViewportPointerDown(event: CanvasPointerEvent): void {
    if (!isOtherButton(event) && !this.canvas.viewport.isDragMode) this.tool.down(this.readPointer(event))
  }

  onViewportPointerMove(event: CanvasPointerEvent): void {
    if (!this.canvas.viewport.isDragMode) this.tool.move(this.readPointer(event))
  }

  /**
   * Neither button nor drag mode is asked here, so a press that has begun also gets its end.
   */
  onViewportPointerUp(event: CanvasPointerEvent): void {
    this.tool.up(this.readPointer(event))
  }

  onViewportPointerupoutside(event: CanvasPointerEvent): void {
    this.onViewportPointerUp(event)
  }

  onViewportPointerCancel(): void {
    this.tool.cancel()
  }

  // What the canvas hands on

  removeSelected(): void {
    const { contours, selected, slot } = this.current
    if (!selected.length) return
    // A picked handle goes alone; its node stays, and stays selected.
    if (slot !== undefined) return this.change({ contours: removeHandle(contours, selected[0], slot), slot: undefined })
    // Looked up before the removal, while the node still has neighbours. Of nodes 1, 2 and 3 with
    // 2 selected, 1 is selected next; if 1 goes as well and comes first in the selection, 3 is not
    // its neighbour, so none may be left to select.
    const { prev, next } = findNode(contours, selected[0]) ?? {}
    const neighbour = [prev, next].find((node) => node && !selected.includes(node.id))
    this.change({ contours: removeNodes(contours, selected), selected: neighbour ? [neighbour.id] : [] })
  }

  updateAnchorType(type: AnchorPointType): void {
    const { contours, selected } = this.current
    if (!selected.length) return
    this.change({ contours: changeKind(contours, selected, type), slot: undefined })
    this.track('anchorTypeChanged', { type })
  }

  toggleVectorEditorTool({ name, args }: { name: string; args?: { available?: boolean } }): void {
    if (name !== 'Cutting') return
    this.isCutting = !!args?.available
    // Lays down the pen first, since show would end cutting for a state that draws.
    if (this.isCutting) this.change({ isDrawing: false, selected: [], slot: undefined })
    // Has to follow the change, because show has just set the default cursor.
    this.canvas.viewport.updateCursor(this.isCutting ? 'crosshair' : 'default')
  }

  /** Takes up the pen, or goes back to editing nodes. */
  draw(isDrawing: boolean): void {
    if (isDrawing !== this.current.isDrawing) this.change({ isDrawing })
  }

  align(type: AlignType): void {
    const { worldWidth: width, worldHeight: height } = this.canvas.viewport
    this.settle(alignNodes(this.current, type, { x: 0, y: 0, width, height }))
  }

  translateSelected(way: Point): void {
    this.settle(moveNodes(this.current.contours, this.current.selected, way))
  }

  /** Puts the selected nodes on a line or a point. */
  updateDisplayObjectsAttributes({ x, y }: Partial<Point>): void {
    const { contours, selected } = this.current
    if (x === undefined && y === undefined) return
    // A coordinate that isn't given moves nothing on its axis: with x = 10 alone, a node at (4, 7)
    // goes by (6, 0).
    const wayOf = ({ position }: AnchorNode) => ({
      x: (x ?? position.x) - position.x,
      y: (y ?? position.y) - position.y,
    })
    this.settle(moveNodes(contours, selected, wayOf))
  }

  /** Replaces the whole outline; answers how many nodes it has then. */
  updateCurEditorPath(dPath: string, { makesStep = false } = {}): number {
    const before = this.current
    // A contour of a single node has no segment and is left out.
    const contours = readContours(new PathData().addString(dPath), createMatrix()).filter(
      ({ nodes }) => nodes.length > 1,
    )
    this.show({ ...before, contours, selected: [], slot: undefined })
    // Without a step the new outline can't be undone on its own, yet isChanged holds and it will
    // be saved.
    if (makesStep) this.commit(before)
    return contours.reduce((sum, { nodes }) => sum + nodes.length, 0)
  }

  /** Nodes that have come to lie on others swallow them. */
  private settle(contours: VectorState['contours']): void {
    const { selected } = this.current
    if (!selected.length) return
    // Nodes are joined one after the other, each on the outline the last one left. The limit of 5
    // pixels is 2.5 in the world at zoom 2.
    const settled = selected.reduce((all, id) => joinOverlaps(all, id, OVERLAP_PIXELS / this.zoom), contours)
    // Selected nodes may have been swallowed themselves, so ids that are gone leave the selection.
    this.change({ contours: settled, selected: selected.filter((id) => findNode(settled, id)) })
  }

  /**
   * Goes back by stages: from a begun drawing to its nodes, with the hot key from selected nodes
   * to none, and then out of the mode. A drawing without contours is left at once.
   */
  onEsc(isHotKey: boolean): void {
    const { contours, selected, isDrawing } = this.current
    if (isDrawing && contours.length) return this.draw(false)
    if (isHotKey && selected.length && !isDrawing) return this.select([])
    this.leave()
  }

  /**
   * Asks the modes instead of tidying up here, as saving and unregistering this editor is the work
   * of endMode.
   */
  leave(): void {
    this.canvas.modes.updateSubEditMode(null)
  }
}
