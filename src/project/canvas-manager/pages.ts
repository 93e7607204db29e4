import { computed, ref, shallowReactive, shallowRef, triggerRef } from 'vue'
import { newId } from '@/common/ids'
import { updateLockAspectRatio } from '@/canvas/core/actions/attributes'
import { removeSelected } from '@/canvas/core/actions/remove'
import { CANVAS_EVENT, EDIT_MODE } from '@/canvas/core/constants'
import type { DCanvas } from '@/canvas/core/d-canvas'
import type { DisplayJSON } from '@/canvas/scene/display/types'
import { DEFAULT_LAYER_COLOR } from './layer-colors'
import type { CanvasIdentity, CanvasPageData } from './types'

export const NO_CANVAS = 'canvas is not exist'

const EDITING_EVENTS = [
  'UNDO_HISTORY_CAN_DO_CHANGE',
  'MODE_CHANGE',
  CANVAS_EVENT.NEW_DISPLAYS_ADDED,
  CANVAS_EVENT.SELECT_OBJECT,
  CANVAS_EVENT.DISPLAYS_REMOVED,
  CANVAS_EVENT.HISTORY_CHANG,
  CANVAS_EVENT.STEP_RECORDED,
  CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED,
  CANVAS_EVENT.BEFORE_HISTORY_CHANG,
  CANVAS_EVENT.UPDATE_BACKDROP_RESULT,
  CANVAS_EVENT.ZOOMED,
  CANVAS_EVENT.DRAW_DISPLAY_DONE,
  CANVAS_EVENT.SELECTED_TRANSFORM_COMMIT,
]

/** Its word follows the language. */
const titleOf = (index: number) => `{panel} ${index + 1}`

/** The pages of the open project, and the one canvas that shows one of them. */
export class CanvasPages {
  /** By the page that it shows; there is one canvas at most. */
  readonly canvasMap = shallowReactive(new Map<string, DCanvas>())
  readonly currentIdRef = ref('')
  /** Entries change in place and are replaced in a new list: their pictures are too large to be watched. */
  readonly canvasDataListRef = shallowRef<CanvasPageData[]>([])
  readonly cnvIdentitiesRef = shallowRef<CanvasIdentity[]>([])
  private readonly isEmptyRef = computed(() => this.canvasMap.size === 0)
  /** The page whose content the canvas is taking in. */
  immediatelyCurrentId = ''

  get isEmpty(): boolean {
    return this.isEmptyRef.value
  }

  get currentId(): string {
    return this.currentIdRef.value
  }
  set currentId(id: string) {
    this.immediatelyCurrentId = id
    this.currentIdRef.value = id
    this.onPageShown(id)
  }
  get canvasId(): string {
    return this.currentId
  }

  /** Whoever keeps something of each page puts it on the canvas. */
  protected onPageShown(_id: string): void {}
  /** A page is gone for good. */
  protected dropPage(_id: string): void {}

  // The canvas

  get currentCanvas(): DCanvas | undefined {
    return this.canvasMap.get(this.currentId)
  }
  get canvas(): DCanvas | undefined {
    return this.currentCanvas
  }

  getCanvas(id = this.currentId): DCanvas | undefined {
    return this.canvasMap.get(id)
  }

  setCanvas(canvas: DCanvas, id: string): void {
    this.canvasMap.clear()
    this.canvasMap.set(id, canvas)
  }

  requireCanvas(): DCanvas {
    const canvas = this.currentCanvas
    if (!canvas) throw new Error(NO_CANVAS)
    return canvas
  }

  removeCanvasListener(): void {
    for (const event of EDITING_EVENTS) this.currentCanvas?.removeAllListeners(event)
  }

  // The list of pages

  get canvasDataList(): CanvasPageData[] {
    return this.canvasDataListRef.value
  }
  set canvasDataList(pages: CanvasPageData[]) {
    this.canvasDataListRef.value = pages
    const pictures = new Map(this.cnvIdentities.map(({ id, img }) => [id, img]))
    this.cnvIdentities = pages.map(({ id, title }) => ({ id, title, img: pictures.get(id) }))
  }

  get cnvIdentities(): CanvasIdentity[] {
    return this.cnvIdentitiesRef.value
  }
  set cnvIdentities(identities: CanvasIdentity[]) {
    this.cnvIdentitiesRef.value = identities
  }

