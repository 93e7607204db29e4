/*
 * Turns records or drawn shapes into displays of the page, finds and removes them, and decides
 * which one a pointer meets. New displays are first given their settings and layer, then added to
 * the viewport, then numbered in z-order, and after that announced and selected. Removal reads
 * records and history data before it destroys anything. Picking narrows the candidates by their
 * boxes and then measures the distance to their outlines. Most queries go back to the viewport's
 * interactive elements, or to the narrower scope that the current tool sets.
 */
import type { Container } from 'pixi.js'
import { newId } from '@/common/ids'
import {
  distanceToRect,
  getMatrixRelativeTo,
  invertMatrix,
  mapFlatPoints,
  mapPoint,
  minDistanceToDisplay,
  pointInOrOnPolygon,
  type Point,
} from '@/geometry'
import { worldMatrix, type CanvasPointerEvent } from '@/canvas/renderer'
import { GlobalCanvasConfig } from '../scene/config'
import type { Display } from '../scene/display/display'
import { regroupDisplays } from '../scene/display/groups'
import { destroyWithEmptyAncestors, getInteractiveElements } from '../scene/display/tree'
import { DISPLAY_TYPE, isGroupTag, type DisplayJSON, type DisplayJSONOptions } from '../scene/display/types'
import { createDisplay } from '../scene/json/factory'
import { moveDisplayTo } from '../scene/display/bounds'
import { MultiValueMap } from '../scene/util/multi-value-map'
import { CANVAS_EVENT, CONTAINER_TYPE, type ContainerType } from './constants'
import { CanvasLayers } from './layers'
import type { ElementQuery } from './viewport/viewport'
import { byZOrder, renumber } from './z-order'

/** Which displays of the page are meant. */
export type DisplayQuery = 'all' | 'selected' | readonly (string | Display)[]

/**
 * Left out, autoSelected counts as true and the others as false. ignoreBeforeHook also skips the
 * beforeActions, since they run inside that hook.
 */
export interface AddToLayerOptions {
  autoSelected?: boolean
  ignoreUpdateZOrder?: boolean
  ignoreBeforeHook?: boolean
  beforeActions?: BeforeAction[]
}
/**
 * With args the action runs once with exactly these, even if the list is empty; without args it
 * runs once for each display and gets it as its argument.
 */
export interface BeforeAction {
  action: (...args: any[]) => void
  args?: unknown[]
}

/** A finger is this wide, in pixels; a line is hit within a quarter of it. */
const TOUCH = 5
/**
 * Stands for "not hit". The picking methods accept distances below it, so a bitmap whose hit test
 * fails drops out.
 */
const FAR = Number.MAX_SAFE_INTEGER
/** Millimetres. What is farther away or larger was never drawn: its record is damaged, and no picture of it can be made. */
const FARTHEST = 1e6

/**
 * The limit itself still passes. NaN and infinite values fail, because their comparison is false,
 * and a single bad value of the four is enough.
 */
const isPlaced = ({ x, y, width, height }: Display) =>
  [x, y, width, height].every((length) => Math.abs(length) <= FARTHEST)

type Element = Display & {
  isFill?: boolean
  enableFill?: boolean
  hitTest?(point: Point): boolean
  containsPoint?(point: Point): boolean
  addHitArea?(): void
}

/** Finds, makes, adds and removes displays. */
export class CanvasDisplays extends CanvasLayers {
  // Finding

  getInteractiveElements(query?: ElementQuery): Display[] {
    return this.viewport.getInteractiveElements(query)
  }

  /** What can be selected now: a tool may have the canvas for itself. */
  getSelectionActiveTargets(query?: ElementQuery): Display[] {
    // A list of displays as scope is the whole answer, and the query is not applied to it. A
    // string replaces the scope of the query, and without one the query goes on as it is. The list
    // is copied, because callers sort and reverse the result in place.
    const scope = this.modeManager.curSubEditMode?.selectScope
    if (Array.isArray(scope)) return [...(scope as Display[])]
    return this.getInteractiveElements({ ...query, ...(typeof scope === 'string' && { scope }) })
  }

