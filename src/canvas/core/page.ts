import { isMatch } from 'es-toolkit/compat'
import { newId } from '@/common/ids'
import { GlobalCanvasConfig } from '../scene/config'
import { moveDisplayTo } from '../scene/display/bounds'
import type { Display } from '../scene/display/display'
import { regroupDisplays } from '../scene/display/groups'
import { destroyWithEmptyAncestors } from '../scene/display/tree'
import {
  DISPLAY_TYPE,
  isGroupTag,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
} from '../scene/display/types'
import { createDisplay } from '../scene/json/factory'
import { CANVAS_EVENT, CONTAINER_TYPE, LAYER_COLOR_NAMES, type ContainerType } from './constants'
import type { DisplayConfigManager } from './display-config'
import type { CanvasElements } from './elements'
import type { Emit } from './plugins/plugins'
import type { CanvasSelection } from './selection'
import type { CanvasTransformer } from './transformer/transformer'
import type { CanvasViewport } from './viewport/viewport'
import { byZOrder, newGroupRecord, renumber, type GroupRecord } from './z-order'

/** Choice of the page's displays. */
export type DisplayQuery = 'all' | 'selected' | readonly (string | Display)[]

interface CreateOptions {
  newIds?: boolean
  /** Groups become others, but for those whose tags are listed. */
  renewGroups?: boolean
  groupTags?: readonly string[]
}

interface AddRecordsOptions extends CreateOptions {
  container?: ContainerType
  ignoreUpdateZOrder?: boolean
}

interface AddOptions {
  autoSelected?: boolean
  ignoreUpdateZOrder?: boolean
  beforeActions?: BeforeAction[]
}

interface BeforeAction {
  action: (...args: any[]) => void
  args?: unknown[]
}

interface FlagOptions {
  visible?: { value?: boolean }
  lock?: { value?: boolean }
}

/**
 * Millimetres. What is farther away or larger was never drawn: its record is damaged, and no picture of it can be made.
 */
const FARTHEST = 1e6

const isPlaced = ({ x, y, width, height }: Display) =>
  [x, y, width, height].every((length) => Math.abs(length) <= FARTHEST)

/** Brings displays onto the page, changes them there and takes them away; who listens hears of it. */
export class CanvasPage {
  /** Whether what was removed was filled: undoing brings it back so. */
  readonly fills = new Map<string, boolean>()

  constructor(
    private readonly viewport: CanvasViewport,
    private readonly elements: CanvasElements,
    private readonly transformer: CanvasTransformer,
    private readonly selection: CanvasSelection,
    private readonly defaults: DisplayConfigManager,
    private readonly emit: Emit,
  ) {}

  /** The displays that are meant. */
  resolve(query: DisplayQuery = 'all'): Display[] {
    if (query === 'all') return this.elements.find()
    if (query === 'selected') return [...this.selection.displays]
    if (!query?.length) return []
    if (query.every((item) => typeof item !== 'string')) return query as Display[]
    const wanted = new Set(query)
    return this.elements.find().filter((display) => wanted.has(display.id) || wanted.has(display))
  }

  toJSON(query?: DisplayQuery, options?: DisplayJSONOptions): DisplayJSON[] {
    return this.resolve(query).map((display) => display.toJSON(this.viewport, options))
  }

  /** Makes elements that are on no page yet. */
  create(
    records: readonly DisplayJSON[],
    { newIds = false, renewGroups = true, groupTags = [] }: CreateOptions = {},
  ): Display[] {
    const displays: Display[] = []
    for (const record of records) {
      const copy = newIds ? { ...record, sourceId: record.id, id: newId() } : record
      const display = createDisplay(copy.type, copy)
      if (!display) continue
      moveDisplayTo(display, record, this.viewport)
      if (isPlaced(display)) displays.push(display)
      else display.destroy({ children: true })
    }
    if (!renewGroups) return displays
    for (const display of displays) if (!groupTags.includes(display.groupTag)) display.groupTag = ''
    const grouped = displays.filter(({ groupTag }) => isGroupTag(groupTag))
    regroupDisplays(grouped, (newTag, oldTag) => {
      this.elements.groups[newTag] = {
        ...(this.elements.groups[oldTag ?? ''] ?? this.addGroup(newTag)),
        groupTag: newTag,
      }
    })
    return displays
  }

  /** Makes elements and puts them on the page, or above it. */
  addRecords(records: readonly DisplayJSON[], options: AddRecordsOptions = {}): Display[] {
    const { container = CONTAINER_TYPE.VIEWPORT, ignoreUpdateZOrder } = options
    const displays = this.create(records, options)
    // Jobs work on elements in the order of their arrival; stored pages begin with the topmost.
    if (container === CONTAINER_TYPE.VIEWPORT)
      this.add([...displays].sort(byZOrder), { ignoreUpdateZOrder, autoSelected: false })
    else {
      this.prepare(displays)
      for (const display of displays) this.viewport.tempLayer.addChild(display)
    }
    return displays
  }

  /** Adds displays one after the other; the listeners hear of all at once. */
  add(displays: readonly Display[], options: AddOptions = {}): void {
    if (!displays.length) return
    this.prepare(displays, options.beforeActions)
    for (const display of displays) this.viewport.addToLayer(display)
    if (!options.ignoreUpdateZOrder) this.placeNew(displays)
    this.emit(CANVAS_EVENT.NEW_DISPLAYS_ADDED, displays)
    if (options.autoSelected ?? true) this.transformer.selected = [...displays]
  }