  loadCanvasDataList(pages: CanvasPageData[]): void {
    for (const page of pages) page.currentLayer ??= page.displays?.at(-1)?.layerTag ?? DEFAULT_LAYER_COLOR
    this.canvasDataListRef.value = pages
  }

  protected createPage(id: string, index: number): CanvasPageData {
    return { id, title: titleOf(index), displays: [], layerData: {}, groupData: {}, currentLayer: DEFAULT_LAYER_COLOR }
  }

  addCanvas(): string {
    const id = newId()
    const titles = this.canvasDataList.map(({ title }) => title)
    let index = titles.length
    // After a page was removed, its follower has the number.
    while (titles.includes(titleOf(index))) index++
    this.canvasDataList = [...this.canvasDataList, this.createPage(id, index)]
    return id
  }

  renamePage(id: string, title: string): void {
    const page = this.getCanvasDataById(id)
    if (!page) return
    // The entry stays the same one: it is known to be in today's form.
    page.title = title
    this.canvasDataList = [...this.canvasDataList]
  }

  sortCanvas(from: number, to: number): void {
    const move = <T>(list: readonly T[]): T[] => {
      const sorted = [...list]
      sorted.splice(to, 0, ...sorted.splice(from, 1))
      return sorted
    }
    this.canvasDataListRef.value = move(this.canvasDataList)
    this.cnvIdentities = move(this.cnvIdentities)
  }

  getCanvasDataById(id = this.currentId): CanvasPageData | undefined {
    return this.canvasDataList.find((page) => page.id === id)
  }

  allCurrentIds(): string[] {
    return this.canvasDataList.map(({ id }) => id)
  }

  /** What the canvas shows, as its page is stored. */
  private get shownContent(): Partial<CanvasPageData> {
    const canvas = this.currentCanvas
    if (!canvas) return {}
    const records = canvas.page.toJSON('all', { texture: true })
    const displays = canvas.modes.curSubEditMode?.completeRecords?.(records) ?? records
    return {
      displays: displays.sort((a, b) => b.zOrder - a.zOrder),
      layerData: structuredClone(canvas.elements.layers),
      currentLayer: canvas.defaults.displayConfig.layerColor ?? DEFAULT_LAYER_COLOR,
      groupData: structuredClone(canvas.elements.groups),
    }
  }

  /** The page is about to leave the canvas: until now its elements were only there. */
  protected keepShownContent(): void {
    Object.assign(this.getCanvasDataById() ?? {}, this.shownContent)
    triggerRef(this.canvasDataListRef)
  }

  realTimeCanvasData(): CanvasPageData[] {
    return this.canvasDataList.map((page) => (page.id === this.currentId ? { ...page, ...this.shownContent } : page))
  }

  // What the canvas does itself

  undo(): void {
    this.currentCanvas?.history.undo()
  }

  redo(): void {
    this.currentCanvas?.history.redo()
  }

  deleteSelectedElement(): void {
    removeSelected(this.requireCanvas())
  }

  lockElement(): void {
    updateLockAspectRatio(this.requireCanvas())
  }

  clearAllElement(): void {
    this.currentCanvas?.page.remove('all', false)
  }

  clearCanvasSelected(): void {
    this.currentCanvas?.selection.clear()
  }

  finishCurMode(): void {
    this.currentCanvas?.modes.finishCurMode()
  }

  exportSelectedJSON(texture = true): DisplayJSON[] {
    return this.currentCanvas?.page.toJSON('selected', { texture }) ?? []
  }

  exportCanvasJSON(texture = true): DisplayJSON[] {
    return this.currentCanvas?.page.toJSON('all', { texture }) ?? []
  }

  isSelectMode(): boolean {
    const { curMode, curSubEditMode } = this.currentCanvas?.modes ?? {}
    return curMode === EDIT_MODE.SELECT && !curSubEditMode
  }

  /** In steps that grow with the scale. */
  zoom(isCloser: boolean): void {
    this.currentCanvas?.viewport.zoomStep(isCloser)
  }

  canvasEventOn(event: string, listener: (...args: any[]) => void, isOnce = false): void {
    if (isOnce) this.currentCanvas?.once(event, listener)
    else this.currentCanvas?.on(event, listener)
  }

  canvasEventOff(event: string, listener: (...args: any[]) => void): void {
    this.currentCanvas?.off(event, listener)
  }

  selectSpecDisplays(ids: string[]): void {
    this.currentCanvas?.selection.setIds(ids)
  }

  unRegisterPluginByType(type: string): void {
    this.currentCanvas?.plugins.unregisterType(type)
  }
}