  getViewportDisplayObjects(query: DisplayQuery = 'all'): Display[] {
    if (query === 'all') return this.getInteractiveElements()
    // A copy, because removal changes the selection while the caller still walks through this
    // list.
    if (query === 'selected') return [...this.selected]
    if (!query?.length) return []
    // A list of displays alone comes back as the same array, without a look at whether they are on
    // the page; addDisplaysToLayer and removeElements pass such lists.
    if (query.every((item) => typeof item !== 'string')) return query as Display[]
    const wanted = new Set(query)
    // As soon as an id is among the items the page is searched: the result has the page's order
    // and not that of the query, and unknown ids are left out.
    return this.getInteractiveElements().filter((display) => wanted.has(display.id) || wanted.has(display))
  }

  /**
   * Looks into the display layer and the temporary one by default. The same id may occur in both,
   * hence a map with several values for a key.
   */
  queryInteractiveDisplayObjects(
    ids: readonly string[],
    containers: readonly Container[] = [this.viewport.displayLayer, this.viewport.tempLayer],
  ): MultiValueMap<string, Display> {
    const found = containers
      .flatMap((container) => getInteractiveElements(container) as Display[])
      .filter(({ id }) => ids.includes(id))
    return new MultiValueMap(found, ({ id }) => id)
  }

  /**
   * By default the members are sought among what can be selected now, so a tool with its own scope
   * may see just a part of a group.
   */
  getElementsByGroupTag(tag: string, targets = this.getSelectionActiveTargets()): Display[] {
    return targets.filter(({ groupTag }) => groupTag === tag)
  }

  /** A display with its group. */
  findSameGroupElements(display: Display, byTag?: Map<string, Display[]>): Display[] {
    if (!isGroupTag(display.groupTag)) return [display]
    // The map spares a search through the page when this is called for many displays. If no member
    // is found, the display stands for itself.
    const members = byTag?.get(display.groupTag) ?? this.getElementsByGroupTag(display.groupTag)
    return members.length ? members : [display]
  }

  getPointByViewport(event: CanvasPointerEvent): Point {
    return event.getLocalPosition(this.viewport)
  }

  // Records

  getDisplayJSON(display: Display, options?: DisplayJSONOptions): DisplayJSON {
    return display.toJSON(this.viewport, options)
  }

  getMultiDisplayJSON(query?: DisplayQuery, options?: DisplayJSONOptions): DisplayJSON[] {
    return this.getViewportDisplayObjects(query).map((display) => this.getDisplayJSON(display, options))
  }

  exportSelectedJSON(options?: DisplayJSONOptions): DisplayJSON[] {
    return this.getMultiDisplayJSON('selected', options)
  }

  // Adding

  /** Makes a display one of this page: its layer, its colours, its place for taps. */
  private commonActionToDisplay(display: Element): void {
    // Pixi sends pointer events to a display with this mode.
    display.eventMode = 'static'
    const { displayConfig } = this.configManager
    const isBitmap = display.type === DISPLAY_TYPE.BITMAP
    const layerTag = display.layerTag ?? displayConfig.layerTag
    // Takes out what belongs to the page and not to a single display; the rest is handed to
    // parseJSON as settings.
    const {
      enableShowFill = true,
      updateCanvasDisplay: _only,
      groupData: _groups,
      originLayerData: _layers,
      ...config
    } = displayConfig
    // The fields after the spread win over the settings: visibility, layer and layer colour of the
    // display itself are kept if it has them. It shows a fill if it has one and the settings do
    // not forbid it.
    display.parseJSON({
      ...config,
      visible: display.visible,
      isFill: enableShowFill && !!display.isFill,
      ...(!isBitmap && { enableFill: GlobalCanvasConfig.getInstance().enableFill }),
      layerColor: display.layerColor ?? displayConfig.layerColor,
      layerTag,
    } as never)
  }

  beforeAddToDisplayLayer(displays: Display | readonly Display[], actions: BeforeAction[] = []): void {
    const list = [displays].flat() as Display[]
    // Must be asked before the loop below, which gives a layer to displays that have none.
    const isNew = list.some(({ layerTag }) => !layerTag)
    for (const display of list) this.commonActionToDisplay(display)
    this.ensureLayers(list)
    // A display without a layer lands on the current one, which is shown, so that the newcomer
    // does not vanish on a hidden layer.
    if (isNew) this.showLayer(this.configManager.displayConfig.layerTag)
    for (const { action, args } of actions) {
      if (args) action(...args)
      else for (const display of list) action(display)
    }
  }