  /** Makes elements those of this page, before they come there. */
  prepare(displays: readonly Display[], actions: BeforeAction[] = []): void {
    const isNew = displays.some(({ layerTag }) => !layerTag)
    for (const display of displays) this.adopt(display)
    this.ensureLayers(displays)
    if (isNew) this.showLayer(this.defaults.displayConfig.layerTag)
    for (const { action, args } of actions) {
      if (args) action(...args)
      else for (const display of displays) action(display)
    }
  }

  /** Makes a display one of this page: its layer, its colours, its place for taps. */
  private adopt(display: Display): void {
    display.eventMode = 'static'
    const { displayConfig } = this.defaults
    const isBitmap = display.type === DISPLAY_TYPE.BITMAP
    const layerTag = display.layerTag ?? displayConfig.layerTag
    const {
      enableShowFill = true,
      updateCanvasDisplay: _only,
      groupData: _groups,
      originLayerData: _layers,
      ...config
    } = displayConfig
    display.parseJSON({
      ...config,
      visible: display.visible,
      isFill: enableShowFill && !!display.isFill,
      ...(!isBitmap && { enableFill: GlobalCanvasConfig.getInstance().enableFill }),
      layerColor: display.layerColor ?? displayConfig.layerColor,
      layerTag,
    } as never)
  }

  /**
   * Gives new displays their places: on top of the page, or, if they had a place elsewhere, right above the selection
   * and in the group that is open there.
   */
  private placeNew(displays: readonly Display[]): void {
    const isNew = new Set(displays)
    const order = this.elements
      .find()
      .filter((display) => !isNew.has(display))
      .sort(byZOrder)
    const placed = displays.filter(({ zOrder }) => zOrder > 0).sort(byZOrder)
    const top = this.selection.top()
    const at = top ? order.findIndex(({ zOrder }) => zOrder > top.zOrder) : -1
    order.splice(at < 0 ? order.length : at, 0, ...placed)
    if (top?.groupTag && placed.every(({ groupTag }) => !isGroupTag(groupTag)))
      for (const display of placed) display.groupTag = top.groupTag
    renumber([...order, ...displays.filter(({ zOrder }) => zOrder <= 0)], this.elements.groups)
  }

  /** Removes displays without a step of the history. */
  remove(query: DisplayQuery = 'selected', { tells = true } = {}): void {
    const displays = this.resolve(query)
    if (!displays.length) {
      console.warn('There are no elements to be removed')
      return
    }
    const removed = tells && this.toJSON(displays)
    const gone = new Set(displays)
    const { displays: selected } = this.selection
    this.dropUnusedLayers(this.elements.find().filter((display) => !gone.has(display)))
    for (const display of displays) this.drop(display)
    if (selected.some((display) => gone.has(display)))
      this.transformer.selected = selected.filter((display) => !gone.has(display))
    if (removed) this.emit(CANVAS_EVENT.DISPLAYS_REMOVED, removed)
  }

  /** Removes a display without telling anybody. */
  drop(display: Display | undefined): void {
    if (!display || display.destroyed) return
    this.fills.set(display.id, !!display.isFill)
    destroyWithEmptyAncestors(display)
  }

  /** Shows and locks elements as their own switches, their groups and their layers say. */
  refresh(displays: readonly Display[], options: FlagOptions = { visible: {}, lock: {} }): void {
    const { visible, lock } = options
    for (const display of displays) {
      const group = this.elements.groups[display.groupTag]
      const attributes: DisplayAttributes = {}
      if (visible) {
        attributes.visibleState = visible.value ?? display.visibleState
        const isLayerShown = this.elements.layers[display.layerTag ?? '']?.visible ?? true
        attributes.visible = attributes.visibleState && (group?.visible ?? true) && isLayerShown
      }
      if (lock) {
        attributes.lockState = lock.value ?? display.lockState
        attributes.enableTransform = !attributes.lockState && (group?.enableTransform ?? true)
      }
      // Painting thousands anew takes its time.
      if (!isMatch(display, attributes)) display.parseJSON(attributes)
    }
    if (lock) this.selection.refreshLock()
  }

  renumber(): void {
    renumber(this.elements.find().sort(byZOrder), this.elements.groups)
  }

  addGroup(groupTag: string): GroupRecord {
    this.elements.groups[groupTag] = newGroupRecord(groupTag)
    return this.elements.groups[groupTag]
  }

  /** Adds layers for colours that have none yet. */
  ensureLayers(displays: readonly Display[]): void {
    const { layers } = this.elements
    let top = Object.values(layers).reduce((max, { order }) => Math.max(max, order), 0)
    for (const { layerTag } of displays) {
      if (!layerTag || layers[layerTag]) continue
      const name = this.elements.layerNames[layerTag] ?? LAYER_COLOR_NAMES[layerTag] ?? ''
      layers[layerTag] = { name, order: ++top, visible: true }
    }
  }

  dropUnusedLayers(displays: readonly Display[]): void {
    const used = new Set(displays.map(({ layerTag }) => layerTag))
    this.elements.layers = Object.fromEntries(Object.entries(this.elements.layers).filter(([tag]) => used.has(tag)))
  }

  /** Shows a layer that was hidden: what the user puts there is to be seen. */
  showLayer(tag = ''): void {
    const layer = this.elements.layers[tag]
    if (!layer || layer.visible) return
    layer.visible = true
    this.refresh(this.elements.find(), { visible: {} })
  }
}
