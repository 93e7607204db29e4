/*
 * Works out whether a display is shown and can be transformed from its own switch, its group's
 * record and, for visibility, its layer. The own switches, visibleState and lockState, are kept
 * apart from the results, visible and enableTransform, so a group or layer can go off and on again
 * without losing what was set on its members. The results are stored, not computed on reading, so
 * a change to groupMap, layerMap or a switch must be followed by refreshDisplaysAttr. Toggles take
 * that path, then record a step and announce the change.
 */
import { isMatch } from 'es-toolkit/compat'
import type { Display } from '../scene/display/display'
import { isGroupTag, type DisplayAttributes } from '../scene/display/types'
import { LAYER_COLOR_NAMES, TRANSFORMER_EVENT } from './constants'
import { CanvasLog } from './history/log'
import { HANDLE_MODE } from './transformer/options'
import { byZOrder, renumber, type GroupRecord } from './z-order'

interface FlagOptions {
  visible?: { value?: boolean }
  lock?: { value?: boolean }
}

/** Which of a display's own switches and of its group's are toggled together. */
const SWITCHES = {
  visible: { own: 'visibleState', group: 'visible', isGroupInverted: false, event: 'visibleState' },
  lock: { own: 'lockState', group: 'enableTransform', isGroupInverted: true, event: 'lockState' },
} as const

/** Groups and layers with their visibility and locks. */
export class CanvasLayers extends CanvasLog {
  // Groups

  getGroupMap() {
    return this.groupMap
  }

  getSelectedGroupTags(): string[] {
    return this.selectedGroupTags
  }

  /** The group part of the clipboard. */
  getPasteGroupMap(): Record<string, Partial<GroupRecord>> {
    // The records are copied one level deep, so later edits to a group don't reach the copy. A tag
    // without a record gives an empty object.
    return Object.fromEntries(this.selectedGroupTags.map((tag) => [tag, { ...this.groupMap[tag] }]))
  }

  addGroupMapItem(groupTag: string): GroupRecord {
    // Replaces a record that is already under this tag. zOrder is listed although it is undefined,
    // because setGroupMapAttributesById writes only keys that the record already has.
    return (this.groupMap[groupTag] = {
      groupName: '',
      groupTag,
      visible: true,
      enableTransform: true,
      zOrder: undefined,
    })
  }

  setGroupMapAttributesById(groupTag: string, attributes: Partial<GroupRecord>): void {
    const record = this.groupMap[groupTag] ?? this.addGroupMapItem(groupTag)
    // Undefined values and keys the record lacks are passed over, so a partial update leaves the
    // other attributes as they were.
    for (const [key, value] of Object.entries(attributes))
      if (value !== undefined && key in record) Object.assign(record, { [key]: value })
    const members = this.viewport.getInteractiveElements().filter((display) => display.groupTag === groupTag)
    // An empty flag object asks for the results to be worked out anew with the members' own
    // switches unchanged. A new name alone leaves the displays untouched.
    this.refreshDisplaysAttr(members, {
      ...(attributes.visible !== undefined && { visible: {} }),
      ...(attributes.enableTransform !== undefined && { lock: {} }),
    })
  }

  editGroupById(groupTag: string, attributes: Partial<GroupRecord>): void {
    this.setGroupMapAttributesById(groupTag, attributes)
    this.recordOperationLog(...this.viewport.getInteractiveElements().filter((d) => d.groupTag === groupTag))
    this.tellChange('groupMapAttributes')
  }

  clearGroupMap(): void {
    const displays = this.viewport.getInteractiveElements()
    const used = new Set(displays.map(({ groupTag }) => groupTag))
    for (const tag of Object.keys(this.groupMap)) if (!used.has(tag)) delete this.groupMap[tag]
    this.recordOperationLog(...displays)
  }

