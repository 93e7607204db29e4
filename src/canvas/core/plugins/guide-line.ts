/*
 * Pulls dragged displays, or a single point, onto coordinates they share with their surroundings
 * and draws lines and gap widths there. Messages, selection and mode changes set which displays
 * move and which stand still; each of these changes drops the cached targets and the grip. A
 * pointer move then runs through follow, which takes back the earlier pull, clears the drawing and
 * hands over to compare, which moves the displays and draws. Points take a separate path:
 * setPointTargets prepares what pullPoint compares with. Since all measuring happens in viewport
 * coordinates, init has to run before either path.
 */
import EventEmitter from 'eventemitter3'
import { Container, Text } from 'pixi.js'
import { createHairlines, type CanvasPointerEvent } from '@/canvas/renderer'
import type { Bounds, Point } from '@/geometry'
import { getDisplaysBoundsIn, moveDisplayTo } from '../../scene/display/bounds'
import type { Display } from '../../scene/display/display'
import { MODE_EVENT } from '../constants'
import type { CanvasTransformer } from '../transformer/canvas-transformer'
import type { CanvasViewport } from '../viewport/viewport'
import {
  findAligned,
  guideSegments,
  indexOf,
  type GuideCandidate,
  type GuideIndex,
  type GuideSegment,
} from './guide-segments'
import { CANVAS_MESSAGE, CANVAS_PLUGIN_TYPE, GUIDE_LINE_MESSAGE, type BusMessage, type CanvasPlugin } from './plugin'

/**
 * NORMAL takes the moving displays from the transformer and compares edges and centres;
 * VECTOR_EDITOR uses the lists handed in, compares centres of displays, and also listens to
 * pointer events of the viewport.
 */
export const GUIDE_LINE_MODEL = { NORMAL: 'NORMAL', VECTOR_EDITOR: 'VECTOR_EDITOR' } as const
export type GuideLineModel = keyof typeof GUIDE_LINE_MODEL

/** DOWN compares while the pointer is pressed, HOVER at every move. */
export const GUIDE_LINE_TRIGGER = { DOWN: 'DOWN', HOVER: 'HOVER' } as const
export type GuideLineTrigger = keyof typeof GUIDE_LINE_TRIGGER

export interface GuideLineOptions {
  unit: string
  pixelPerUnit: number
  fractionDigits: number
  /**
   * Switches off the drawing along with the pull: when false, neither follow nor pullPoint gets as
   * far as comparing.
   */
  enableAdsorb: boolean
  alignLineColor: number
  distanceLineColor: number
  fontSize: number
  fontColor: number
}

export const GUIDE_LINE_DEFAULTS: GuideLineOptions = {
  unit: 'mm',
  pixelPerUnit: 1,
  fractionDigits: 1,
  enableAdsorb: true,
  alignLineColor: 0xff3b30,
  distanceLineColor: 0xff9500,
  fontSize: 12,
  fontColor: 0xff9500,
}

/**
 * The box gives the extent of the lines; x holds where upright lines cross it and y where flat
 * ones do.
 */
interface Target extends Bounds {
  x: number[]
  y: number[]
}

/** What upright and flat lines can go through. */
interface Targets {
  upright: GuideIndex
  flat: GuideIndex
}

/**
 * Each coordinate becomes a candidate that carries the box's extent along the line. A box from x
 * 10 to 30 and y 0 to 5, split at its edges, gives upright candidates at 10, 20 and 30, each with
 * min 0 and max 5.
 */
const toTargets = (targets: readonly Target[]): Targets => ({
  upright: indexOf(targets.flatMap(({ x, minY: min, maxY: max }) => x.map((at) => ({ at, min, max })))),
  flat: indexOf(targets.flatMap(({ y, minX: min, maxX: max }) => y.map((at) => ({ at, min, max })))),
})

/** Pixels on a screen of double density. */
const SNAP_DISTANCE = 8
const ACCURACY = 1e-3

