/*
 * Draws the outline of the selection, places its grips, and tells which edge, corner or cursor
 * belongs to a point. The box is shared with the owner and only read here, so it has to be up to
 * date before `draw` runs. Changing the mode restyles the grips, marks the frame as stale and asks
 * for a picture; `draw` then removes the mark, places the grips and strokes the lines. Pulls and
 * releases at the grips go to the callbacks of the constructor.
 */
import { Container, Graphics, type Cursor } from 'pixi.js'
import { askForFrame, type CanvasPointerEvent } from '@/canvas/renderer'
import type { Point } from '@/geometry'
import type { Display } from '../../scene/display/display'
import { findBoxRegion, isBoxCorner } from './box-regions'
import { HANDLE_DIRECTIONS } from './gestures'
import { HANDLE_CURSORS, HANDLE_STYLE, TransformerHandle, type HandleName, type HandleStyle } from './handle'
import { HANDLE_MODE, type HandleMode, type TransformerOptions } from './options'
import { calculateOrientedBounds, type OrientedRect } from './oriented-rect'

/**
 * Used if the handle style sets no distance of its own.
 */
const ROTATOR_DISTANCE = 32
const SKEW_RADIUS = 64
/** Outlines of more members would say nothing and cost every frame. */
const MAX_MEMBER_OUTLINES = 200

/**
 * Covers the edges only, because `cursorAt` answers corners with the rotation cursor.
 */
const EDGE_CURSORS = {
  topCenter: 'boxScaleTop',
  middleLeft: 'boxScaleLeft',
  middleRight: 'boxScaleRight',
  bottomCenter: 'boxScaleBottom',
} as const

export type SkewHandle = 'skewHorizontal' | 'skewVertical'
/**
 * Also narrows the type: past this check and the one for the rotator, `anchorOf` may look the name
 * up in `HANDLE_DIRECTIONS`.
 */
export const isSkewHandle = (name: HandleName): name is SkewHandle =>
  name === 'skewHorizontal' || name === 'skewVertical'

/** The lines and the grips around the selection, in screen pixels. */
export class SelectionFrame extends Container {
  readonly defaultMode: HandleMode
  mode: HandleMode
  /** Whether it has to be drawn anew with the next picture. */
  isStale = true
  /** Angles by which the skew handles have been turned in this gesture (rad). */
  skewAngles: Record<SkewHandle, number> = { skewHorizontal: 0, skewVertical: 0 }
  /**
   * Takes no pointer events, so presses on a line reach what lies beneath.
   */
  private readonly lines = new Graphics({ eventMode: 'none' })
  private readonly handles: readonly TransformerHandle[]
  private style: HandleStyle = HANDLE_STYLE
  /** Values of the selection that grips show. */
  private state: Readonly<Record<string, unknown>> = {}

  constructor(
    private readonly box: OrientedRect,
    private readonly options: TransformerOptions,
    onPull: (name: HandleName, point: Point, event: CanvasPointerEvent) => void,
    onRelease: () => void,
  ) {
    super()
    this.defaultMode = options.defaultHandleMode ?? HANDLE_MODE.custom
    this.mode = this.defaultMode
    // The grips are made once and stay; afterwards they are only styled, placed, shown or hidden.
    this.handles = (Object.keys(HANDLE_CURSORS) as HandleName[]).map(
      (name) => new TransformerHandle(name, (point, event) => onPull(name, point, event), onRelease),
    )
    // The lines are added first so that the grips are drawn over them.
    this.addChild(this.lines, ...this.handles)
    this.applyStyle()
  }

  refresh(): void {
    this.isStale = true
    askForFrame(this)
  }

  /** Hides the grips: until the next picture they would take presses where the last selection was. */
  hideGrips(): void {
    for (const handle of this.handles) handle.visible = false
  }

  // Looks

  changeMode(mode: HandleMode): void {
    // Locking and returning to the default work without an entry in `handleModes`. Any other mode
    // without one is ignored, and the present mode stays.
    if (mode !== HANDLE_MODE.lock && mode !== this.defaultMode && !this.options.handleModes?.[mode]) return
    this.mode = mode
    this.applyStyle()
  }

  private applyStyle(): void {
    // Merged one level deep: if a mode brings `shapeAttrs`, they replace the default ones as a
    // whole.
    this.style = { ...HANDLE_STYLE, ...this.options.handleModes?.[this.mode]?.handleStyle }
    for (const handle of this.handles) handle.setStyle(this.style)
    // The new style may bring components that have not seen the values yet, so the last state is
    // shown again.
    this.showState(this.state)
    this.refresh()
  }

  /** Lets the grips show values of the selection, such as the lock of its proportions. */
  showState(state: Readonly<Record<string, unknown>>): void {
    // Replaces the former state without merging. Components bound to a key that is absent from it
    // keep their look.
    this.state = state
    for (const { component, bindAttrKey } of Object.values(this.style.shapeAttrs ?? {}))
      if (component && bindAttrKey && bindAttrKey in state) component.isActive = !!state[bindAttrKey]
  }

  private isEnabled(name: HandleName): boolean {
    // Everything but skewing is on unless the options say otherwise. `scaleEnabled` covers all
    // edge and corner grips together.
    const { translateEnabled = true, rotateEnabled = true, scaleEnabled = true, skewEnabled = false } = this.options
    if (name === 'middleCenter') return translateEnabled
    if (name === 'rotator') return rotateEnabled
    return isSkewHandle(name) ? skewEnabled : scaleEnabled
  }

  // Places

  /** The edge or the corner that a press there takes hold of. */
  regionAt(point: Point) {
    return this.mode === HANDLE_MODE.lock ? undefined : findBoxRegion(this.box, point, this.options)
  }

