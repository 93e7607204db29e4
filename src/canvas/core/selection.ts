import type { Display } from '../scene/display/display'
import { groupByGroupTag } from '../scene/display/groups'
import { DISPLAY_TYPE, isGroupTag } from '../scene/display/types'
import type { Point } from '@/geometry'
import { SUB_EDIT_MODE } from './constants'
import { CanvasDisplays } from './displays'
import { byZOrder } from './z-order'

const MIN_BAND = 5

/** What is selected, with its groups, and how that is told. */
export class CanvasSelection extends CanvasDisplays {
  override get selected(): Display[] {
    return super.selected
  }
  override set selected(displays: Display[]) {
    this.transformer.selected = displays
  }

  executeSelect(displays: Display[], groupTags?: string[]): void {
    const { curSubEditMode } = this.modeManager
    if (curSubEditMode?.setSelected) return curSubEditMode.setSelected(displays)
    if (!displays.length) this.selectedGroupTags = []
    else if (groupTags) this.selectedGroupTags = groupTags.filter(isGroupTag)
    this.callPlugins('setGroupSelection', this.selectedGroupTags, this.groupMap)
    this.transformer.setGroupSelection(this.selectedGroupTags, this.groupMap)
    this.transformer.selected = displays
    this.refreshLockStyle()
  }

  clearSelected(): void {
    this.executeSelect([])
  }

  /** Groups that are listed completely are selected as wholes. */
  selectSpecDisplays(ids: string[]): void {
    const displays = this.getInteractiveElements({ ids })
    const incomplete = new Set(this.getInteractiveElements({ excludeIds: ids }).map(({ groupTag }) => groupTag))
    const tags = new Set(displays.map(({ groupTag }) => groupTag))
    this.executeSelect(
      displays,
      [...tags].filter((tag) => !incomplete.has(tag)),
    )
  }

  updateSelectedByIds(ids: string[] = [], groupTags: string[] = []): void {
    const wanted = this.getInteractiveElements().filter(
      ({ id, groupTag }) => ids.includes(id) || groupTags.includes(groupTag),
    )
    this.executeSelect(wanted, groupTags)
  }

  isVecAddMode(): boolean {
    const { curSubEditMode } = this.modeManager
    return curSubEditMode?.name === SUB_EDIT_MODE.VECTOR_EDITOR && !!curSubEditMode.curPlugin?.isAddMode
  }

  selectAll(): void {
    if (this.isVecAddMode()) return
    const { curSubEditMode } = this.modeManager
    if (curSubEditMode?.selectAll) return curSubEditMode.selectAll()
    const targets = this.getSelectionActiveTargets()
    const isFree = ({ visible, enableTransform }: Display) => visible && enableTransform
    const tags = [...new Set(targets.filter(isFree).map(({ groupTag }) => groupTag))].filter((tag) => {
      const { visible = true, enableTransform = true } = this.groupMap[tag] ?? {}
      return isGroupTag(tag) && visible && enableTransform
    })
    const chosen = targets.filter((display) =>
      isGroupTag(display.groupTag) ? tags.includes(display.groupTag) : isFree(display),
    )
    this.executeSelect(chosen, tags)
  }

  /** Takes a display with its group into the selection or out of it. */
  invertSelect(display: Display, selection: readonly Display[], byTag?: Map<string, Display[]>): Display[] {
    const { groupTag } = display
    const members = this.findSameGroupElements(display, byTag)
    if (!selection.includes(display)) {
      const isGroup = isGroupTag(groupTag)
      if (isGroup && !this.selectedGroupTags.includes(groupTag)) this.selectedGroupTags.push(groupTag)
      this.lastSelectedKey = isGroup ? groupTag : display.id
      return [...selection, ...members.filter((member) => !selection.includes(member))]
    }
    this.selectedGroupTags = this.selectedGroupTags.filter((tag) => tag !== groupTag)
    const left = selection.filter((other) => !members.includes(other)).sort((a, b) => byZOrder(b, a))
    if (left[0]) this.lastSelectedKey = this.unitKey(left[0])
    return left
  }

  protected unitKey({ id, groupTag }: Display): string {
    return isGroupTag(groupTag) ? groupTag : id
  }

  multiSelect(display: Display): void {
    const selection = this.invertSelect(display, this.selected)
    this.executeSelect(selection, this.selectedGroupTags)
  }

  selectSameGroup(display: Display): void {
    this.lastSelectedKey = this.unitKey(display)
    this.executeSelect(this.findSameGroupElements(display), isGroupTag(display.groupTag) ? [display.groupTag] : [])
  }

  selectAreaElements(start: Point, end: Point, isInverted: boolean): void {
    const targets = this.getSelectionActiveTargets()
    const free = targets.filter(({ visible, enableTransform }) => visible && enableTransform)
    let hits = this.viewport.getRegionalElements(start, end, free, this.usesPreciseAreas)
    if (!hits.length) {
      if (!this.isMultiSelectMode && !isInverted && this.selected.length) this.executeSelect([])
      return
    }
    const isTap = Math.min(Math.abs(start.x - end.x), Math.abs(start.y - end.y)) * this.viewportScaled < MIN_BAND
    if (isTap) hits = [hits.reduce((a, b) => (b.zOrder > a.zOrder ? b : a))]
    const byTag = new Map<string, Display[]>()
    for (const display of targets) byTag.set(display.groupTag, [...(byTag.get(display.groupTag) ?? []), display])
    const units = [...new Map(hits.map((display) => [display.groupTag, display])).values()]
    if (isInverted) {
      const selection = units.reduce<Display[]>((all, hit) => this.invertSelect(hit, all, byTag), this.selected)
      return this.executeSelect(selection, this.selectedGroupTags)
    }
    const chosen = units.flatMap((hit) => this.findSameGroupElements(hit, byTag)).sort((a, b) => byZOrder(b, a))
    this.lastSelectedKey = this.unitKey(hits[0])
    this.executeSelect(
      chosen,
      units.map(({ groupTag }) => groupTag),
    )
  }

  get selectedPathsClosed(): boolean {
    return this.selected.length > 1 && this.selected.every(({ isClosePath }) => isClosePath)
  }

  getSelectedData() {
    const { selected, transformer } = this
    const selectedJSON = this.exportSelectedJSON()
    const groupJSON = { ...transformer.groupJSON }
    if (selected.length === 1) {
      const { x: _x, y: _y, width: _w, height: _h, angle: _a, ...own } = selectedJSON[0]
      Object.assign(groupJSON, own)
    }
    return {
      canvasId: this.id,
      selectedJSON,
      isGroup: this.selectedGroupTags.length > 0,
      groupNum: this.selectedGroupTags.length,
      selectedLength: groupByGroupTag(selected).length,
      groupJSON,
      bitmapMask: this.bitmapMaskState,
    }
  }

  /** What can be done with a picture and a shape that are selected. */
  protected get bitmapMaskState(): string {
    const { selected } = this
    const { maskState } = this.modeManager.curSubEditMode ?? {}
    if (maskState) return maskState
    const bitmaps = selected.filter(({ type }) => type === DISPLAY_TYPE.BITMAP)
    if (selected.length === 1 && bitmaps[0]?.mask) return 'can-modify'
    const isPair = selected.length === 2 && bitmaps.length === 1 && !bitmaps[0].mask
    return isPair ? 'can-build' : ''
  }
}

export type SelectedData = ReturnType<CanvasSelection['getSelectedData']>
