import { Container, Graphics, Matrix } from 'pixi.js'
import { followDrag, toMatrix, type CanvasPointerEvent } from '@/canvas/renderer'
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
import { isSecondaryButton, isSinglePointer } from '../input/predicates'
import { HANDLE_DIRECTIONS, scaleMatrix, snapAngle, turnTo, type BoxHandle } from './gestures'
import { HANDLE_CURSORS, HANDLE_STYLE, TransformerHandle, type HandleName, type HandleStyle } from './handle'
import { calculateGroupOrientedBounds, calculateOrientedBounds, OrientedRect } from './oriented-rect'

export const HANDLE_MODE = { basic: 'basic', custom: 'custom', lock: 'lock' } as const
export type HandleMode = (typeof HANDLE_MODE)[keyof typeof HANDLE_MODE]
export type TransformType = 'none' | 'translate' | 'scale' | 'rotate'

export interface GroupState {
  visible?: boolean
  enableTransform?: boolean
}

export interface TransformerOptions {
  /** "all" outlines every member too. */
  boundingBoxes?: string
  centeredScaling?: boolean
  rotationSnaps?: number[]
  rotationSnapTolerance?: number
  rotateEnabled?: boolean
  scaleEnabled?: boolean
  translateEnabled?: boolean
  wireframeStyle?: { color?: number; thickness?: number }
  defaultHandleMode?: HandleMode
  handleModes?: Partial<Record<HandleMode, { handleStyle: Partial<HandleStyle> }>>
  showRotatorLine?: boolean
  /** In world units. */
  elementMinWidth?: number
  onPointerDown?(event: PointerEvent): void
  onPointerUp?(event: PointerEvent): void
}