const edges = (min: number, max: number): number[] => [min, (min + max) / 2, max]
const middle = (min: number, max: number): number[] => [(min + max) / 2]

/** Pulls what is dragged into line with what lies around it, and shows along which lines. */
export class GuideLinePlugin extends EventEmitter implements CanvasPlugin {
  readonly name = 'guideLine'
  readonly type = CANVAS_PLUGIN_TYPE
  private readonly options: GuideLineOptions
  /**
   * Takes no pointer events, so a line under the pointer can't disturb the drag. Whether it has
   * children also tells follow that the last step may have pulled.
   */
  private readonly lines = new Container({ label: 'GUIDELINE', eventMode: 'none' })
  private viewport: CanvasViewport | undefined
  private transformer: CanvasTransformer | undefined
  private model: GuideLineModel = GUIDE_LINE_MODEL.NORMAL
  /**
   * Undefined in NORMAL, where follow then neither waits for a press nor centres the box on the
   * pointer.
   */
  private trigger: GuideLineTrigger | undefined
  private isPressed = false
  /** From the pointer to the corner of what it drags. */
  private grip: Point | undefined
  /**
   * In NORMAL this list merely tells whether anything is selected; what gets measured and moved
   * comes from movable.
   */
  private moving: Display[] = []
  private others: Display[] = []
  /**
   * Replaced by a new array when messages add or remove displays, so an array passed to
   * toggleModel is not altered.
   */
  private extras: Display[] = []
  /** What doesn't move is measured once a drag. */
  private targets: Targets | undefined
  /**
   * Independent of the drag's targets: forget leaves it alone, and it holds until the next
   * setPointTargets.
   */
  private pointTargets = toTargets([])

  constructor(options: Partial<GuideLineOptions> = {}) {
    super()
    this.options = { ...GUIDE_LINE_DEFAULTS, ...options }
  }

  init(viewport: CanvasViewport, transformer: CanvasTransformer): void {
    this.viewport = viewport
    this.transformer = transformer
    viewport.addChild(this.lines)
  }

  destroy(): void {
    this.lines.destroy({ children: true })
  }

  updateConfig(options: Partial<GuideLineOptions>): void {
    // Changes the existing object in place; lines already drawn keep their look until the next
    // drawing.
    Object.assign(this.options, options)
  }

  get selected(): Display[] {
    return this.moving
  }
  set selected(displays: Display[]) {
    this.moving = displays
    this.forget()
  }

  setUnSelected(displays: Display[]): void {
    this.others = displays
    this.forget()
  }

  onMessage({ eventName, data }: BusMessage): void {
    switch (eventName) {
      case GUIDE_LINE_MESSAGE.ADD_EXTRA_COMPARE_TARGET:
        this.extras = [...this.extras, ...data]
        return this.forget()
      case GUIDE_LINE_MESSAGE.REMOVE_EXTRA_COMPARE_TARGET:
        this.extras = this.extras.filter((display) => !data.includes(display))
        return this.forget()
      case GUIDE_LINE_MESSAGE.TOGGLE_MODEL:
        return this.toggleModel(data.model, data)
      case GUIDE_LINE_MESSAGE.UPDATE_ELEMENTS:
        this.moving = data.selected ?? []
        // setUnSelected also drops the caches, which covers the change of moving just above.
        return this.setUnSelected(data.unSelected ?? [])
      case GUIDE_LINE_MESSAGE.CLEAR_LINE:
        return this.clear()
    }
  }

