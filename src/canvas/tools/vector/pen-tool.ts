/*
 * Draws a contour by presses: each press adds a node at the free end that is selected, or begins a
 * new contour, and dragging on gives that node mirrored handles. A press on the opposite end
 * closes the contour instead. The editor's state changes while the press lasts, but is committed
 * only on release, and cancelling shows the earlier state again.
 */
import { newId } from '@/common/ids'
import { pointDistance } from '@/geometry'
import { addNode, closeContour, findNode, openEnd, setHandles, type NodePlace, type Slot } from './nodes'
import type { VectorEditor } from './vector-editor'
import { loneNode, type VectorState } from './vector-state'
import { OVERLAP_PIXELS, type VectorPointer, type VectorTool } from './vector-tool'

/** Pixels from which a press becomes a curve. */
const BEND_DISTANCE = 10
const TOUCH_CLOSE = 15

interface Press extends VectorPointer {
  /**
   * Shown again on cancel, and handed to the commit on release.
   */
  before: VectorState
  /** The new node, and its handle on the side to which drawing goes on. */
  added?: { id: string; slot: Slot }
}

/** Draws contours node by node. */
export class PenTool implements VectorTool {
  private press: Press | undefined

  constructor(private readonly editor: VectorEditor) {}

  /** Node from which drawing goes on. */
  private get end(): NodePlace | undefined {
    // Worked out from the selection each time, so nothing here has to be kept in step with it.
    const { state } = this.editor
    const id = loneNode(state)
    const place = id ? findNode(state.contours, id) : undefined
    return place && openEnd(place) ? place : undefined
  }

  private isNear({ at, isTouch }: VectorPointer, { position }: NodePlace['node']): boolean {
    // The zoom turns the distance into pixels: at zoom 2, a finger 6 units away is 12 pixels off
    // and still counts as near.
    return pointDistance(at, position) * this.editor.zoom <= (isTouch ? TOUCH_CLOSE : OVERLAP_PIXELS)
  }

  private closes(pointer: VectorPointer): boolean {
    const { end } = this
    const nodes = end?.contour.nodes ?? []
    return nodes.length > 1 && this.isNear(pointer, nodes[end!.index === 0 ? nodes.length - 1 : 0])
  }

  down(pointer: VectorPointer): void {
    const { editor, end } = this
    const { state: before } = editor
    this.press = undefined
    // A second tap on the same place adds nothing.
    if (end && this.isNear(pointer, end.node)) return
    // Without an added node, the press means closing, which is carried out on release.
    this.press = { ...pointer, before }
    if (this.closes(pointer)) return
    const id = newId()
    const contours = addNode(
      before.contours,
      { id, position: editor.guides.snap(pointer.at, editor.state), cpType: 'STRAIGHT' },
      end,
    )
    // A node put before the start is left through its incoming handle, slot 0; otherwise drawing
    // goes on through slot 1.
    this.press.added = { id, slot: end && openEnd(end) === 'start' ? 0 : 1 }
    // Selecting the new node makes it the end for the next press.
    editor.show({ ...before, contours, selected: [id], slot: undefined })
  }

  move(pointer: VectorPointer): void {
    const { editor, press } = this
    if (!press) {
      if (pointer.isTouch) return
      editor.guides.snap(pointer.at, editor.state)
      editor.canvas.viewport.updateCursor(this.closes(pointer) ? 'pointer' : 'crosshair')
      return
    }
    const { added } = press
    // Once bent, the node keeps its last handles even if the pointer comes back within this
    // distance.
    if (!added || pointDistance(pointer.global, press.global) < BEND_DISTANCE) return
    const { state } = editor
    editor.show({ ...state, contours: setHandles(state.contours, added.id, added.slot, pointer.at) })
  }

  up(): void {
    const { editor, press, end } = this
    this.press = undefined
    // The next snap then gathers its targets afresh, with the new node among them.
    editor.guides.drop()
    if (!press) return
    if (!press.added && end) {
      const { state } = editor
      editor.show({ contours: closeContour(state.contours, end.contour), selected: [], isDrawing: false })
    }
    editor.commit(press.before)
  }

  cancel(): void {
    const { press } = this
    this.press = undefined
    this.editor.guides.drop()
    if (press) this.editor.show(press.before)
  }
}