const EIGHTH = Math.PI / 4
const ROTATION_SNAPS = [1, 2, 3, 4, 0, -1, -2, -3, -4].map((n) => n * EIGHTH)
const SNAP_TOLERANCE = Math.PI / 90
/** With Shift the angle moves in these steps. */
const SHIFT_STEP = Math.PI / 12
const ROTATOR_DISTANCE = 32
/** Outlines of more members would say nothing and cost every frame. */
const MAX_MEMBER_OUTLINES = 200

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
  /** The press of the moment has moved the selection. */
  isTranslateChange = false
  readonly options: TransformerOptions
  readonly defaultHandleMode: HandleMode
  mode: HandleMode
  protected isDirty = true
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
          (point, event) =>
            name === 'rotator' ? this.rotateGroup(point, event.shiftKey) : this.scaleGroup(name, point),
          () => this.commitGroup(),
        ),
    )
    this.body.hitArea = { contains: (x, y) => this.containsSelection({ x, y }) }
    this.addChild(this.body, this.frame, ...this.handles)
    this.applyStyle()
    followDrag(this.body, {
      start: (event) => !isSecondaryButton(event) && isSinglePointer(event) && this.startBodyDrag(event),
      move: (event) => this.moveBody(event),
      end: (event) => this.endBodyDrag(event),
    })
    this.onRender = () => this.drawWhenNeeded()
  }

  // The selection

  setSelection(displays: Display[]): void {
    this.group = displays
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
    return this.translateEnabled && this.group.length > 0 && this.groupBounds.contains(point)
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

  scaleGroup(handle: HandleName, pointer: Point, minSize = 1): void {
    this.transformType = 'scale'
    const { groupBounds: box, limitSize: limit, lockAspectRatio } = this
    const matrix = scaleMatrix({
      box,
      handle: handle as BoxHandle,
      anchor: this.anchorOf(handle),
      pointer,
      minSize,
      limit,
      lockAspectRatio,
      centered: !!this.options.centeredScaling,
    })
    if (matrix) this.prependTransform(matrix)
  }

  rotateGroup(pointer: Point, isStepped = false): void {
    this.transformType = 'rotate'
    const { center, rotation } = this.groupBounds
    const { rotationSnapTolerance = SNAP_TOLERANCE, rotationSnaps = ROTATION_SNAPS } = this.options
    const wanted = rotation + turnTo(center, this.anchorOf('rotator'), pointer)
    const snapped = snapAngle(wanted, rotationSnapTolerance, rotationSnaps)
    const target = isStepped ? Math.round(snapped / SHIFT_STEP) * SHIFT_STEP : snapped
    this.prependTransform(rotationAbout(center, target - rotation), true)
    this.updateGroupBounds(target)
  }

  /** Ends a gesture: the frame stands upright again. */
  commitGroup(): void {
    const type = this.transformType
    this.transformType = 'none'
    this.updateGroupBounds(0)
    this.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE as never, 'matrix' as never)
    this.emit(TRANSFORMER_EVENT.TRANSFORM_COMMIT as never, { type } as never)
  }

  // Dragging the selection itself

  private last: Point | undefined

  startBodyDrag(event: CanvasPointerEvent): boolean {
    this.last = undefined
    this.isTranslateChange = false
    this.options.onPointerDown?.(event.domEvent as PointerEvent)
    return true
  }

  moveBody(event: CanvasPointerEvent): void {
    if (!isSinglePointer(event)) return
    const { x, y } = event.global
    if (this.last && this.translateEnabled) {
      this.isTranslateChange = true
      this.translateGroup({ x: x - this.last.x, y: y - this.last.y })
    }
    this.last = { x, y }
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
    const [xDir, yDir] = HANDLE_DIRECTIONS[name]
    const [u, v] = [(xDir + 1) / 2, (yDir + 1) / 2]
    const mix = (a: number, b: number, c: number, d: number) =>
      a * (1 - u) * (1 - v) + b * u * (1 - v) + c * u * v + d * (1 - u) * v
    return {
      x: mix(topLeft.x, topRight.x, bottomRight.x, bottomLeft.x),
      y: mix(topLeft.y, topRight.y, bottomRight.y, bottomLeft.y),
    }
  }

  /** How far a handle stands from its point. */
  private distanceOf(name: HandleName): Point {
    const { width, height } = this.groupBounds.innerBounds
    const { minSpan = 0 } = this.style
    const [xDir, yDir] = name === 'rotator' ? [0, -1] : HANDLE_DIRECTIONS[name]
    const x = (xDir * Math.max(0, minSpan - width)) / 2
    const y = (yDir * Math.max(0, minSpan - height)) / 2
    const [cos, sin] = [Math.cos(this.groupBounds.rotation), Math.sin(this.groupBounds.rotation)]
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
    this.body.cursor = this.mode === HANDLE_MODE.lock ? 'default' : 'move'
    this.isDirty = true
  }

  /** Lets the grips show values of the selection, such as the lock of its proportions. */
  onUpdateState(state: Record<string, unknown>): void {
    for (const { component, bindAttrKey } of Object.values(this.style.shapeAttrs ?? {}))
      if (component && bindAttrKey && bindAttrKey in state) component.isActive = !!state[bindAttrKey]
  }

  private get enabled() {
    const { rotateEnabled = true, scaleEnabled = true } = this.options
    return { rotateEnabled, scaleEnabled }
  }

  set rotateEnabled(isEnabled: boolean) {
    this.options.rotateEnabled = isEnabled
    this.isDirty = true
  }
  set scaleEnabled(isEnabled: boolean) {
    this.options.scaleEnabled = isEnabled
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
      const isEnabled = handle.handle === 'rotator' ? this.enabled.rotateEnabled : this.enabled.scaleEnabled
      const isKept = !isSmall || !!style.keepHandles?.includes(handle.handle)
      handle.visible = group.length > 0 && !isLocked && isEnabled && isKept
      if (!handle.visible) continue
      handle.place(this.anchorOf(handle.handle), this.distanceOf(handle.handle))
      handle.rotation = groupBounds.rotation
    }
    if (!group.length || options.boundingBoxes === 'none') return
    const outline = (box: OrientedRect) => frame.poly(box.hull, true)
    if ((options.boundingBoxes ?? 'all') === 'all' && group.length > 1 && group.length <= MAX_MEMBER_OUTLINES)
      for (const member of group) outline(calculateOrientedBounds(member))
    outline(groupBounds)
    if (options.showRotatorLine && !isLocked && this.enabled.rotateEnabled) {
      const [from, to] = [this.anchorOf('topCenter'), this.anchorOf('rotator')]
      frame.moveTo(from.x, from.y).lineTo(to.x, to.y)
    }
    frame.stroke({ width: thickness, color })
  }
}

const scratch = new Matrix()