  /** One after the other joins the page; the listeners hear of all at once. */
  addDisplaysToLayer(displays: readonly Display[], options: AddToLayerOptions = {}): void {
    // An empty list changes nothing: no event is sent, and the selection stays.
    if (!displays.length) return
    if (!options.ignoreBeforeHook) this.beforeAddToDisplayLayer(displays, options.beforeActions)
    for (const display of displays) this.viewport.addToLayer(display)
    // Comes before the event, so that the records sent with it already carry their final z-order.
    if (!options.ignoreUpdateZOrder) this.placeNewDisplays(displays)
    this.emit(CANVAS_EVENT.NEW_DISPLAYS_ADDED, this.getMultiDisplayJSON(displays, { texture: true }))
    // The selection changes after the event, so listeners of the event still find the former one.
    if (options.autoSelected ?? true) this.transformer.selected = [...displays]
  }

  addToDisplayLayer(display: Display, options?: AddToLayerOptions): void {
    this.addDisplaysToLayer([display], options)
  }

  /**
   * What is new lies on top of the page. What had a place elsewhere comes right above the selection, and joins the
   * group that is open there.
   */
  private placeNewDisplays(displays: readonly Display[]): void {
    const isNew = new Set(displays)
    // The newcomers are already in the viewport at this point and are taken out, to be put in at
    // their proper places.
    const order = this.getInteractiveElements()
      .filter((display) => !isNew.has(display))
      .sort(byZOrder)
    const placed = displays.filter(({ zOrder }) => zOrder > 0).sort(byZOrder)
    const top = this.topOfSelection()
    // Finds the first display above the selection. On a page with 1, 2 and 3, a selected 2 and a
    // newcomer with 7, the order becomes 1, 2, 7, 3. Without a selection, or with nothing above
    // it, the index is -1 and the newcomers go to the end.
    const at = top ? order.findIndex(({ zOrder }) => zOrder > top.zOrder) : -1
    order.splice(at < 0 ? order.length : at, 0, ...placed)
    // If one of them brings its own group, none joins the open one, so that brought groups are not
    // torn apart.
    if (top?.groupTag && placed.every(({ groupTag }) => !isGroupTag(groupTag)))
      for (const display of placed) display.groupTag = top.groupTag
    // Displays without a z-order, at 0 or below, follow at the very end and so lie on top; then
    // the whole page is numbered anew.
    renumber([...order, ...displays.filter(({ zOrder }) => zOrder <= 0)], this.groupMap)
  }

  /** What a drawing tool leaves: a slip of the finger is no shape. */
  handleDrawDisplayDone(display: Display): void {
    this.curDisplayObject = undefined
    const { width, height } = this.viewport.getGroupBounds([display])
    // Both sides must be below 5: a slip of 3 by 4 is destroyed, while a level line of 40 by 0 is
    // kept.
    if (width < TOUCH && height < TOUCH) display.destroy({ children: true })
    else {
      this.addToDisplayLayer(display)
      this.recordOperationLog(display)
    }
    // Sent in both cases, so that a listener learns of the end of drawing even when nothing was
    // left.
    this.emit(CANVAS_EVENT.DRAW_DISPLAY_DONE)
  }

  // From records

  createDisplayByJSON(
    records: readonly DisplayJSON[],
    newIds = false,
    renewGroups = true,
    groupTags: readonly string[] = [],
  ): Display[] {
    const displays: Display[] = []
    for (const record of records) {
      // The copy keeps the caller's record unchanged. With new ids the old one lives on as
      // sourceId.
      const copy = newIds ? { ...record, sourceId: record.id, id: newId() } : { ...record }
      const display = createDisplay(copy.type, copy)
      // Types that the factory makes nothing of are passed over, as are damaged records below. The
      // result can be shorter than the input, so the two must not be paired by index.
      if (!display) continue
      // The display is moved before it is measured, so that isPlaced judges its place in the
      // viewport.
      moveDisplayTo(display, record, this.viewport)
      if (isPlaced(display)) displays.push(display)
      else display.destroy({ children: true })
    }
    if (!renewGroups) return displays
    // Groups survive only if their tag is listed. With "a" listed and "b" not, members of "b"
    // become single displays, and those of "a" get a common new tag below. The empty default list
    // dissolves them all.
    for (const display of displays) if (!groupTags.includes(display.groupTag)) display.groupTag = ''
    const grouped = displays.filter(({ groupTag }) => isGroupTag(groupTag))
    regroupDisplays(grouped, (newTag, oldTag) => {
      // The new group takes over the data of the old one in an object of its own, so later changes
      // to its fields do not reach the original. Without old data a fresh entry is made.
      this.groupMap[newTag] = { ...(this.groupMap[oldTag ?? ''] ?? this.addGroupMapItem(newTag)), groupTag: newTag }
    })
    return displays
  }

