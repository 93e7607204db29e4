/*
 * Adds to the general transformer what a canvas needs: selecting displays directly or by id, the
 * shared lock of proportions, the box in millimetres, and changes made by calls instead of
 * handles. The inherited `group` is the selection, and assigning `selected` refreshes the lock and
 * emits SELECT. Moves and matrix changes alter the displays first, then the bounds, and then emit
 * TRANSFORM_CHANGE, on which the listeners from the constructor let each element adapt itself.
 */
import {
  createMatrix,
  mapPoint,
  prependWorldTransformToAll,
  rotationAbout,
  type Bounds,
  type Matrix2D,
  type Point,
  type Rect,
} from '@/geometry'
import { newId } from '@/common/ids'
import { toMatrix, worldMatrix } from '@/canvas/renderer'
import type { Display } from '../../scene/display/display'
import { TRANSFORMER_EVENT } from '../constants'
import type { CanvasViewport } from '../viewport/viewport'
import { FLAT } from './gestures'
import type { HandleName } from './handle'
import { calculateGroupOrientedBounds, displaysBoundsIn } from './oriented-rect'
import type { HandleMode, TransformerOptions } from './options'
import { Transformer } from './transformer'

export interface GroupJSON extends Rect {
  id: string
  type: 'GROUP'
  angle: number
  lockRatio: boolean
}

/** Elements may follow a transformation themselves: rectangles keep their corners round. */
type Following = Display & { transformUpdate?(): void; transformCommit?(): void }

/** The selection of a canvas, and what can be done with it as a whole. */
export class CanvasTransformer extends Transformer {
  /** While off, the canvas neither tells nor records what happens here. */
  enableEmit = true
  /**
   * Heeded by `clear` alone; assigning an empty list to `selected` still empties the selection.
   */
  enableClearSelected = true
  enableDBClick = true

  constructor(
    readonly viewport: CanvasViewport,
    options: TransformerOptions = {},
  ) {
    // The wireframe style is merged separately, so options that only name a colour keep the
    // thickness of 1.
    super(viewport, { ...options, wireframeStyle: { thickness: 1, ...options.wireframeStyle } })
    this.on(TRANSFORMER_EVENT.TRANSFORM_CHANGE as never, () => this.follow('transformUpdate'))
    this.on(TRANSFORMER_EVENT.TRANSFORM_COMMIT as never, () => this.follow('transformCommit'))
  }

  private follow(hook: 'transformUpdate' | 'transformCommit'): void {
    for (const display of this.group as Following[]) display[hook]?.()
    this.updateLockRatio()
    // Set after the hooks, since they may have changed the displays once more.
    this.isDirty = true
  }

  get selected(): Display[] {
    return this.group
  }
  set selected(displays: Display[]) {
    // The order matters: the lock is worked out from the new group, and SELECT comes last so that
    // listeners find both up to date.
    this.setSelection(displays)
    this.updateLockRatio()
    this.emit(TRANSFORMER_EVENT.SELECT as never)
  }

  get selectedIDs(): string[] {
    return this.group.map(({ id }) => id)
  }
  set selectedIDs(ids: string[]) {
    this.selected = this.viewport.getInteractiveElements({ ids })
  }

  clear(): void {
    if (this.group.length && this.enableClearSelected) this.selected = []
  }

  toggleEnableClearSelected(isEnabled: boolean): void {
    this.enableClearSelected = isEnabled
  }

  toggleEnableDBClick(isEnabled: boolean): void {
    this.enableDBClick = isEnabled
  }

  /** 0 is no limit. */
  setLimitSize(width: number, height: number): void {
    this.limitSize = { width, height }
  }

  changeSelectLockRadio(lockRatio: boolean): void {
    for (const display of this.group) display.lockRatio = lockRatio
    this.updateLockRatio()
  }

  private updateLockRatio(): void {
    // One locked member locks the proportions of the whole selection. An empty selection is
    // unlocked.
    this.lockAspectRatio = this.group.some(({ lockRatio }) => lockRatio)
    this.onUpdateState({ lockRatio: this.lockAspectRatio })
  }

  override changeMode(mode: HandleMode): void {
    super.changeMode(mode)
    this.onUpdateState({ lockRatio: this.lockAspectRatio })
  }

  override scaleGroup(handle: HandleName, pointer: Point): void {
    // The smallest sizes are multiplied by the zoom, so that they stay the same on the page: an
    // `elementMinWidth` of 2 becomes 6 at scale 3.
    const { x: scale } = this.viewport.scale
    super.scaleGroup(handle, pointer, (this.options.elementMinWidth ?? 1) * scale, FLAT * scale)
  }

  // The box in millimetres

  get worldGroupBounds(): Bounds & { getRectangle(): Rect } {
    return displaysBoundsIn(this.viewport, this.group)
  }