  /**
   * Starts the mode afresh: lines, press, lists, targets and grip of the mode before are all
   * replaced, so nothing measured there can affect the next drag. Extra elements are dropped in
   * NORMAL, and config is read in NORMAL alone.
   */
  toggleModel(
    model: GuideLineModel,
    {
      config,
      selected = [],
      unSelected = [],
      extraElements = [],
      guideLineTriggerModel = GUIDE_LINE_TRIGGER.DOWN,
    }: {
      config?: Partial<GuideLineOptions>
      selected?: Display[]
      unSelected?: Display[]
      extraElements?: Display[]
      guideLineTriggerModel?: GuideLineTrigger
    } = {},
  ): void {
    const isNormal = model === GUIDE_LINE_MODEL.NORMAL
    this.clear()
    this.isPressed = false
    this.model = model
    this.trigger = isNormal ? undefined : guideLineTriggerModel
    this.moving = [...selected]
    this.others = [...unSelected]
    this.extras = isNormal ? [] : extraElements
    this.forget()
    if (isNormal) this.updateConfig(config ?? {})
  }

  /**
   * Has to follow any change to moving, others or extras. Otherwise the next move compares with
   * stale boxes, or puts the selection where an older grip says.
   */
  private forget(): void {
    this.targets = undefined
    this.grip = undefined
  }

  // What the user does

  onTransformerSelect({ selected }: CanvasTransformer): void {
    if (this.model !== GUIDE_LINE_MODEL.NORMAL) return
    this.moving = selected
    // An empty list makes getTargets ask the transformer for what is not selected.
    this.others = []
    this.forget()
  }

  onTransformerPointerDown(): void {
    this.isPressed = true
    // Displays may have moved since the last drag, so the first comparison of this one measures
    // them again.
    this.forget()
  }

  onTransformerPointerUp(): void {
    this.isPressed = false
    this.clear()
  }

  /** Two fingers zoom: afterwards the pointer holds the selection elsewhere. */
  onViewportPointerCancel(): void {
    this.clear()
    // The targets may stay, as they are kept in viewport coordinates and the reach is worked out
    // anew from the zoom at each comparison.
    this.grip = undefined
  }

  onTransformerPointerMove(event: CanvasPointerEvent): void {
    this.follow(event)
  }

  onViewportPointerDown(): void {
    if (this.model === GUIDE_LINE_MODEL.VECTOR_EDITOR) this.onTransformerPointerDown()
  }

  onViewportPointerMove(event: CanvasPointerEvent): void {
    if (this.model === GUIDE_LINE_MODEL.VECTOR_EDITOR) this.follow(event)
  }

  onViewportPointerUp(): void {
    if (this.model === GUIDE_LINE_MODEL.VECTOR_EDITOR) this.onTransformerPointerUp()
  }

  onViewportPointerupoutside(): void {
    this.onViewportPointerUp()
  }

  onViewportScale({ scaled }: CanvasViewport): void {
    for (const child of this.lines.children) if (child instanceof Text) child.scale.set(1 / scaled)
  }

  /**
   * One step of a drag. The order matters: the box is measured first, the last pull is undone
   * while the old lines still show that there may have been one, and only then are they cleared
   * and the comparison made.
   */
  private follow(event: CanvasPointerEvent): void {
    const { viewport, trigger, moving } = this
    if (!viewport || !moving.length || (trigger === GUIDE_LINE_TRIGGER.DOWN && !this.isPressed)) return
    const box = this.movingBounds
    const pointer = event.getLocalPosition(viewport)
    // Puts the box's centre under the pointer: a box 40 wide and 20 high gets the grip (-20, -10).
    if (trigger === GUIDE_LINE_TRIGGER.HOVER) this.grip = { x: (box.minX - box.maxX) / 2, y: (box.minY - box.maxY) / 2 }
    // The first move only records the grip. With the box at 100 and the pointer at 130 it is -30;
    // if the pointer is later at 135 and a pull has left the box at 108, the correction is 135 -
    // 30 - 108 = -3.
    if (!this.grip) this.grip = { x: box.minX - pointer.x, y: box.minY - pointer.y }
    // Takes the last pull back, so that the user can get away from a line.
    else if (this.lines.children.length)
      this.moveBy(pointer.x + this.grip.x - box.minX, pointer.y + this.grip.y - box.minY)
    this.clear()
    if (this.options.enableAdsorb) this.compare(true)
  }

