import { Container, Graphics, Matrix, type Cursor } from 'pixi.js'
import { askForFrame, followDrag, toMatrix, type CanvasPointerEvent } from '@/canvas/renderer'
import {
  prependWorldTransformToAll,
  rotationAbout,
  translation,
  type Matrix2D,
  type Point,
  type Size,
} from '@/geometry'
import type { Display } from '../../scene/display/display'
import { TRANSFORMER_EVENT } from '../constants'
import { isSecondaryButton, isSinglePointer, isSlip } from '../input/predicates'
import { cornerAnchor, findBoxRegion, isBoxCorner, type BoxEdge } from './box-regions'
import { HANDLE_DIRECTIONS, scaleMatrix, skewMatrix, snapAngle, turnTo, type BoxHandle } from './gestures'
import { HANDLE_CURSORS, HANDLE_STYLE, TransformerHandle, type HandleName, type HandleStyle } from './handle'
import { HANDLE_MODE, type HandleMode, type TransformerOptions } from './options'
import { calculateGroupOrientedBounds, calculateOrientedBounds, OrientedRect } from './oriented-rect'

export type TransformType = 'none' | 'translate' | 'scale' | 'rotate' | 'skew'

export interface GroupState {
  visible?: boolean
  enableTransform?: boolean
}

const EIGHTH = Math.PI / 4
const ROTATION_SNAPS = [1, 2, 3, 4, 0, -1, -2, -3, -4].map((n) => n * EIGHTH)
const SKEW_SNAPS = [EIGHTH, -EIGHTH]
const SNAP_TOLERANCE = Math.PI / 90
/** With Shift the angle moves in these steps. */
const SHIFT_STEP = Math.PI / 12
const ROTATOR_DISTANCE = 32
const SKEW_RADIUS = 64
/** Outlines of more members would say nothing and cost every frame. */
const MAX_MEMBER_OUTLINES = 200

const EDGE_CURSORS = {
  topCenter: 'boxScaleTop',
  middleLeft: 'boxScaleLeft',
  middleRight: 'boxScaleRight',
  bottomCenter: 'boxScaleBottom',
} as const

type SkewHandle = 'skewHorizontal' | 'skewVertical'
const isSkewHandle = (name: HandleName): name is SkewHandle => name === 'skewHorizontal' || name === 'skewVertical'

/** The frame around the selection, in screen pixels, and what its grips do. */
export class Transformer extends Container {
  group: Display[] = []
  selectedGroupTags: string[] = []
  groupMap: Record<string, GroupState> = {}
  readonly groupBounds = new OrientedRect()
  limitSize: Size = { width: 0, height: 0 }
  lockAspectRatio = false
  translateEnabled: boolean
  transformType: TransformType = 'none'
  /** The press of the moment has changed the selection. */
  isTranslateChange = false
  readonly options: TransformerOptions
  readonly defaultHandleMode: HandleMode
  mode: HandleMode
  private needsFrame = true
  /** How far the skew handles have been turned in this gesture. */
  private skewAngles: Record<SkewHandle, number> = { skewHorizontal: 0, skewVertical: 0 }
  private readonly frame = new Graphics({ eventMode: 'none' })
  /** Takes presses within the outlines. */
  readonly body = new Container({ label: 'selection', eventMode: 'static', cursor: 'move' })
  private readonly handles: TransformerHandle[]
  private style: HandleStyle = HANDLE_STYLE
  private drawnWith = ''

  constructor(
    protected readonly surface: Container,
    options: TransformerOptions = {},
  ) {
    super({ label: 'transformer', eventMode: 'static' })
    this.options = options
    this.translateEnabled = options.translateEnabled ?? true
    this.defaultHandleMode = options.defaultHandleMode ?? HANDLE_MODE.custom
    this.mode = this.defaultHandleMode
    this.handles = (Object.keys(HANDLE_CURSORS) as HandleName[]).map(
      (name) =>
        new TransformerHandle(
          name,
          (point, event) => {
            if (name === 'rotator') this.rotateGroup(point, event.shiftKey)
            else if (isSkewHandle(name)) this.skewGroup(name, point)
            else this.scaleGroup(name, point)
          },
          () => this.commitGroup(),
        ),
    )
    this.body.hitArea = { contains: (x, y) => this.containsSelection({ x, y }) }
    this.addChild(this.body, this.frame, ...this.handles)
    this.applyStyle()
    followDrag(this.body, {
      start: (event) => {
        if (isSecondaryButton(event) || !isSinglePointer(event)) return false
        this.startBodyDrag(event)
        this.region = this.regionAt(event.global)
        return true
      },
      move: (event) => this.moveBody(event),
      end: (event) => this.endBodyDrag(event),
    })
    this.body.on('pointermove', ({ global }) => (this.body.cursor = this.cursorAt(global)))
    this.onRender = () => this.drawWhenNeeded()
  }

