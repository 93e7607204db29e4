/*
 * Puts draggable markers on a pen's anchors and on the two handles of the edited anchor. The
 * markers are children of the pen, so a pointer position taken in the pen's space can be stored as
 * a point directly. Each move writes into the pen's own `points` or `controlPoints`, has the pen
 * draw itself and then puts the markers in their new places; listeners are told when the drag
 * ends. The anchors can also be shown without editing, as the pen does while it is being drawn.
 */
import { Graphics, type Container, type FederatedPointerEvent } from 'pixi.js'
import { addPoints, mirrorPoint, subtractPoints, symmetricControlPoints, type Point } from '@/geometry'
import { followDrag, type CanvasPointerEvent } from '../../renderer'
import { EDIT_POINT_COLOR, PEN_LAYER, POINT_RADIUS } from './edit-points'
import { DRAW_EVENT } from './types'

/** The pen whose points are moved. */
interface EditedPen extends Container {
  points: Point[]
  controlPoints: Record<number, Point[]>
  draw(): void
}

/** Shows a pen's anchors and, for one of them, its handles, and lets them be dragged. */
export class PenEditor {
  isActive = false
  private editedIndex = -1
  private anchors: Graphics[] = []
  private handleLine: Graphics | undefined
  private handles: Graphics[] = []

  constructor(private readonly pen: EditedPen) {}

  open(): void {
    this.isActive = true
    // Points may lie outside the area in which the pen itself is hit.
    this.pen.hitArea = null
    // A second call keeps the chosen anchor; after `close` the index is -1 and the first anchor is
    // taken.
    this.editedIndex = Math.max(this.editedIndex, 0)
    this.showAnchors()
    this.showHandles()
  }

  close(): void {
    this.isActive = false
    // No anchor has the number -1, so `showHandles` finds no pair and removes the handles with
    // their line.
    this.editedIndex = -1
    this.showHandles()
    for (const marker of this.anchors.splice(0)) marker.destroy()
  }

  showAnchors(): void {
    const { points } = this.pen
    // With five markers and three points the last two go. The others are used again, which also
    // keeps the marker under the pointer alive while `redraw` runs in the middle of its drag.
    for (const marker of this.anchors.splice(points.length)) marker.destroy()
    points.forEach((point, i) => {
      this.anchors[i] ??= this.addAnchor(i)
      // While the pen is still being drawn the markers are only for show and must not catch its
      // clicks.
      this.anchors[i].interactive = this.isActive
      drawMarker(this.anchors[i], point, EDIT_POINT_COLOR.Point, i !== this.editedIndex)
    })
  }

  private addAnchor(index: number): Graphics {
    const marker = this.addMarker(PEN_LAYER.Point)
    followDrag(marker, {
      start: (event) => {
        // Keeps the press from bubbling up to the pen and the containers above it.
        event.stopPropagation()
        this.select(index)
      },
      move: (event) => this.moveAnchor(index, event.getLocalPosition(this.pen)),
      end: (event) => this.finishChange(event),
    })
    marker.on('pointertap', (event: FederatedPointerEvent) => {
      // A double click; its first press has already selected the anchor.
      if (event.detail === 2) this.toggleHandles(index)
    })
    return marker
  }

  /** The handles of the edited anchor, on a line. */
  private showHandles(): void {
    const pair = this.pen.controlPoints[this.editedIndex] ?? []
    for (const marker of this.handles.splice(pair.length)) marker.destroy()
    // A corner has no pair, so the line goes too.
    if (pair.length < 2) {
      this.handleLine?.destroy()
      this.handleLine = undefined
      return
    }
    this.handleLine ??= this.addMarker(PEN_LAYER.ControlPointLine)
    this.handleLine.clear().moveTo(pair[0].x, pair[0].y).lineTo(pair[1].x, pair[1].y)
    this.handleLine.stroke({ width: 1, pixelLine: true, color: EDIT_POINT_COLOR.ControlPoint })
    pair.forEach((point, i) => {
      this.handles[i] ??= this.addHandle(i)
      drawMarker(this.handles[i], point, EDIT_POINT_COLOR.ControlPoint)
    })
  }

  private addHandle(slot: number): Graphics {
    const marker = this.addMarker(PEN_LAYER.ControlPoint)
    followDrag(marker, {
      start: (event) => event.stopPropagation(),
      move: (event) => this.moveHandle(slot, event.getLocalPosition(this.pen)),
      end: (event) => this.finishChange(event),
    })
    return marker
  }

  private addMarker(layer: number): Graphics {
    const marker = this.pen.addChild(new Graphics())
    marker.zIndex = layer
    return marker
  }

  private select(index: number): void {
    this.editedIndex = index
    this.showAnchors()
    this.showHandles()
  }

  private moveAnchor(index: number, { x, y }: Point): void {
    const { points, controlPoints } = this.pen
    // Taken before the anchor is overwritten, as the handles move by the same offset: from (10,
    // 10) to (15, 12) it is (5, 2), and a handle at (20, 10) goes to (25, 12).
    const offset = subtractPoints({ x, y }, points[index])
    points[index] = { x, y }
    if (controlPoints[index]) controlPoints[index] = controlPoints[index].map((handle) => addPoints(handle, offset))
    this.redraw()
  }

  /** The other handle stays opposite. */
  private moveHandle(slot: number, { x, y }: Point): void {
    const { points, controlPoints } = this.pen
    const mirrored = mirrorPoint({ x, y }, points[this.editedIndex])
    // The order in the pair is kept, arriving handle first. Around an anchor at (10, 10), a handle
    // dragged to (14, 13) puts the other at (6, 7).
    controlPoints[this.editedIndex] = slot === 0 ? [{ x, y }, mirrored] : [mirrored, { x, y }]
    this.redraw()
  }

  /** Makes a corner smooth, or a smooth anchor a corner. */
  private toggleHandles(index: number): void {
    const { points, controlPoints } = this.pen
    if (controlPoints[index]) delete controlPoints[index]
    else {
      // Neighbours wrap around at both ends: among four anchors, number 0 lies between 3 and 1,
      // and number 3 between 2 and 0.
      const next = points[(index + 1) % points.length]
      const { cp1, cp2 } = symmetricControlPoints(points.at(index - 1), points[index], next)
      controlPoints[index] = [cp1, cp2]
    }
    this.redraw()
  }

  private redraw(): void {
    this.pen.draw()
    this.showAnchors()
    this.showHandles()
  }

  private finishChange(event: CanvasPointerEvent): void {
    event.stopPropagation()
    // Sent at the end of a drag; the moves before it only redraw.
    this.pen.emit(DRAW_EVENT.DRAW_UPDATE, this.pen)
  }
}

function drawMarker(marker: Graphics, { x, y }: Point, color: number, isHollow = false): void {
  // Drawn around the marker's own origin, so that placing it is enough. A hollow one gets a
  // smaller disc on top, which leaves a ring one unit wide.
  marker.clear().circle(0, 0, POINT_RADIUS).fill(color)
  if (isHollow) marker.circle(0, 0, POINT_RADIUS - 1).fill(EDIT_POINT_COLOR.Hollow)
  marker.position.set(x, y)
}