  get worldGroupBoundsCenter(): Point {
    const { x, y, width, height } = this.worldGroupBounds.getRectangle()
    return { x: x + width / 2, y: y + height / 2 }
  }

  get groupJSON(): GroupJSON {
    // Each read makes a new id, so it cannot serve to recognise a selection again. The rotation is
    // turned from radians into degrees.
    return {
      ...this.worldGroupBounds.getRectangle(),
      id: newId(),
      type: 'GROUP',
      angle: (this.groupBounds.rotation * 180) / Math.PI,
      lockRatio: this.lockAspectRatio,
    }
  }

  /** What a moved selection may snap to. */
  get unSelected(): Display[] {
    const selected = new Set(this.group)
    // Displays of the temporary layer count as well. Only an explicit `false` in `snapAble`
    // excludes a display; a missing value does not.
    return [
      ...this.viewport.getInteractiveElements(),
      ...this.viewport.getInteractiveElements({ scope: 'tempLayer' }),
    ].filter((display) => !selected.has(display) && display.snapAble !== false)
  }

  // Changes that the caller commits

  translateSelected({ deltaX = 0, deltaY = 0 }: { deltaX?: number; deltaY?: number }): void {
    for (const display of this.filterTransformDisplays()) {
      display.x += deltaX
      display.y += deltaY
    }
    this.tellMatrixChange()
  }

  updateSelectedTransform(matrix: Matrix2D): void {
    prependWorldTransformToAll(this.group, matrix)
    this.tellMatrixChange(matrix)
  }

  private tellMatrixChange(matrix?: Matrix2D): void {
    // The bounds come first, so that listeners of the event read the new box. After a plain move
    // the event carries no matrix.
    this.updateGroupBounds()
    this.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE as never, 'matrix' as never, (matrix && toMatrix(matrix)) as never)
  }

  flipSelected({ flipX = false, flipY = false }): void {
    const { x, y } = calculateGroupOrientedBounds(this.group).center
    const sx = flipX ? -1 : 1
    const sy = flipY ? -1 : 1
    // The offset keeps the centre in place: with x = 50 and a flip it is 50 + 50 = 100, so a point
    // at 30 lands at 70. Without a flip it is 0.
    this.updateSelectedTransform(createMatrix(sx, 0, 0, sy, x - sx * x, y - sy * y))
  }

  rotateSelected(degrees: number): void {
    // NaN or an infinite angle would spoil the transform of every selected display.
    if (!Number.isFinite(degrees)) return
    const { center } = calculateGroupOrientedBounds(this.group)
    this.updateSelectedTransform(rotationAbout(center, (degrees * Math.PI) / 180))
    this.updateGroupboundsRotation(degrees)
  }

  /** The frame turns along about its middle: in however many steps, nothing wanders off. */
  turnSelectedTo(degrees: number): void {
    const { center, rotation } = this.getGroupBounds(true)
    const target = (degrees * Math.PI) / 180
    // Only the difference is applied: a frame at 30 degrees that is to stand at 90 turns by 60.
    // The target then becomes the frame's rotation instead of being measured anew.
    prependWorldTransformToAll(this.group, rotationAbout(center, target - rotation))
    this.updateGroupBounds(target)
  }

  /** The top left corner stays. */
  updateGroupSize(width?: number, height?: number, keepsRatio = this.lockAspectRatio): void {
    if (!Number.isFinite(width) && !Number.isFinite(height)) return
    // Sets the frame upright first, so that width and height are measured along the axes of the
    // page.
    this.updateGroupBounds(0)
    const { minX, minY, maxX, maxY } = this.worldGroupBounds
    const oldWidth = maxX - minX
    const oldHeight = maxY - minY
    let w = width ?? oldWidth
    let h = height ?? oldHeight
    // With kept proportions the width wins over a height given with it: a box of 40 by 20 with a
    // width of 60 becomes 30 high. The height decides only if the width is missing or 0.
    if (keepsRatio && width) h = (w * oldHeight) / oldWidth
    else if (keepsRatio && height) w = (h * oldWidth) / oldHeight
    // The new size is played as a pull at the bottom right handle, so the smallest sizes set in
    // `scaleGroup` hold here too. The corner is mapped from millimetres into the coordinates of
    // the pointer.
    this.scaleGroup('bottomRight', mapPoint(worldMatrix(this.viewport), minX + w, minY + h))
  }

  updateGroupPosition(x?: number, y?: number): void {
    if (!Number.isFinite(x) && !Number.isFinite(y)) return
    const { minX, minY } = this.worldGroupBounds
    const { scaled } = this.viewport
    // A missing coordinate gives a distance of 0. The others are scaled for the screen: from 10 mm
    // to 30 mm at a scale of 2 is a move by 40.
    this.translateGroup({ x: ((x ?? minX) - minX) * scaled, y: ((y ?? minY) - minY) * scaled })
  }
}