  /** The frame is drawn anew with the next picture. */
  protected get isDirty(): boolean {
    return this.needsFrame
  }
  protected set isDirty(isDirty: boolean) {
    this.needsFrame = isDirty
    if (isDirty) askForFrame(this)
  }

  // The selection

  setSelection(displays: Display[]): void {
    this.group = displays
    // Until the next picture they would take presses where the last selection was.
    for (const handle of this.handles) handle.visible = false
    this.updateGroupBounds(0)
  }

  setGroupSelection(tags: string[], groupMap: Record<string, GroupState>): void {
    this.selectedGroupTags = tags
    this.groupMap = groupMap
  }

  getGroupBounds(refresh = false): OrientedRect {
    if (refresh) this.updateGroupBounds()
    return this.groupBounds
  }

  updateGroupBounds(rotation = this.groupBounds.rotation): void {
    calculateGroupOrientedBounds(this.group, rotation, this.groupBounds)
    this.isDirty = true
  }

  updateGroupboundsRotation(degrees: number): void {
    this.updateGroupBounds((degrees * Math.PI) / 180)
  }

  /** Members of a locked group, and locked displays, stay where they are. */
  filterTransformDisplays(): Display[] {
    return this.group.filter(({ groupTag, enableTransform }) => {
      const isSelectedGroup = groupTag.startsWith('g-') && this.selectedGroupTags.includes(groupTag)
      return isSelectedGroup ? (this.groupMap[groupTag]?.enableTransform ?? true) : enableTransform
    })
  }

  private containsSelection(point: Point): boolean {
    if (!this.group.length) return false
    return (this.translateEnabled && this.groupBounds.contains(point)) || !!this.regionAt(point)
  }

  private regionAt(point: Point) {
    return this.mode === HANDLE_MODE.lock ? undefined : findBoxRegion(this.groupBounds, point, this.options)
  }

  // Changes

