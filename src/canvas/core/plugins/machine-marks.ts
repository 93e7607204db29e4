/*
 * Keeps the shapes, signs and axes on the canvas in step with a list of marks. showMarks registers
 * the plugin when there is first something to show and passes it the whole list each time; the
 * plugin then compares keys, reuses matching views, draws new ones and destroys the rest. Views
 * hide the differences between the kinds, so zoom, resize and teardown simply run over the map.
 * Marks flagged as guides also enter the viewport's guides, from which the guide line plugin takes
 * targets.
 */
import type { Container } from 'pixi.js'
import type { AxisMark, CanvasMark, ShapeMark, SignMark } from '@/common/canvas-marks'
import { DEVICE_CANVAS_PLUGIN_TYPE } from '@/common/enums'
import { getCurrentUnitConfig, transformNumber } from '@/common/units'
import { PathData } from '@/geometry'
import { DrawingDisplay } from '../../scene/display/drawing'
import type { Display } from '../../scene/display/display'
import type { CanvasParts } from '../parts'
import { CentralAxis } from '../viewport/central-axis'
import { drawLabel, drawSign } from '../viewport/sign'
import type { CanvasViewport } from '../viewport/viewport'
import type { CanvasPlugin } from './plugin'

/**
 * What the plugin needs to know of a drawn mark. Signs supply scaleTo, axes supply resize and
 * moveTo, and callers skip what a view lacks.
 */
interface View {
  destroy(): void
  /** Signs keep their size on the screen. */
  scaleTo?(scale: number): void
  resize?(width: number, height: number): void
  moveTo?(position: number): void
}

/** Shows what a machine shows besides the design. Its axis may be dragged. */
export function showMarks(
  { app, viewport, modes, plugins }: Pick<CanvasParts, 'app' | 'viewport' | 'modes' | 'plugins'>,
  marks: readonly CanvasMark[],
  onAxisMove: (position: number) => void,
): void {
  // An empty list creates no plugin, but still reaches an existing one, which then removes all its
  // views.
  let plugin = plugins.list.find((each) => each instanceof MachineMarks)
  if (!plugin && marks.length) {
    plugin = new MachineMarks(app.stage, viewport, modes)
    plugins.register(plugin)
  }
  plugin?.show(marks, onAxisMove)
}

/** A dragged axis stays the same one. */
const keyOf = (mark: CanvasMark) => JSON.stringify(mark.kind === 'axis' ? { ...mark, position: 0 } : mark)

/** Marks that the machine shows on the canvas besides the design. */
class MachineMarks implements CanvasPlugin {
  readonly name = 'machine-marks'
  readonly type = DEVICE_CANVAS_PLUGIN_TYPE
  /**
   * Keyed by the mark's content, apart from an axis's position. A change of colour, say, gives
   * another key and so a new view, while an axis going from 12 to 40 keeps its own.
   */
  private views = new Map<string, View>()

  constructor(
    private readonly stage: Container,
    private readonly viewport: CanvasViewport,
    private readonly modes: CanvasParts['modes'],
  ) {}

  /** Shows these marks and no others. What is there already stays, also under the finger that drags it. */
  show(marks: readonly CanvasMark[], onAxisMove: (position: number) => void): void {
    const before = this.views
    this.views = new Map()
    for (const mark of marks) {
      const key = keyOf(mark)
      // Marks with equal keys are shown once. Two axes that differ in position alone count as
      // equal, and the first one wins.
      if (this.views.has(key)) continue
      // The callback is handed over when an axis is drawn; a reused view keeps the one it got
      // then.
      const view = before.get(key) ?? this.draw(mark, onAxisMove)
      // Whatever remains in before at the end is no longer wanted and gets destroyed, so a reused
      // view must be taken out.
      before.delete(key)
      // A reused axis may stand elsewhere, because its key ignores the position.
      if (mark.kind === 'axis') view.moveTo!(mark.position)
      this.views.set(key, view)
    }
    for (const view of before.values()) view.destroy()
  }

