/*
 * Keeps which displays and which whole groups are selected, and turns clicks, area drags and id
 * lists into that state. The displays themselves are held by the transformer, while the group tags
 * and the key of the last pick live here, so a pick hands displays and tags to `set` together.
 * `set` stores the tags, tells the plugins, fills the transformer and refreshes the lock of the
 * frame. The sub edit mode that is active can narrow the candidates or take over the selecting.
 */
import type { CanvasPointerEvent } from '@/canvas/renderer'
import type { Point } from '@/geometry'
import type { Display } from '../scene/display/display'
import { isGroupTag } from '../scene/display/types'
import { selectDisplaysInArea } from '../scene/pick/area-select'
import { SUB_EDIT_MODE, type MultiSelectKey } from './constants'
import type { CanvasElements, ElementQuery } from './elements'
import type { ModeManager } from './modes'
import type { CanvasPlugins } from './plugins/plugins'
import type { CanvasTransformer } from './transformer/transformer'
import { HANDLE_MODE } from './transformer/options'
import type { CanvasViewport } from './viewport/viewport'
import { byZOrder, type GroupRecord } from './z-order'

/** Selected elements and groups. */
export class CanvasSelection {
  isMulti = false
  /** Groups that are selected as wholes. */
  groupTags: string[] = []
  /** The group or element that was picked last. */
  lastKey = ''

  constructor(
    private readonly viewport: CanvasViewport,
    private readonly elements: CanvasElements,
    private readonly transformer: CanvasTransformer,
    private readonly modes: ModeManager,
    private readonly plugins: CanvasPlugins,
    /** The flag of pointer events that adds to the selection. */
    private readonly multiKey: MultiSelectKey,
  ) {
    transformer.canMove = (display) => this.canMove(display)
  }

  get displays(): Display[] {
    return this.transformer.selected
  }

  isAdding(event: CanvasPointerEvent): boolean {
    return this.isMulti || !!event.domEvent[this.multiKey]
  }

  /** Selects displays. A task that has the canvas for itself may do something else. */
  set(displays: Display[], groupTags?: string[]): void {
    const { curSubEditMode } = this.modes
    // A mode with its own `setSelected` gets the displays without the tags, and the group tags,
    // the transformer and the lock stay as they are.
    if (curSubEditMode?.setSelected) return curSubEditMode.setSelected(displays)
    // An empty selection drops the tags even if some were passed. Without the `groupTags` argument
    // the old tags stay. Callers may pass tags of ungrouped displays too, since `isGroupTag` sorts
    // them out.
    if (!displays.length) this.groupTags = []
    else if (groupTags) this.groupTags = groupTags.filter(isGroupTag)
    this.plugins.call('setGroupSelection', this.groupTags, this.elements.groups)
    // The tags have to be stored before this assignment: the setter emits SELECT, and a listener
    // that reads `groupTags` then finds the new groups.
    this.transformer.selected = displays
    this.refreshLock()
  }

  clear(): void {
    this.set([])
  }

  /** Selects the displays with these ids; groups that are listed completely as wholes. */
  setIds(ids: string[]): void {
    const displays = this.elements.find({ ids })
    // A tag that also occurs among the displays not listed is incomplete. If g holds a, b and c,
    // the ids a and b select two single members; with c added, g is selected as a whole.
    const incomplete = new Set(this.elements.find({ excludeIds: ids }).map(({ groupTag }) => groupTag))
    const tags = new Set(displays.map(({ groupTag }) => groupTag))
    this.set(
      displays,
      [...tags].filter((tag) => !incomplete.has(tag)),
    )
  }

  private isDrawingPath(): boolean {
    const { curSubEditMode } = this.modes
    return curSubEditMode?.name === SUB_EDIT_MODE.VECTOR_EDITOR && !!curSubEditMode.editor?.isAddMode
  }

  selectAll(): void {
    if (this.isDrawingPath()) return
    const { curSubEditMode } = this.modes
    if (curSubEditMode?.selectAll) return curSubEditMode.selectAll()
    const targets = this.targets()
    const isFree = ({ visible, enableTransform }: Display) => visible && enableTransform
    // A group needs one free member to get here, and then its own record decides; without a record
    // it counts as visible and unlocked. A chosen group comes with all its targets, even hidden or
    // locked members, while an ungrouped display is judged by its own flags.
    const tags = [...new Set(targets.filter(isFree).map(({ groupTag }) => groupTag))].filter((tag) => {
      const { visible = true, enableTransform = true } = this.elements.groups[tag] ?? {}
      return isGroupTag(tag) && visible && enableTransform
    })
    const chosen = targets.filter((display) =>
      isGroupTag(display.groupTag) ? tags.includes(display.groupTag) : isFree(display),
    )
    this.set(chosen, tags)
  }

  /** Takes a display with its group into the selection or out of it. */
  private invert(display: Display, selection: readonly Display[], byTag?: Map<string, Display[]>): Display[] {
    // Changes `groupTags` and `lastKey` directly but only returns the new displays, so the caller
    // has to pass both to `set` afterwards.
    const { groupTag } = display
    const members = this.unitOf(display, byTag)
    if (!selection.includes(display)) {
      const isGroup = isGroupTag(groupTag)
      if (isGroup && !this.groupTags.includes(groupTag)) this.groupTags.push(groupTag)
      this.lastKey = isGroup ? groupTag : display.id
      // Members that were already selected singly are skipped, so that no display gets in twice.
      return [...selection, ...members.filter((member) => !selection.includes(member))]
    }
    this.groupTags = this.groupTags.filter((tag) => tag !== groupTag)
    const left = selection.filter((other) => !members.includes(other)).sort((a, b) => byZOrder(b, a))
    // The key moves to the first display left in reversed z-order. If nothing is left, it keeps
    // its old value.
    if (left[0]) this.lastKey = this.keyOf(left[0])
    return left
  }