  /** Moves the members by a matrix of the stage. */
  prependTransform(matrix: Matrix2D, keepBounds = false): void {
    prependWorldTransformToAll(this.filterTransformDisplays(), matrix)
    if (!keepBounds) this.updateGroupBounds()
    this.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE as never, 'matrix' as never, toMatrix(matrix) as never)
  }

  translateGroup({ x, y }: Point): void {
    this.transformType = 'translate'
    this.prependTransform(translation(x, y))
  }

  scaleGroup(handle: HandleName, pointer: Point, minSize = 1, flatSize = 0): void {
    this.transformType = 'scale'
    const { groupBounds: box, limitSize: limit, lockAspectRatio } = this
    const matrix = scaleMatrix({
      box,
      handle: handle as BoxHandle,
      anchor: this.anchorOf(handle),
      pointer,
      minSize,
      flatSize,
      limit,
      lockAspectRatio,
      centered: !!this.options.centeredScaling,
    })
    if (matrix) this.prependTransform(matrix)
  }

  /** The anchor is the point that follows the pointer. */
  rotateGroup(pointer: Point, isStepped = false, anchor = this.anchorOf('rotator')): void {
    this.transformType = 'rotate'
    const { center, rotation } = this.groupBounds
    const { rotationSnapTolerance = SNAP_TOLERANCE, rotationSnaps = ROTATION_SNAPS } = this.options
    const wanted = rotation + turnTo(center, anchor, pointer)
    const snapped = snapAngle(wanted, rotationSnapTolerance, rotationSnaps)
    const target = isStepped ? Math.round(snapped / SHIFT_STEP) * SHIFT_STEP : snapped
    this.prependTransform(rotationAbout(center, target - rotation), true)
    this.updateGroupBounds(target)
  }

  skewGroup(handle: SkewHandle, pointer: Point): void {
    this.transformType = 'skew'
    const { center, rotation } = this.groupBounds
    const { skewSnapTolerance = SNAP_TOLERANCE, skewSnaps = SKEW_SNAPS } = this.options
    const isVertical = handle === 'skewVertical'
    const direction = Math.atan2(pointer.y - center.y, pointer.x - center.x) - rotation
    const from = this.skewAngles[handle]
    const to = snapAngle(isVertical ? direction - Math.PI / 2 : direction, skewSnapTolerance, skewSnaps)
    const matrix = skewMatrix(this.groupBounds, isVertical, from, to)
    if (!matrix) return
    this.skewAngles[handle] = to
    this.prependTransform(matrix, true)
    this.updateGroupBounds(rotation)
  }

  /** Ends a gesture. */
  commitGroup(): void {
    const type = this.transformType
    this.transformType = 'none'
    this.skewAngles = { skewHorizontal: 0, skewVertical: 0 }
    if (this.options.transientGroupTilt !== false) {
      this.updateGroupBounds(0)
      this.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE as never, 'matrix' as never)
    }
    this.emit(TRANSFORMER_EVENT.TRANSFORM_COMMIT as never, { type } as never)
  }

  // Dragging the selection itself

  private last: Point | undefined
  private pressed: Point = { x: 0, y: 0 }
  /** The part of the frame that was taken hold of. */
  private region: ReturnType<typeof findBoxRegion>

  startBodyDrag(event: CanvasPointerEvent): boolean {
    this.last = undefined
    this.pressed = { x: event.global.x, y: event.global.y }
    this.region = undefined
    this.isTranslateChange = false
    this.options.onPointerDown?.(event.domEvent as PointerEvent)
    return true
  }

  moveBody(event: CanvasPointerEvent): void {
    const { pressed, region } = this
    const { x, y } = event.global
    const last = this.last ?? (isSlip(pressed, event.global) ? undefined : pressed)
    this.last = { x, y }
    // Meanwhile two fingers zoom.
    if (!isSinglePointer(event)) return
    if (last) this.isTranslateChange ||= !!region || this.translateEnabled
    if (region) {
      if (last && isBoxCorner(region))
        this.rotateGroup({ x, y }, event.shiftKey, cornerAnchor(this.groupBounds, region))
      else if (last) this.scaleGroup(region as BoxEdge, { x, y })
      return
    }
    if (last && this.translateEnabled) this.translateGroup({ x: x - last.x, y: y - last.y })
    this.emit(TRANSFORMER_EVENT.BODY_MOVED as never, event as never)
  }

  endBodyDrag(event: CanvasPointerEvent): void {
    this.last = undefined
    this.options.onPointerUp?.(event.domEvent as PointerEvent)
    if (this.isTranslateChange) this.commitGroup()
  }

  // The frame

  private anchorOf(name: HandleName): Point {
    const [topLeft, topRight, bottomRight, bottomLeft] = this.groupBounds.hull
    if (name === 'rotator') {
      const { rotation } = this.groupBounds
      const distance = this.style.rotatorDistance ?? ROTATOR_DISTANCE
      return {
        x: (topLeft.x + topRight.x) / 2 + Math.sin(rotation) * distance,
        y: (topLeft.y + topRight.y) / 2 - Math.cos(rotation) * distance,
      }
    }
    if (isSkewHandle(name)) {
      const { x, y } = this.groupBounds.center
      const angle = this.groupBounds.rotation + this.skewAngles[name] + (name === 'skewVertical' ? Math.PI / 2 : 0)
      const { skewRadius = SKEW_RADIUS } = this.options
      return { x: x + skewRadius * Math.cos(angle), y: y + skewRadius * Math.sin(angle) }
    }
    const [xDir, yDir] = HANDLE_DIRECTIONS[name]
    const u = (xDir + 1) / 2
    const v = (yDir + 1) / 2
    const mix = (a: number, b: number, c: number, d: number) =>
      a * (1 - u) * (1 - v) + b * u * (1 - v) + c * u * v + d * (1 - u) * v
    return {
      x: mix(topLeft.x, topRight.x, bottomRight.x, bottomLeft.x),
      y: mix(topLeft.y, topRight.y, bottomRight.y, bottomLeft.y),
    }
  }

  /** How far a handle stands from its point. */
  private distanceOf(name: HandleName): Point {
    if (isSkewHandle(name)) return { x: 0, y: 0 }
    const { width, height } = this.groupBounds.innerBounds
    const { minSpan = 0 } = this.style
    const [xDir, yDir] = name === 'rotator' ? [0, -1] : HANDLE_DIRECTIONS[name]
    const x = (xDir * Math.max(0, minSpan - width)) / 2
    const y = (yDir * Math.max(0, minSpan - height)) / 2
    const cos = Math.cos(this.groupBounds.rotation)
    const sin = Math.sin(this.groupBounds.rotation)
    return { x: x * cos - y * sin, y: x * sin + y * cos }
  }

  changeMode(mode: HandleMode): void {
    if (mode !== HANDLE_MODE.lock && mode !== this.defaultHandleMode && !this.options.handleModes?.[mode]) return
    this.mode = mode
    this.applyStyle()
  }

  private applyStyle(): void {
    this.style = { ...HANDLE_STYLE, ...this.options.handleModes?.[this.mode]?.handleStyle }
    for (const handle of this.handles) handle.setStyle(this.style)
    this.body.cursor = this.cursorAt()
    this.isDirty = true
  }

  private cursorAt(point?: Point): Cursor {
    if (this.mode === HANDLE_MODE.lock) return 'default'
    const cursors = { default: 'move', ...this.options.cursors }
    const region = point && this.regionAt(point)
    const name = !region ? 'translate' : isBoxCorner(region) ? 'boxRotate' : EDGE_CURSORS[region]
    return (cursors[name] ?? cursors.default) as Cursor
  }

  /** Lets the grips show values of the selection, such as the lock of its proportions. */
  onUpdateState(state: Record<string, unknown>): void {
    for (const { component, bindAttrKey } of Object.values(this.style.shapeAttrs ?? {}))
      if (component && bindAttrKey && bindAttrKey in state) component.isActive = !!state[bindAttrKey]
  }

  private isEnabled(name: HandleName): boolean {
    const { rotateEnabled = true, scaleEnabled = true, skewEnabled = false } = this.options
    if (name === 'middleCenter') return this.translateEnabled
    if (name === 'rotator') return rotateEnabled
    return isSkewHandle(name) ? skewEnabled : scaleEnabled
  }

  set rotateEnabled(isEnabled: boolean) {
    this.options.rotateEnabled = isEnabled
    this.isDirty = true
  }
  set scaleEnabled(isEnabled: boolean) {
    this.options.scaleEnabled = isEnabled
    this.isDirty = true
  }

  set skewEnabled(isEnabled: boolean) {
    this.options.skewEnabled = isEnabled
    this.isDirty = true
  }

  /** Between two frames the canvas may have been moved or the selection changed. */
  private drawWhenNeeded(): void {
    const { a, d, tx, ty } = this.surface.getGlobalTransform(scratch, false)
    const place = `${a} ${d} ${tx} ${ty}`
    if (!this.isDirty && place === this.drawnWith) return
    if (place !== this.drawnWith) calculateGroupOrientedBounds(this.group, this.groupBounds.rotation, this.groupBounds)
    this.drawnWith = place
    this.isDirty = false
    this.drawFrame()
  }

  private drawFrame(): void {
    const { frame, group, groupBounds, options, style } = this
    const { color = 0x000000, thickness = 2 } = options.wireframeStyle ?? {}
    frame.clear()
    const { width, height } = groupBounds.innerBounds
    const isLocked = this.mode === HANDLE_MODE.lock
    const isSmall = !!style.minSize && (width < style.minSize || height < style.minSize)
    for (const handle of this.handles) {
      const isKept = !isSmall || !!style.keepHandles?.includes(handle.handle)
      handle.visible = group.length > 0 && !isLocked && this.isEnabled(handle.handle) && isKept
      if (!handle.visible) continue
      handle.place(this.anchorOf(handle.handle), this.distanceOf(handle.handle))
      handle.rotation = groupBounds.rotation
    }
    if (!group.length || options.boundingBoxes === 'none') return
    const outline = (box: OrientedRect) => frame.poly(box.hull, true)
    if ((options.boundingBoxes ?? 'all') === 'all' && group.length > 1 && group.length <= MAX_MEMBER_OUTLINES)
      for (const member of group) outline(calculateOrientedBounds(member))
    outline(groupBounds)
    if (options.showRotatorLine && !isLocked && this.isEnabled('rotator')) {
      const from = this.anchorOf('topCenter')
      const to = this.anchorOf('rotator')
      frame.moveTo(from.x, from.y).lineTo(to.x, to.y)
    }
    if (options.skewEnabled && !isLocked) {
      const { x, y } = groupBounds.center
      for (const name of ['skewHorizontal', 'skewVertical'] as const) {
        const end = this.anchorOf(name)
        frame.moveTo(x, y).lineTo(end.x, end.y)
      }
    }
    frame.stroke({ width: thickness, color })
  }
}

const scratch = new Matrix()