  protected tellChange(kind: unknown): void {
    this.transformer.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE as never, kind as never)
  }

  // Layers

  getLayerMapData() {
    return this.layerMap
  }

  /** Every colour that is used has a layer. */
  protected ensureLayers(displays: readonly Display[]): void {
    const { layerMap } = this
    // New layers are numbered on from the highest order in use: with orders 1 and 3 the next one
    // gets 4, and the first layer of an empty map gets 1.
    let top = Object.values(layerMap).reduce((max, { order }) => Math.max(max, order), 0)
    for (const { layerTag } of displays) {
      if (!layerTag || layerMap[layerTag]) continue
      const name = this.layerNamesRecord[layerTag] ?? LAYER_COLOR_NAMES[layerTag] ?? ''
      layerMap[layerTag] = { name, order: ++top, visible: true }
    }
  }

  protected dropUnusedLayers(displays: readonly Display[]): void {
    const used = new Set(displays.map(({ layerTag }) => layerTag))
    // A new object takes the place of the old one, so a map fetched earlier through
    // getLayerMapData no longer follows the changes.
    this.layerMap = Object.fromEntries(Object.entries(this.layerMap).filter(([tag]) => used.has(tag)))
  }

  /** What the user puts on a hidden layer is to be seen. */
  protected showLayer(tag = ''): void {
    const layer = this.layerMap[tag]
    if (!layer || layer.visible) return
    layer.visible = true
    // No value is passed, so a display that is hidden by its own switch or by its group stays
    // hidden.
    this.refreshVisibleState(this.viewport.getInteractiveElements())
  }

  // What follows from a display's own switches, its group's and its layer's

  refreshDisplaysAttr(displays: readonly Display[], options: FlagOptions = { visible: {}, lock: {} }): void {
    // A flag that is absent from the options leaves that pair of attributes alone; one without a
    // value keeps the own switch and only renews the result.
    const { visible, lock } = options
    for (const display of displays) {
      const group = this.groupMap[display.groupTag]
      const attributes: DisplayAttributes = {}
      if (visible) {
        attributes.visibleState = visible.value ?? display.visibleState
        const isLayerShown = this.layerMap[display.layerTag ?? '']?.visible ?? true
        // All three must agree: a display with visibleState true in a group with visible false
        // gets visible false, yet keeps visibleState for when the group is shown again.
        attributes.visible = attributes.visibleState && (group?.visible ?? true) && isLayerShown
      }
      if (lock) {
        attributes.lockState = lock.value ?? display.lockState
        attributes.enableTransform = !attributes.lockState && (group?.enableTransform ?? true)
      }
      // Painting thousands anew takes its time.
      if (!isMatch(display, attributes)) display.parseJSON(attributes)
    }
    // The handles depend on the selection's enableTransform, which the loop may just have changed,
    // so this has to come after it.
    if (lock) this.refreshLockStyle()
  }

  refreshVisibleState(displays: readonly Display[] = this.selected, value?: boolean): void {
    this.refreshDisplaysAttr(displays, { visible: { value } })
  }

  refreshLockState(displays: readonly Display[] = this.selected, value?: boolean): void {
    this.refreshDisplaysAttr(displays, { lock: { value } })
  }

  /**
   * One movable display is enough, and an empty selection counts as movable. A group selected as a
   * whole also counts through its own record, even if its members are locked one by one.
   */
  isEnableTransform(displays: readonly Display[] = this.selected): boolean {
    return (
      displays.length === 0 ||
      displays.some(({ enableTransform, groupTag }) => {
        const isWhole = this.selectedGroupTags.includes(groupTag)
        return enableTransform || (isWhole && this.groupMap[groupTag]?.enableTransform)
      })
    )
  }

  refreshLockStyle(): void {
    const { transformer } = this
    transformer.changeMode(this.isEnableTransform() ? transformer.defaultHandleMode : HANDLE_MODE.lock)
  }

  toggleVisibleState(displays: Display[] = this.selected, byIds = false): boolean {
    return this.toggle('visible', displays, byIds)
  }

  toggleLockState(displays: Display[] = this.selected, byIds = false): boolean {
    return this.toggle('lock', displays, byIds)
  }

  toggleVisibleStateByIds(ids: string[]): boolean {
    return this.toggleVisibleState(this.viewport.getInteractiveElements({ ids }), true)
  }

  toggleLockStateByIds(ids: string[]): boolean {
    return this.toggleLockState(this.viewport.getInteractiveElements({ ids }), true)
  }

  /** Groups that are selected as wholes keep their members' own switches. */
  private toggle(kind: keyof typeof SWITCHES, displays: Display[], byIds: boolean): boolean {
    const { own, group, isGroupInverted, event } = SWITCHES[kind]
    // With ids the caller means these very displays, so their own switches change even if their
    // group is selected as a whole.
    const tags = byIds ? [] : this.selectedGroupTags
    const single = displays.filter(({ groupTag }) => !tags.includes(groupTag))
    // Whatever is still off goes on first.
    let isOn = single.some((display) => !display[own])
    if (tags.length && !isOn)
      isOn = tags.some((tag) => {
        const value = this.groupMap[tag]?.[group] ?? true
        // The group stores the opposite of a lock: enableTransform true means the lock is still
        // off, so it asks for locking. For visibility, a value of false is what asks for switching
        // on.
        return isGroupInverted ? value : !value
      })
    // Locking has isOn true and therefore writes enableTransform false. This call also refreshes
    // the members, which were left out of single.
    for (const tag of tags) this.setGroupMapAttributesById(tag, { [group]: isGroupInverted ? !isOn : isOn })
    this.refreshDisplaysAttr(single, { [kind]: { value: isOn } })
    this.recordOperationLog(...displays)
    this.tellChange(event)
    return isOn
  }

  showInvisible(): void {
    // Groups and layers come first, since the refresh below reads them; the other way round,
    // displays would stay hidden by the old values.
    for (const record of [...Object.values(this.groupMap), ...Object.values(this.layerMap)]) record.visible = true
    const displays = this.viewport.getInteractiveElements()
    this.refreshDisplaysAttr(displays, { visible: { value: true } })
    this.recordOperationLog(...displays)
  }

  // Order

  get curMaxZOrder(): number {
    return this.viewport.getInteractiveElements().reduce((max, { zOrder }) => Math.max(max, zOrder), 0)
  }

  refreshDisplayListZOrder(): void {
    renumber(this.viewport.getInteractiveElements().sort(byZOrder), this.groupMap)
  }

  /**
   * Tells where copies go: the z-order of the topmost selected display, and its group if that
   * group is not selected as a whole. Copies then join an open group but stay outside one that was
   * selected entirely.
   */
  protected topOfSelection(): { zOrder: number; groupTag: string | undefined } | undefined {
    const { selected } = this
    if (!selected.length) return undefined
    const top = selected.reduce((a, b) => (b.zOrder > a.zOrder ? b : a))
    const joins = isGroupTag(top.groupTag) && !this.selectedGroupTags.includes(top.groupTag)
    return { zOrder: top.zOrder, groupTag: joins ? top.groupTag : undefined }
  }
}