  /**
   * Into the viewport the displays go the full way of addDisplaysToLayer, but unselected. Into the
   * temporary layer they get settings and layer, yet no z-order, no event and no selection. In
   * both cases the result keeps the order of the records, since sorting works on a copy.
   */
  addDisplayToContainerByJSON(
    records: readonly DisplayJSON[],
    newIds = false,
    renewGroups = true,
    container: ContainerType = CONTAINER_TYPE.VIEWPORT,
    groupTags: readonly string[] = [],
    ignoreUpdateZOrder = false,
  ): Display[] {
    const displays = this.createDisplayByJSON(records, newIds, renewGroups, groupTags)
    // Jobs work on elements in the order of their arrival; stored pages begin with the topmost.
    if (container === CONTAINER_TYPE.VIEWPORT)
      this.addDisplaysToLayer([...displays].sort(byZOrder), { ignoreUpdateZOrder, autoSelected: false })
    else {
      this.beforeAddToDisplayLayer(displays)
      for (const display of displays) this.viewport.tempLayer.addChild(display)
    }
    return displays
  }

  // Removing

  removeElements(query: DisplayQuery = 'selected', record = false, emitRemoved = true): void {
    const displays = this.getViewportDisplayObjects(query)
    if (!displays.length) {
      console.warn('没有元素可以被销毁')
      return
    }
    // Records, snapshot and the list of what stays are taken while the displays still exist; after
    // the loop below they could not be read.
    const removed = this.getMultiDisplayJSON(displays)
    const snapshot = record ? this.snapshotDisplays(displays) : undefined
    const gone = new Set(displays)
    const left = this.getInteractiveElements().filter((display) => !gone.has(display))
    this.dropUnusedLayers(left)
    const { selected } = this
    for (const display of displays) this.removeElement(display)
    // The selection is assigned only if it lost a member, so that removing something else does not
    // touch it. The destroyed displays are merely compared by identity here.
    if (selected.some((display) => gone.has(display)))
      this.transformer.selected = selected.filter((display) => !gone.has(display))
    if (emitRemoved) this.emit(CANVAS_EVENT.DISPLAYS_REMOVED, removed)
    // The history entry is completed last, with the ids of what remained on the page.
    if (snapshot) this.recordFinalOperationLog({ ...snapshot, allIDs: new Set(left.map(({ id }) => id)) })
  }

  removeSelected(): void {
    const { curSubEditMode: task } = this.modeManager
    // A tool with its own way of removing decides alone; otherwise the selected displays go, with
    // a history entry.
    if (task?.removeSelected) task.removeSelected()
    else if (this.selected.length) this.removeElements('selected', true)
  }

  removeElement(display: Element | undefined): void {
    // Makes a second call for the same display harmless, as when it stands twice in a list.
    if (!display || display.destroyed) return
    // Noted under the id before the display is destroyed, because the id outlives it and undoing
    // looks the fill up by it.
    this.elementsFillMap.set(display.id, !!display.isFill)
    destroyWithEmptyAncestors(display)
  }

  // Picking

  /** The nearest display to a point; of several as near the topmost. */
  getMinDistElementByPoint(point: Point): Display | undefined {
    let nearest: Display | undefined
    let smallest = FAR
    // Sorted from bottom to top and then reversed, so the topmost comes first. A later display
    // must be strictly nearer to replace it: of the distances 3, 1, 1 the second wins. At 0 the
    // search ends, since nothing can be nearer.
    const candidates = this.getSelectionActiveTargets({ excludeHidden: true, excludeLock: true }).sort(byZOrder)
    for (const display of this.nearbyOf(candidates.reverse(), point)) {
      const distance = this.distanceTo(display, point)
      if (distance >= smallest) continue
      nearest = display
      smallest = distance
      if (distance === 0) break
    }
    return nearest
  }