  cursorAt(point: Point): Cursor {
    if (this.mode === HANDLE_MODE.lock) return 'default'
    const cursors = { default: 'move', ...this.options.cursors }
    const region = this.regionAt(point)
    const name = !region ? 'translate' : isBoxCorner(region) ? 'boxRotate' : EDGE_CURSORS[region]
    // A name without a cursor of its own falls back to `default`, which is `move` unless the
    // options replace it.
    return (cursors[name] ?? cursors.default) as Cursor
  }

  /** The point of the selection that a handle moves. */
  anchorOf(name: HandleName): Point {
    const { box } = this
    const [topLeft, topRight, bottomRight, bottomLeft] = box.hull
    if (name === 'rotator') {
      const distance = this.style.rotatorDistance ?? ROTATOR_DISTANCE
      // Starts at the middle of the top edge and goes outwards. Without rotation that is straight
      // up, as y grows downwards; at 90 degrees it is to the right.
      return {
        x: (topLeft.x + topRight.x) / 2 + Math.sin(box.rotation) * distance,
        y: (topLeft.y + topRight.y) / 2 - Math.cos(box.rotation) * distance,
      }
    }
    if (isSkewHandle(name)) {
      const { x, y } = box.center
      // The vertical handle sits a quarter turn further on. In an unrotated box with a radius of
      // 64, the two stand 64 right of the centre and 64 below it.
      const angle = box.rotation + this.skewAngles[name] + (name === 'skewVertical' ? Math.PI / 2 : 0)
      const { skewRadius = SKEW_RADIUS } = this.options
      return { x: x + skewRadius * Math.cos(angle), y: y + skewRadius * Math.sin(angle) }
    }
    const [xDir, yDir] = HANDLE_DIRECTIONS[name]
    // Directions from -1 to 1 become weights from 0 to 1 for mixing the four corners. For
    // `topCenter`, u is 0.5 and v is 0, which gives the middle between the top corners, however
    // the box is turned.
    const u = (xDir + 1) / 2
    const v = (yDir + 1) / 2
    const mix = (a: number, b: number, c: number, d: number) =>
      a * (1 - u) * (1 - v) + b * u * (1 - v) + c * u * v + d * (1 - u) * v
    return {
      x: mix(topLeft.x, topRight.x, bottomRight.x, bottomLeft.x),
      y: mix(topLeft.y, topRight.y, bottomRight.y, bottomLeft.y),
    }
  }

  /** Distance of a handle from its point. */
  private distanceOf(name: HandleName): Point {
    if (isSkewHandle(name)) return { x: 0, y: 0 }
    const { width, height } = this.box.innerBounds
    const { minSpan = 0 } = this.style
    const [xDir, yDir] = name === 'rotator' ? [0, -1] : HANDLE_DIRECTIONS[name]
    // On a small box the grips move outwards until opposite ones are `minSpan` apart: with a span
    // of 40 and a width of 20, each side moves by 10. Larger boxes give 0.
    const x = (xDir * Math.max(0, minSpan - width)) / 2
    const y = (yDir * Math.max(0, minSpan - height)) / 2
    const cos = Math.cos(this.box.rotation)
    const sin = Math.sin(this.box.rotation)
    // The distance was measured along the box's own axes and is now turned with it.
    return { x: x * cos - y * sin, y: x * sin + y * cos }
  }

  // Drawing

  draw(group: readonly Display[]): void {
    this.isStale = false
    this.lines.clear()
    // Runs for an empty group too, because that is what hides the grips. It also does not depend
    // on `boundingBoxes`, which concerns the lines alone.
    this.placeHandles(group.length > 0)
    if (group.length && this.options.boundingBoxes !== 'none') this.drawLines(group)
  }

  private placeHandles(hasSelection: boolean): void {
    const { box, style } = this
    const { width, height } = box.innerBounds
    const isLocked = this.mode === HANDLE_MODE.lock
    // One short side is enough to make the box small; then only the grips in `keepHandles` remain.
    const isSmall = !!style.minSize && (width < style.minSize || height < style.minSize)
    for (const handle of this.handles) {
      const name = handle.handle
      const isKept = !isSmall || !!style.keepHandles?.includes(name)
      handle.visible = hasSelection && !isLocked && this.isEnabled(name) && isKept
      if (!handle.visible) continue
      handle.place(this.anchorOf(name), this.distanceOf(name))
      handle.rotation = box.rotation
    }
  }

  private drawLines(group: readonly Display[]): void {
    const { lines, box, options } = this
    const isLocked = this.mode === HANDLE_MODE.lock
    const outline = ({ hull }: OrientedRect) => lines.poly(hull, true)
    // Members get outlines of their own from 2 up to the limit; beyond it, only the common box is
    // drawn.
    if ((options.boundingBoxes ?? 'all') === 'all' && group.length > 1 && group.length <= MAX_MEMBER_OUTLINES)
      for (const member of group) outline(calculateOrientedBounds(member))
    outline(box)
    if (options.showRotatorLine && !isLocked && this.isEnabled('rotator')) {
      const from = this.anchorOf('topCenter')
      const to = this.anchorOf('rotator')
      lines.moveTo(from.x, from.y).lineTo(to.x, to.y)
    }
    if (options.skewEnabled && !isLocked) {
      const { x, y } = box.center
      for (const name of ['skewHorizontal', 'skewVertical'] as const) {
        const end = this.anchorOf(name)
        lines.moveTo(x, y).lineTo(end.x, end.y)
      }
    }
    const { color = 0x000000, thickness = 1 } = options.wireframeStyle ?? {}
    // Strokes all the paths gathered above in one go, so further lines have to be added before
    // this call.
    lines.stroke({ width: thickness, color })
  }
}