  private draw(mark: CanvasMark, onAxisMove: (position: number) => void): View {
    if (mark.kind === 'shape') return this.drawShape(mark)
    if (mark.kind === 'sign') return this.placeSign(mark)
    return this.layAxis(mark, onAxisMove)
  }

  private drawShape({ path, color, alpha = 1, isOutline, isBelow, isGuide }: ShapeMark): View {
    const shape = new DrawingDisplay()
    shape.eventMode = 'none'
    if (isOutline) shape.lineStyle({ width: 1, color, alpha, native: true })
    else shape.beginFill(color, alpha)
    shape.drawPath(new PathData().addString(path))
    this.viewport.addToContainer(shape, isBelow ? 'bgLayer' : '')
    return isGuide ? this.guideBy(shape) : shape
  }

  /**
   * Ties the guide entry to the display's life: it leaves the set before it is destroyed, so the
   * set doesn't hold on to a dead display.
   */
  private guideBy(display: Display): View {
    const { guides } = this.viewport
    guides.add(display)
    return {
      destroy() {
        guides.delete(display)
        display.destroy()
      },
    }
  }

  private placeSign(mark: SignMark): View {
    const sign = drawSign(mark)
    // The scale the sign was drawn with is the base for all later ones. Drawn at 0.5, it gets 0.25
    // at zoom 2; starting from the current scale instead would add up the zooms.
    const { x: size } = sign.scale
    sign.eventMode = 'none'
    sign.position.set(mark.x, mark.y)
    // As a child of the sign, the label is scaled and destroyed with it.
    if (mark.tellsPlace) sign.addChild(this.labelPlace(mark))
    const scaleTo = (scale: number) => sign.scale.set(size / scale)
    scaleTo(this.viewport.scaled)
    this.viewport.addChild(sign)
    // The snapping target is a separate point at the mark's place, so the sign's own size and
    // label play no part. It isn't a child of the sign and needs its own destroy.
    const middle = mark.isGuide && this.guideBy(this.placePoint(mark))
    const destroy = () => {
      if (middle) middle.destroy()
      sign.destroy({ children: true })
    }
    return { destroy, scaleTo }
  }

  private labelPlace({ x, y }: SignMark): Container {
    const [left, top] = [x, y].map((value) => transformNumber(value, getCurrentUnitConfig()))
    // The label stays on the bed.
    return drawLabel(`X:${left} Y:${top}`, x < this.viewport.worldWidth / 2 ? 'left' : 'right')
  }

  /** A point to which others snap, which is not seen. */
  private placePoint({ x, y }: SignMark): Display {
    const point = new DrawingDisplay()
    point.position.set(x, y)
    this.viewport.addToContainer(point, '')
    return point
  }

  private layAxis(mark: AxisMark, onMove: (position: number) => void): View {
    // The axis line sits on the stage beside the viewport, not inside it, and getChildIndex needs
    // the viewport to be a direct child of that stage.
    const { stage, viewport, modes } = this
    // Who edits the points of a path there, or answers where something is, doesn't mean the axis.
    const isFree = () => !modes.curSubEditMode && !viewport.isAsking
    const axis = new CentralAxis(viewport, mark, onMove, isFree)
    // Below the handles of what is selected.
    stage.addChildAt(axis.line, stage.getChildIndex(viewport) + 1)
    // Gives the new axis the current screen size at once, as resize is otherwise called only when
    // the size changes.
    axis.resize(viewport.screenWidth, viewport.screenHeight)
    return {
      destroy: () => axis.destroy(),
      resize: (width, height) => axis.resize(width, height),
      moveTo: (position) => {
        axis.position = position
      },
    }
  }

  onViewportScale({ scaled }: CanvasViewport): void {
    for (const view of this.views.values()) view.scaleTo?.(scaled)
  }

  resize(width: number, height: number): void {
    for (const view of this.views.values()) view.resize?.(width, height)
  }

  destroy(): void {
    for (const view of this.views.values()) view.destroy()
    // Emptied so that a later call finds no destroyed views.
    this.views.clear()
  }
}