  /** Those whose box a finger at the point meets: few, so that their outlines may cost something. */
  private nearbyOf(displays: readonly Display[], point: Point): Display[] {
    // The point goes from the viewport to the screen and from there into the coordinates of each
    // display, where its box is upright even if the display is turned.
    const { x, y } = mapPoint(worldMatrix(this.viewport), point.x, point.y)
    return displays.filter((display) => {
      const matrix = worldMatrix(display)
      const local = mapPoint(invertMatrix(matrix), x, y)
      // The length of each axis tells how many pixels a local unit takes, so that TOUCH means
      // pixels at whatever zoom and scale: with a = 2 and b = 0, a gap of 2 units is 4 pixels and
      // within reach, one of 3 is 6 and is not.
      const scaleX = Math.hypot(matrix.a, matrix.b)
      const scaleY = Math.hypot(matrix.c, matrix.d)
      const { minX, minY, maxX, maxY } = display.getLocalBounds()
      return distanceToRect(local.x, local.y, minX, minY, maxX, maxY, scaleX, scaleY) <= TOUCH
    })
  }

  /** In world units; 0 for what counts as hit. */
  private distanceTo(display: Element, point: Point): number {
    const matrix = getMatrixRelativeTo(display, this.viewport)
    const local = mapPoint(invertMatrix(matrix), point.x, point.y)
    // Pixels become world units: at a zoom of 2 a finger reaches 2.5 units, and a quarter of that
    // is 0.625.
    const reach = TOUCH / this.viewport.scaled
    // For bitmaps their own hit test decides alone: there is no near miss.
    if (display.type === DISPLAY_TYPE.BITMAP && display.hitTest) return display.hitTest(local) ? 0 : FAR
    const isText = display.type === DISPLAY_TYPE.TEXT
    const isSolid = !!display.isFill && !!display.enableFill
    // A ring has a hole for the pointer too; letters have none.
    if (isSolid && !isText && display.containsPoint?.(local)) return 0
    const near = reach / 4
    const contours = display.toPathData().getContours({ scale: this.viewport.scaled / 10 })
    // The contours are brought into the viewport's coordinates, so the measured distance is in
    // world units and not in those of a scaled display.
    const flat = contours.map((contour) => mapFlatPoints(matrix, contour, contour))
    if (isText && flat.some((contour) => pointInOrOnPolygon(contour, point.x, point.y))) return 0
    // What is filled was already tested for its inside, so its edge reaches just a quarter as far.
    // An open outline is sought within the full reach.
    const distance = minDistanceToDisplay(point, flat, isSolid ? near : reach)
    // At zoom 1 a distance of 1 lies under 1.25 and counts as a hit, while 3 stays 3 and can lose
    // to a nearer display.
    return distance < near ? 0 : distance
  }

  /** Without precise areas: the smallest of the displays under the point, the topmost filled one first. */
  getMinAreaElementByPoint(point: Point): Display | undefined {
    const hits = this.getSelectionElementByPoint(point, { excludeHidden: true, excludeLock: true })
    return this.getMinAreaElement(hits.sort(byZOrder))
  }

  /**
   * Expects the topmost display last and gives undefined for an empty list. From top to bottom
   * with areas of 50, 20 and a filled 100, the 20 wins. The walk ends at the first filled display,
   * which covers what lies below it, but that one is still compared. Sizes within the tolerance
   * count as equal, and the upper one stays.
   */
  getMinAreaElement(displays: readonly Element[], preferFill = true, tolerance = 0.01): Display | undefined {
    const area = ({ width, height }: Display) => width * height
    let best = displays[displays.length - 1]
    if (!best || (preferFill && best.isFill)) return best
    for (let i = displays.length - 2; i >= 0; i--) {
      if (area(best) - area(displays[i]) > tolerance) best = displays[i]
      if (preferFill && displays[i].isFill) break
    }
    return best
  }

  /** What a tap meets. Lines have no inside: they are met from a finger's width. */
  getSelectionElementByPoint(point: Point, query?: ElementQuery): Display[] {
    const candidates = this.nearbyOf(this.getSelectionActiveTargets(query), point)
    // With precise areas this set stays empty, and the distance to the outline alone decides.
    // Otherwise a display counts if the point is within it or near enough to its outline.
    const within = new Set(this.usesPreciseAreas ? [] : this.viewport.getPointClickElements(point, candidates))
    return candidates.filter((display) => within.has(display) || this.distanceTo(display, point) < FAR)
  }
}
