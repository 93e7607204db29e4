/*
 * Draws the edited path in world coordinates: its lines, the highlight of one segment, and marks
 * for nodes and handles. show takes a whole state but reuses the lines of contours that are still
 * the same objects, and the marks that are already there; pointOut touches the highlight alone.
 * Marks are scaled against the zoom, so show has to run again when the zoom changes.
 */
import { Container, Graphics, GraphicsContext } from 'pixi.js'
import { createHairlines, type ShapeView } from '@/canvas/renderer'
import { segmentCommand, PathData, type Point } from '@/geometry'
import { EDIT_POINT_COLOR } from '../../scene/display/edit-points'
import { DRAW_TOLERANCE } from '../../scene/display/drawing'
import { findNode, toPath, type Contour } from './nodes'
import { shownHandles, type Hit, type VectorState } from './vector-state'

/** Sizes in pixels. */
const NODE_RADIUS = 5
const HANDLE_SIZE = 8
const CUT_COLOR = 0x00cfcf
const HIGHLIGHT_COLOR = 0x2dff00

/**
 * Drawn around the origin, so a mark's position is its centre and scaling doesn't shift it.
 */
const drawNode = (isFilled: boolean) =>
  new GraphicsContext()
    .circle(0, 0, NODE_RADIUS)
    .fill(isFilled ? EDIT_POINT_COLOR.Point : EDIT_POINT_COLOR.Hollow)
    .stroke({ width: 2, alignment: 1, color: EDIT_POINT_COLOR.Point })
const drawHandle = (isFilled: boolean) =>
  new GraphicsContext()
    .rect(-HANDLE_SIZE / 2, -HANDLE_SIZE / 2, HANDLE_SIZE, HANDLE_SIZE)
    .fill(isFilled ? EDIT_POINT_COLOR.ControlPoint : EDIT_POINT_COLOR.Hollow)
    .stroke({ width: 2, alignment: 1, color: EDIT_POINT_COLOR.ControlPoint })

/** Equal marks, as large on the screen at any zoom. */
class Marks extends Container<Graphics> {
  constructor(private readonly look: GraphicsContext) {
    super()
  }

  /**
   * Fits the marks to the points by index: of 5 marks and 3 points, the first 3 are moved and the
   * last 2 destroyed.
   */
  show(points: readonly Point[], zoom: number): void {
    points.forEach(({ x, y }, i) => {
      const mark = this.children[i] ?? this.addChild(new Graphics(this.look))
      mark.position.set(x, y)
      // Undoes the zoom of the world: at zoom 4 a mark is drawn at a quarter of its size.
      mark.scale.set(1 / zoom)
    })
    // slice makes a copy, which matters because a destroyed mark leaves the children during the
    // loop.
    for (const mark of this.children.slice(points.length)) mark.destroy()
  }

  override destroy(): void {
    // Thousands of marks listen to their look; each would search them all to take leave.
    this.look.removeAllListeners('update')
    this.look.removeAllListeners('unload')
    super.destroy({ children: true })
    // Marks don't destroy a look that was handed to them, so it is freed here, after the last mark
    // that draws with it.
    this.look.destroy()
  }
}

/** The path that is edited, with its nodes and handles. It lies in the world and is not touched itself. */
export class VectorView extends Container {
  private readonly lines = new Container()
  /**
   * Keyed by the contour object itself: an edited contour must be a new object, or its old line
   * stays on the screen.
   */
  private readonly shapes = new Map<Contour, ShapeView>()
  private readonly highlight = new Graphics()
  private readonly handleLines = new Graphics()
  private readonly handles = new Marks(drawHandle(false))
  private readonly pickedHandles = new Marks(drawHandle(true))
  private readonly nodes = new Marks(drawNode(false))
  private readonly pickedNodes = new Marks(drawNode(true))

  constructor(private readonly color: string) {
    super({ label: 'vectorEditor', eventMode: 'none' })
    this.addChild(this.lines, this.highlight, this.handleLines)
    // Added after the lines, so marks lie above them, and nodes above handles.
    this.addChild(this.handles, this.pickedHandles, this.nodes, this.pickedNodes)
  }

  show(state: VectorState, zoom: number): void {
    const { contours, selected, slot } = state
    this.showLines(contours)
    // While a handle is picked, it is drawn filled and its node hollow, like one that isn't
    // selected.
    const isSelected = new Set(slot === undefined ? selected : [])
    const nodes = contours.flatMap((contour) => contour.nodes)
    const positions = (isPicked: boolean) =>
      nodes.filter(({ id }) => isSelected.has(id) === isPicked).map(({ position }) => position)
    this.nodes.show(positions(false), zoom)
    this.pickedNodes.show(positions(true), zoom)

    const handles = shownHandles(state)
    // Without a slot no handle matches, since shown handles have slot 0 or 1.
    const isPicked = (handle: (typeof handles)[number]) => handle.slot === slot && handle.id === selected[0]
    const places = (picked: boolean) => handles.filter((handle) => isPicked(handle) === picked).map(({ at }) => at)
    this.handles.show(places(false), zoom)
    this.pickedHandles.show(places(true), zoom)
    this.handleLines.clear()
    // Gathers the lines of all handles, which are then drawn with a single stroke.
    for (const { at, anchor } of handles) this.handleLines.moveTo(anchor.x, anchor.y).lineTo(at.x, at.y)
    if (handles.length) this.handleLines.stroke({ pixelLine: true, color: EDIT_POINT_COLOR.ControlPoint })
  }

  /** Draws those lines anew that have changed. */
  private showLines(contours: readonly Contour[]): void {
    const left = new Set(contours)
    // A Map allows entries to be deleted while it is walked through; none of the others is
    // skipped.
    for (const [contour, shape] of this.shapes) {
      if (left.has(contour)) continue
      shape.destroy()
      this.shapes.delete(contour)
    }
    for (const contour of contours) {
      if (this.shapes.has(contour)) continue
      const lines = toPath([contour]).getContours({ tolerance: DRAW_TOLERANCE })
      const shape = createHairlines(lines, { minX: 0, minY: 0, maxX: 0, maxY: 0 })
      shape.tint = this.color
      this.shapes.set(contour, this.lines.addChild(shape))
    }
  }

  /** Marks the segment that a press would split or cut. */
  pointOut(hit: Hit | undefined, { contours }: VectorState, zoom: number, isCutting: boolean): void {
    // Cleared before anything is checked, so a hit on a node or on nothing takes the old highlight
    // away.
    this.highlight.clear()
    // The hit names the node at which the segment arrives, so the segment is drawn from the node
    // before. If the outline has no such node or nothing before it, nothing is marked.
    const place = hit?.kind === 'segment' ? findNode(contours, hit.id) : undefined
    if (hit?.kind !== 'segment' || !place?.prev) return
    const { x, y } = place.prev.position
    const path = PathData.fromCommands([{ type: 'M', values: [x, y] }, segmentCommand(place.prev, place.node)])
    const color = isCutting ? CUT_COLOR : HIGHLIGHT_COLOR
    for (const contour of path.getContours({ tolerance: DRAW_TOLERANCE }))
      this.highlight.poly(contour, false).stroke({ color, width: 2 / zoom })
    // The dot shows the place on the segment, 5 pixels in radius, or 2.5 in the world at zoom 2;
    // cutting shows the coloured segment alone.
    if (!isCutting) this.highlight.circle(hit.at.x, hit.at.y, NODE_RADIUS / zoom).fill(EDIT_POINT_COLOR.Point)
  }

  override destroy(): void {
    // Reaches the marks as children, and their own destroy then frees the looks.
    super.destroy({ children: true })
  }
}