  // Comparing

  /** What the pointer really moves. */
  private get movable(): Display[] {
    if (this.model === GUIDE_LINE_MODEL.NORMAL) return this.transformer!.filterTransformDisplays()
    return this.moving
  }

  private get movingBounds(): Bounds {
    return getDisplaysBoundsIn(this.movable, this.viewport)
  }

  private moveBy(x: number, y: number): void {
    if (!x && !y) return
    const { viewport } = this
    // The transformer is given the way in screen pixels: at a zoom of 2, a pull of 3 is passed on
    // as 6.
    if (this.model === GUIDE_LINE_MODEL.NORMAL)
      return this.transformer!.translateGroup({ x: x * viewport!.scaled, y: y * viewport!.scaled })
    for (const display of this.moving) {
      // Position is read and set relative to the viewport, so displays with different parents
      // shift by the same way.
      const { x: left, y: top } = display.getPointToRelativeElement(viewport!)
      moveDisplayTo(display, { x: left + x, y: top + y }, viewport!)
    }
  }

  private getTargets(): Targets {
    if (this.targets) return this.targets
    const { viewport, transformer, model, extras } = this
    const isNormal = model === GUIDE_LINE_MODEL.NORMAL
    // A list set from outside wins over the transformer's, but in NORMAL an empty one counts as
    // not set.
    const others = isNormal && !this.others.length ? transformer!.unSelected : this.others
    const measured = [
      ...this.measure(others, isNormal ? edges : middle),
      ...this.measure([...extras, ...viewport!.guides], edges),
    ]
    return (this.targets = toTargets([...measured, this.bed]))
  }

  private measure(displays: readonly Display[], split: typeof edges): Target[] {
    // Hidden displays would give lines towards nothing visible, and destroyed ones may still be in
    // a list.
    return displays
      .filter(({ visible, destroyed }) => visible && !destroyed)
      .map((display) => {
        const bounds = getDisplaysBoundsIn([display], this.viewport)
        return { ...bounds, x: split(bounds.minX, bounds.maxX), y: split(bounds.minY, bounds.maxY) }
      })
  }

  /**
   * The bed offers its two centre lines and not its edges.
   */
  private get bed(): Target {
    const { worldWidth: maxX, worldHeight: maxY } = this.viewport!
    return { minX: 0, minY: 0, maxX, maxY, x: [maxX / 2], y: [maxY / 2] }
  }

  /**
   * Runs at most twice a step: after a pull it calls itself with mayPull false, so that lines are
   * drawn for the box where it now lies and no second pull can follow.
   */
  private compare(mayPull: boolean): void {
    const box = this.movingBounds
    // One infinite or NaN side makes the whole sum non-finite, so a box without real extent is
    // neither moved nor drawn.
    if (!Number.isFinite(box.minX + box.minY + box.maxX + box.maxY)) return
    const split = this.model === GUIDE_LINE_MODEL.NORMAL ? edges : middle
    const found = this.findLines(
      { ...box, x: split(box.minX, box.maxX), y: split(box.minY, box.maxY) },
      this.getTargets(),
    )
    const { pull } = found
    if (mayPull && (pull.x || pull.y)) {
      this.moveBy(pull.x, pull.y)
      this.tellPosition()
      return this.compare(false)
    }
    this.drawLines(found, box)
  }

  /** The lines on which something lies, and the way to the nearest ones. */
  private findLines({ x, y }: Pick<Target, 'x' | 'y'>, targets: Targets) {
    // Dividing by the zoom keeps the reach constant on the screen: with a pixel ratio of 2 it is 8
    // units at zoom 1 and 2 units at zoom 4.
    const reach = (SNAP_DISTANCE * (window.devicePixelRatio / 2)) / this.viewport!.scaled
    const upright = findAligned(x, targets.upright, reach, ACCURACY)
    const flat = findAligned(y, targets.flat, reach, ACCURACY)
    return { pull: { x: upright.pull, y: flat.pull }, upright: upright.aligned, flat: flat.aligned }
  }

