import { slipOf } from '@/common/slip'
import { pointDistance, subtractPoints, addPoints, type Point } from '@/geometry'
import { answerRequest, BUS_REQUEST } from '../../core/plugins/bus'
import { cutSegment, findNode, joinOverlaps, moveHandle, moveNodes, openEnd, splitSegment } from './nodes'
import type { VectorEditor } from './vector-editor'
import { loneNode, type VectorState } from './vector-state'
import { OVERLAP_PIXELS, type VectorPointer, type VectorTool } from './vector-tool'

/** Pixels that a finger may tremble on a point, which it hides. */
const TOUCH_SLOP = 15

interface Press extends VectorPointer {
  /** State that a step back brings back. */
  before: VectorState
  /** State in which the drag begins. */
  start: VectorState
  /** The node or the handle under the pointer. */
  grip: Point
  /** The selection after a press that wasn't a drag. */
  onTap?: string[]
  hasAdded: boolean
  hasMoved: boolean
}

/** Selects nodes and handles, moves them, and puts new nodes on segments. */
export class NodeTool implements VectorTool {
  private press: Press | undefined
  /** The node at which the segment ends that is to be cut. */
  private cut: string | undefined
  /** Id of the node that the press before this one met; empty for anything else, undefined for nothing at all. */
  private lastTap: string | undefined = ''
  /** Place of a double click that ends the editing, unless the pointer goes on from there. */
  private leavesFrom: Point | undefined

  constructor(private readonly editor: VectorEditor) {}

  down(pointer: VectorPointer): void {
    const { editor } = this
    const { state: before, isCutting } = editor
    const hit = editor.hit(pointer)
    this.lastTap = hit?.kind === 'node' ? hit.id : hit && ''
    if (isCutting) {
      this.cut = hit?.id
      return editor.pointOut(hit)
    }
    if (!hit) return
    let onTap: string[] | undefined
    const { selected, slot } = before
    if (hit.kind === 'segment') {
      const { contours, id } = splitSegment(before.contours, hit.id, hit.t)
      editor.show({ ...before, contours, selected: [id], slot: undefined })
    } else if (hit.kind === 'handle') editor.select([hit.id], hit.slot)
    else if (slot !== undefined || !selected.includes(hit.id))
      editor.select(pointer.isAdding && slot === undefined ? [...selected, hit.id] : [hit.id])
    else onTap = pointer.isAdding ? selected.filter((id) => id !== hit.id) : [hit.id]
    const { state: start } = editor
    const { position, controlPoints } = findNode(
      start.contours,
      hit.kind === 'segment' ? start.selected[0] : hit.id,
    )!.node
    const grip = hit.kind === 'handle' ? controlPoints![hit.slot]! : position
    this.press = { ...pointer, before, start, grip, onTap, hasAdded: hit.kind === 'segment', hasMoved: false }
  }

  move(pointer: VectorPointer): void {
    const { press, editor } = this
    if (!press) {
      if (!pointer.isTouch) this.hover(pointer)
      return
    }
    const way = pointDistance(pointer.global, press.global)
    if (!press.hasMoved && way <= (press.isTouch ? TOUCH_SLOP : slipOf('mouse'))) return
    press.hasMoved = true
    const { start, grip } = press
    const { contours, selected, slot } = start
    const at = addPoints(grip, subtractPoints(pointer.at, press.at))
    const to = slot === undefined ? editor.guides.snap(at, editor.state) : at
    const moved =
      slot === undefined
        ? moveNodes(contours, selected, subtractPoints(to, grip))
        : moveHandle(contours, selected[0], slot, to)
    editor.show({ ...start, contours: moved })
  }

  private hover(pointer: VectorPointer): void {
    const { editor } = this
    const hit = editor.hit(pointer)
    editor.pointOut(hit)
    const cursor = hit?.kind === 'segment' ? 'copy' : hit ? 'move' : 'default'
    editor.canvas.viewport.updateCursor(editor.isCutting ? 'crosshair' : cursor)
  }

  up(pointer: VectorPointer): void {
    const { press, cut, editor, leavesFrom } = this
    this.forget()
    if (leavesFrom && pointDistance(pointer.global, leavesFrom) < TOUCH_SLOP) return editor.leave()
    if (cut) return this.cutAt(cut)
    if (!press) return
    if (press.hasMoved && pointDistance(pointer.global, press.global) > OVERLAP_PIXELS) this.join()
    if (press.hasAdded) editor.track('addNode')
    if (press.onTap && !press.hasMoved) editor.select(press.onTap)
    if (!press.hasMoved && !press.hasAdded && !press.isAdding) this.goOnDrawing()
    editor.commit(press.before)
  }

  private join(): void {
    const { editor } = this
    const { state } = editor
    const id = loneNode(state)
    if (!id) return
    const contours = joinOverlaps(state.contours, id, OVERLAP_PIXELS / editor.zoom)
    if (contours === state.contours) return
    editor.show({ ...state, contours })
    editor.track('fusionNode')
  }

  /** A tap on a free end takes up the pen there. */
  private goOnDrawing(): void {
    const { state } = this.editor
    const id = loneNode(state)
    const place = id && findNode(state.contours, id)
    if (place && openEnd(place)) this.editor.show({ ...state, isDrawing: true })
  }

  private cutAt(id: string): void {
    const { editor } = this
    const { state } = editor
    editor.show({ ...state, contours: cutSegment(state.contours, id), selected: [] })
    editor.commit(state)
    answerRequest(editor.canvas, { eventName: BUS_REQUEST.CUTTING_LINE })
  }

  /** Bends a node or makes it a corner; beside the path, leaves. */
  doubleClick(pointer: VectorPointer): void {
    const { editor, lastTap } = this
    if (editor.isCutting) return
    const hit = editor.hit(pointer)
    if (!hit && lastTap === undefined) this.leavesFrom = pointer.global
    else if (hit?.kind === 'node' && hit.id === lastTap) {
      const { cpType } = findNode(editor.state.contours, hit.id)!.node
      editor.updateAnchorType(cpType === 'MIRROR_ANGLE_AND_LENGTH' ? 'STRAIGHT' : 'MIRROR_ANGLE_AND_LENGTH')
    }
  }

  cancel(): void {
    const { press, editor } = this
    this.forget()
    if (press) editor.show(press.before)
    else editor.pointOut(undefined)
  }

  private forget(): void {
    this.editor.guides.drop()
    this.press = this.cut = this.leavesFrom = undefined
  }
}
