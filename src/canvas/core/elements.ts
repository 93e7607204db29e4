/*
 * Searches the displays of a layer by id, visibility, lock and position, and holds the group and
 * layer records. Listeners on the display layer number its children as they are added and drop the
 * cached page list whenever one comes or goes. The next search builds that list again, sorted by
 * those numbers, so results do not depend on how the children are currently stacked.
 */
import type { Container } from 'pixi.js'
import type { Rect } from '@/geometry'
import type { Display } from '../scene/display/display'
import { getInteractiveElements } from '../scene/display/tree'
import { MultiValueMap } from '../scene/util/multi-value-map'
import { displaysBoundsIn } from './transformer/oriented-rect'
import type { CanvasViewport } from './viewport/viewport'
import type { GroupMap, LayerMap } from './z-order'

export interface ElementQuery {
  scope?: string
  excludeOutSide?: boolean
  outSideRange?: Partial<Rect>
  excludeHidden?: boolean
  excludeLock?: boolean
  ids?: readonly string[]
  excludeIds?: readonly string[]
}

const elementsOf = (container: Container) => getInteractiveElements(container) as Display[]

/** Finds what the page holds, and keeps the records of its groups and layers. */
export class CanvasElements {
  groups: GroupMap = {}
  layers: LayerMap = {}
  /** Names that the user gave; they outlive their layers. */
  layerNames: Record<string, string> = {}
  /** Sorting mixes the children: this is the order in which they came. */
  private readonly arrivals = new WeakMap<Container, number>()
  /**
   * Counts up and is never reset, so a child that is removed and added again moves to the end. The
   * first number is 1, which leaves 0 for nodes without a record.
   */
  private arrivalCount = 0
  private onPage: Display[] | undefined

  constructor(
    private readonly viewport: CanvasViewport,
    /** Elements are met by their outlines and not by their boxes. */
    public isPrecise: boolean,
  ) {
    const { displayLayer } = viewport
    displayLayer.on('childAdded', (child) => {
      this.arrivals.set(child, ++this.arrivalCount)
      this.onPage = undefined
    })
    displayLayer.on('childRemoved', () => {
      this.onPage = undefined
    })
  }

  /** The elements of the page in the order in which they came. */
  find(query: ElementQuery = {}): Display[] {
    const { displayLayer } = this.viewport
    const container = this.viewport.getContainer(query.scope)
    if (!container.visible) return []
    const all = container === displayLayer ? this.pageElements : elementsOf(container)
    const { excludeOutSide, outSideRange, excludeHidden, excludeLock, ids, excludeIds } = query
    // Returns a copy, since callers may sort the result and the cached list must keep its order.
    if (!excludeOutSide && !excludeHidden && !excludeLock && !ids && !excludeIds) return [...all]
    // A display must pass every condition that is set. An empty ids list therefore finds nothing,
    // while an empty excludeIds leaves nothing out.
    return all.filter(
      (display) =>
        (!ids || ids.includes(display.id)) &&
        !excludeIds?.includes(display.id) &&
        !(excludeHidden && !display.visible) &&
        !(excludeLock && !display.enableTransform) &&
        !(excludeOutSide && this.isOutside(display, outSideRange)),
    )
  }

  /**
   * Unlike find, this also searches layers that are hidden, and it bypasses the cached list.
   */
  findIn(
    ids: readonly string[],
    containers: readonly Container[] = [this.viewport.displayLayer, this.viewport.tempLayer],
  ): MultiValueMap<string, Display> {
    const found = containers.flatMap(elementsOf).filter(({ id }) => ids.includes(id))
    return new MultiValueMap(found, ({ id }) => id)
  }

  /** All displays, with what a tool has laid over the page. */
  get present(): Display[] {
    return [...this.find(), ...this.find({ scope: 'tempLayer' })]
  }

  /**
   * Starts from 0, so an empty page, or one with only negative z-orders, gives 0.
   */
  get topZOrder(): number {
    return this.find().reduce((max, { zOrder }) => Math.max(max, zOrder), 0)
  }

  private get pageElements(): Display[] {
    const { displayLayer } = this.viewport
    // Elements inside the same child of the layer share one number; the stable sort leaves them in
    // the order of the tree.
    this.onPage ??= elementsOf(displayLayer).sort((a, b) => this.arrivalOf(a) - this.arrivalOf(b))
    return this.onPage
  }

  private arrivalOf(display: Container): number {
    // Only direct children of the layer are numbered, so a nested display climbs to the ancestor
    // that is one.
    let node = display
    while (node.parent && node.parent !== this.viewport.displayLayer) node = node.parent
    return this.arrivals.get(node) ?? 0
  }

  private isOutside(display: Display, range: Partial<Rect> = {}, tolerance = 0.001): boolean {
    const { x = 0, y = 0, width = this.viewport.worldWidth, height = this.viewport.worldHeight } = range
    const { minX, minY, maxX, maxY } = displaysBoundsIn(this.viewport, [display])
    // Only a display wholly beyond one edge is outside; one that overlaps the range counts as
    // inside. The tolerance absorbs rounding: with x 0 and width 100, a left edge at 100.0005 is
    // still inside, one at 100.002 is not.
    return maxX < x - tolerance || maxY < y - tolerance || minX > x + width + tolerance || minY > y + height + tolerance
  }
}