  private tellPosition(): void {
    const { minX, minY, maxX, maxY } = this.movingBounds
    // Reports the centre of the box, not its corner, after the pull has been applied.
    const attrs = { x: (minX + maxX) / 2, y: (minY + maxY) / 2 }
    this.emit(CANVAS_MESSAGE.MESSAGE_TO_PLUGIN, { eventName: MODE_EVENT.SELECT_ATTR_CHANGED, data: { attrs } })
  }

  // Points that are no displays, such as the nodes of a path

  /** What the points are compared with from now on. */
  setPointTargets(points: readonly Point[], displays: readonly Display[]): void {
    const atPoint = ({ x, y }: Point): Target => ({ minX: x, minY: y, maxX: x, maxY: y, x: [x], y: [y] })
    // The displays and the bed are measured here once; if they change, this has to be called
    // again.
    this.pointTargets = toTargets([...points.map(atPoint), ...this.measure(displays, edges), this.bed])
  }

  /** Where a point lies once it is pulled into line. */
  pullPoint({ x, y }: Point): Point {
    this.clear()
    if (!this.options.enableAdsorb) return { x, y }
    const { pull } = this.findLines({ x: [x], y: [y] }, this.pointTargets)
    const at = { x: x + pull.x, y: y + pull.y }
    const box = { minX: at.x, minY: at.y, maxX: at.x, maxY: at.y }
    // Searches again from the pulled place, since the lines must be those the point lies on now.
    // The box has no size, so lines start at the point itself.
    this.drawLines(this.findLines({ x: [at.x], y: [at.y] }, this.pointTargets), box)
    return at
  }

  // Drawing

  private drawLines({ upright, flat }: Record<'upright' | 'flat', GuideCandidate[]>, box: Bounds): void {
    this.draw(guideSegments(upright, box.minY, box.maxY), true)
    this.draw(guideSegments(flat, box.minX, box.maxX), false)
  }

  private clear(): void {
    // Children are detached before they are destroyed, which leaves the container empty and
    // usable.
    for (const child of this.lines.removeChildren()) child.destroy({ children: true })
  }

  private draw(segments: readonly GuideSegment[], isUpright: boolean): void {
    const { alignLineColor, distanceLineColor } = this.options
    // Each colour gets one object with all its contours; tint applies to the whole object, so the
    // two kinds can't share one.
    for (const isDistance of [false, true]) {
      const contours = segments
        .filter((segment) => !!segment.isDistance === isDistance)
        .map(({ at, from, to }) => (isUpright ? [at, from, at, to] : [from, at, to, at]))
      if (!contours.length) continue
      const lines = createHairlines(contours, { minX: 0, minY: 0, maxX: 0, maxY: 0 })
      lines.tint = isDistance ? distanceLineColor : alignLineColor
      this.lines.addChild(lines)
    }
    for (const segment of segments) if (segment.isDistance) this.label(segment, isUpright)
  }

  private label({ at, from, to }: GuideSegment, isUpright: boolean): void {
    const { pixelPerUnit, fractionDigits, unit, fontSize, fontColor: fill } = this.options
    const half = (from + to) / 2
    // A gap from 10 to 35 at 2 pixels per unit and one digit reads "12.5 mm". The anchor puts the
    // text left of an upright line and above a flat one, at the middle of the gap.
    const label = new Text({
      text: `${(Math.abs(to - from) / pixelPerUnit).toFixed(fractionDigits)} ${unit}`,
      style: { fontSize, fill },
      resolution: 2,
      anchor: isUpright ? { x: 1, y: 0.5 } : { x: 0.5, y: 1 },
    })
    label.scale.set(1 / this.viewport!.scaled)
    label.position.set(isUpright ? at : half, isUpright ? half : at)
    this.lines.addChild(label)
  }
}