  private keyOf({ id, groupTag }: Display): string {
    return isGroupTag(groupTag) ? groupTag : id
  }

  toggle(display: Display): void {
    const selection = this.invert(display, this.displays)
    this.set(selection, this.groupTags)
  }

  /** Selects a display with its group. */
  setUnit(display: Display): void {
    this.lastKey = this.keyOf(display)
    this.set(this.unitOf(display), isGroupTag(display.groupTag) ? [display.groupTag] : [])
  }

  /** Selects what lies in an area, or takes it into the selection and out of it. */
  setArea(start: Point, end: Point, isInverted: boolean): void {
    const targets = this.targets()
    const free = targets.filter(({ visible, enableTransform }) => visible && enableTransform)
    const hits = selectDisplaysInArea(start, end, free, this.viewport, this.elements.isPrecise)
    if (!hits.length) {
      // A plain drag over nothing clears the selection; a drag that adds or inverts leaves it
      // alone.
      if (!this.isMulti && !isInverted && this.displays.length) this.set([])
      return
    }
    const byTag = new Map<string, Display[]>()
    // Built from all targets, not just the free ones: a hit on one member brings in the whole
    // group, locked and hidden members included.
    for (const display of targets) byTag.set(display.groupTag, [...(byTag.get(display.groupTag) ?? []), display])
    // One display for each distinct tag stands for its unit. Otherwise a group with two hits would
    // be inverted twice and end up as it was.
    const units = [...new Map(hits.map((display) => [display.groupTag, display])).values()]
    if (isInverted) {
      // `invert` updates `groupTags` during the reduce, so the tags may be read for `set` only
      // after it has finished.
      const selection = units.reduce<Display[]>((all, hit) => this.invert(hit, all, byTag), this.displays)
      return this.set(selection, this.groupTags)
    }
    const chosen = units.flatMap((hit) => this.unitOf(hit, byTag)).sort((a, b) => byZOrder(b, a))
    this.lastKey = this.keyOf(hits[0])
    this.set(
      chosen,
      units.map(({ groupTag }) => groupTag),
    )
  }

  /** Forgets groups of which nothing is selected any more. */
  forgetGroups(): void {
    const tags = new Set(this.displays.map(({ groupTag }) => groupTag))
    this.groupTags = this.groupTags.filter((tag) => tags.has(tag))
  }

  /** The group part of the clipboard. */
  groupRecords(): Record<string, Partial<GroupRecord>> {
    // Each record is copied one level deep, so replacing a field in the result leaves the group
    // itself alone. A tag without a record gives an empty object.
    return Object.fromEntries(this.groupTags.map((tag) => [tag, { ...this.elements.groups[tag] }]))
  }

  /** Members of a locked group, and locked displays, stay where they are. */
  private canMove({ groupTag, enableTransform }: Display): boolean {
    // For a group selected as a whole its record decides and the display's own flag is ignored. A
    // member picked singly follows its own flag.
    const isWhole = this.groupTags.includes(groupTag)
    return isWhole ? (this.elements.groups[groupTag]?.enableTransform ?? true) : enableTransform
  }

  /**
   * One display that may be transformed is enough to keep the grips. An empty selection counts as
   * free too, which puts the frame back into its default mode.
   */
  private get isFree(): boolean {
    const { displays } = this
    return (
      displays.length === 0 ||
      displays.some(({ enableTransform, groupTag }) => {
        const isWhole = this.groupTags.includes(groupTag)
        return enableTransform || (isWhole && this.elements.groups[groupTag]?.enableTransform)
      })
    )
  }

  refreshLock(): void {
    const { frame } = this.transformer
    frame.changeMode(this.isFree ? frame.defaultMode : HANDLE_MODE.lock)
  }

  /** The place above which new elements come, and the group that is open there. */
  top(): { zOrder: number; groupTag: string | undefined } | undefined {
    const { displays } = this
    if (!displays.length) return undefined
    const top = displays.reduce((a, b) => (b.zOrder > a.zOrder ? b : a))
    // New elements join the group only if its topmost member was picked singly. With the whole
    // group selected they come above it and stay outside.
    const joins = isGroupTag(top.groupTag) && !this.groupTags.includes(top.groupTag)
    return { zOrder: top.zOrder, groupTag: joins ? top.groupTag : undefined }
  }

  /** Elements that can be selected now: a tool may have the canvas for itself. */
  targets(query?: ElementQuery): Display[] {
    const scope = this.modes.curSubEditMode?.selectScope
    // A scope given as a list is copied and returned as it is, without applying `query`. Any other
    // scope goes into the search and overrides a scope in `query`.
    if (typeof scope === 'object') return [...scope]
    return this.elements.find({ ...query, ...(scope && { scope }) })
  }

  membersOf(tag: string): Display[] {
    return this.targets().filter(({ groupTag }) => groupTag === tag)
  }

  /** A display with its group. */
  unitOf(display: Display, byTag?: Map<string, Display[]>): Display[] {
    if (!isGroupTag(display.groupTag)) return [display]
    const members = byTag?.get(display.groupTag) ?? this.membersOf(display.groupTag)
    // A display outside the present targets may find no members; it then forms a unit by itself,
    // so the result is never empty.
    return members.length ? members : [display]
  }
}
