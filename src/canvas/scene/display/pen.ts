/*
 * Builds a path click by click and lets it be edited later. `start` adds anchors, `update` redraws
 * with a trial line to the pointer, and a click back on the first anchor closes the path and calls
 * `done`, which removes the markers and the trial line and settles fill and hit area. The outline
 * is derived from `points`, `controlPoints` and `isClosePath`, so a change to them shows only
 * after `draw`. `PenEditor` writes into the same points and handles.
 */
import type { Container } from 'pixi.js'
import { commandsToPathString, type Point } from '@/geometry'
import { hasAnyKey } from '../util/records'
import type { SVGDataOptions } from './display'
import { POINT_RADIUS } from './edit-points'
import { GraphicsDisplay } from './graphics'
import { penOutline } from './outlines'
import { PenEditor } from './pen-editor'
import {
  DISPLAY_TYPE,
  DRAW_EVENT,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

/**
 * The fields the outline is made from; a record with none of them needs no redrawing.
 */
const PEN_FIELDS = ['points', 'controlPoints', 'isClosePath']

/** A free path through anchors, some of them with handles. */
export class PenDisplay extends GraphicsDisplay {
  override type: DisplayType = DISPLAY_TYPE.PEN
  points: Point[] = []
  /** The arriving and the leaving handle, by the anchor's number. */
  controlPoints: Record<number, Point[]> = {}
  isDone = false
  private readonly editor = new PenEditor(this)

  constructor(record?: DisplayAttributes) {
    super()
    this.interactive = false
    if (!record) return
    // Offsets win over the plain position: a record with x 5 and offsetX 12 is placed at 12. The
    // caller's record stays unchanged.
    const { x, y, offsetX = x, offsetY = y } = record
    this.parseJSON({ ...record, x: offsetX, y: offsetY })
    // A record with anchors counts as a finished pen; one without them still waits for its first
    // click.
    this.isDone = this.interactive = this.points.length > 0
  }

  get editing(): boolean {
    return this.editor.isActive
  }

  /** While the pen is being drawn a straight line leads from the last anchor to the pointer. */
  draw(pointer?: Point): void {
    const outline = penOutline(this.points, this.controlPoints, this.isClosePath)
    // The pointer goes into the outline but not into `points`, so the next `draw` without it drops
    // the trial line.
    if (pointer) outline.lineTo(pointer.x, pointer.y)
    this.setOutline(outline)
  }

  /** A click: adds an anchor, or closes the path at its start. */
  override start(point: Point): void {
    if (this.editing) return
    // Checked before the anchor is added, so that the closing click leaves no second anchor on the
    // start.
    if (isClosingClick(point, this.points)) {
      this.isClosePath = true
      this.done()
      return
    }
    this.points.push({ x: point.x, y: point.y })
    this.update(point)
    const isFirst = this.points.length === 1
    if (isFirst) this.interactive = true
    this.emit(isFirst ? DRAW_EVENT.DRAW_BEGIN : DRAW_EVENT.DRAW_UPDATE, this)
  }

  override update(point: Point): void {
    if (this.editing || this.points.length === 0) return
    this.draw(point)
    this.editor.showAnchors()
  }

  /**
   * Releasing the button does not finish a pen, since the next click goes on with it; `done` does.
   */
  override end(): void {}

  override done(): void {
    this.isDone = true
    this.interactive = true
    this.editor.close()
    this.draw()
    // Comes before `setupHitArea`, which reads `enableFill`.
    this.toggleFill()
    this.setupHitArea()
    super.done()
  }

  enterEditMode(): void {
    this.editor.open()
  }

  /** Takes over the path of an older state. */
  override updateData({ points, isClosePath, controlPoints }: DisplayAttributes, isFinished = false): void {
    // Taken over without a copy, unlike in `parseJSON`: later edits write into these very objects.
    this.points = (points as Point[]) ?? this.points
    this.isClosePath = isClosePath ?? this.isClosePath
    this.controlPoints = controlPoints ?? this.controlPoints
    if (isFinished) {
      this.done()
      return
    }
    this.draw()
    if (this.editing) this.editor.open()
    else if (!this.isDone) this.editor.showAnchors()
    this.setupHitArea()
  }

  override highlightBound(color?: number): void {
    if (this.isDone && !this.editing) super.highlightBound(color)
  }

  private setupHitArea(): void {
    const [first, second] = this.points
    // Two anchors with a handle on either form a curve, which the hit area of a straight line
    // would not follow.
    const isStraight = this.points.length === 2 && Object.keys(this.controlPoints).length === 0
    if (isStraight) this.addLineHitArea(first, second)
    else if (!this.enableFill) this.addHitArea()
    else this.hitArea = null
  }

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    // Copies, so that dragging an anchor later does not alter a record already handed out.
    const { points, controlPoints } = structuredClone({ points: this.points, controlPoints: this.controlPoints })
    return Object.assign(super.toJSON(container, options), { points, controlPoints })
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    if (record.points) this.points = structuredClone(record.points as Point[])
    if (record.controlPoints) this.controlPoints = structuredClone(record.controlPoints)
    if (!hasAnyKey(record, PEN_FIELDS)) return
    this.draw()
    this.setupHitArea()
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    data.tag = 'path'
    data.attrs.d = commandsToPathString(this.commands)
    return data
  }
}

/** Whether a click on the start closes the path; it must have left its start before. */
function isClosingClick(point: Point, points: readonly Point[], tolerance = POINT_RADIUS): boolean {
  const [start, ...others] = points
  if (others.length === 0) return false
  const isAtStart = ({ x, y }: Point) => Math.abs(x - start.x) < tolerance && Math.abs(y - start.y) < tolerance
  // One anchor must lie away from the start. With two anchors on the same spot, another click
  // there adds a third instead of closing a path without extent.
  return isAtStart(point) && !others.every(isAtStart)
}
