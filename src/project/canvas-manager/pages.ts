import { computed, ref, shallowReactive, shallowRef, triggerRef } from 'vue'
import { EDIT_MODE } from '@/canvas/core/constants'
import type { DCanvas } from '@/canvas/core/d-canvas'
import type { DisplayQuery } from '@/canvas/core/page'
import type { DisplayJSON, DisplayJSONOptions } from '@/canvas/scene/display/types'
import { newId } from '@/common/ids'
import { DEFAULT_LAYER_COLOR } from './layer-colors'
import type { CanvasIdentity, CanvasPageData } from './types'

export const NO_CANVAS = 'canvas is not exist'

/** Milliseconds after which work that waits for a finger to be lifted looks again. */
export const RELEASE_DELAY = 200
/** Milliseconds for which a finger that is heard of no more counts as resting on the canvas. */
const LONGEST_REST = 10_000

/** The name that a page begins with; its word follows the language. */
const titleOf = (index: number) => `{panel} ${index + 1}`

/** The pages of the open project, and the one canvas that shows one of them. */
export class PageList {
  /** The canvas by the page that it shows; there is one at most. */
  readonly canvasMap = shallowReactive(new Map<string, DCanvas>())
  readonly currentIdRef = ref('')
  /** Entries change in place and are replaced in a new list: their pictures are too large to be watched. */
  readonly listRef = shallowRef<CanvasPageData[]>([])
  readonly shownRef = shallowRef<CanvasIdentity[]>([])
  private readonly isEmptyRef = computed(() => this.canvasMap.size === 0)

  /** The page whose content the canvas is taking in. */
  incomingId = ''
  private heldUntil = 0

  get isEmpty(): boolean {
    return this.isEmptyRef.value
  }

  get currentId(): string {
    return this.currentIdRef.value
  }
  set currentId(id: string) {
    this.incomingId = id
    this.currentIdRef.value = id
  }

  // The canvas

  get canvas(): DCanvas | undefined {
    return this.canvasMap.get(this.currentId)
  }

  canvasOf(id = this.currentId): DCanvas | undefined {
    return this.canvasMap.get(id)
  }

  setCanvas(canvas: DCanvas, id: string): void {
    this.canvasMap.clear()
    this.canvasMap.set(id, canvas)
  }

  /** The canvas, for what only the open editor can ask. */
  requireCanvas(): DCanvas {
    const { canvas } = this
    if (!canvas) throw new Error(NO_CANVAS)
    return canvas
  }

  /** Whether a finger, or a mouse's button, is down on the canvas. What takes long waits for it. */
  get isHeld(): boolean {
    return performance.now() < this.heldUntil
  }
  noteHold(isHeld: boolean): void {
    this.heldUntil = isHeld ? performance.now() + LONGEST_REST : 0
  }

  isSelecting(): boolean {
    const { curMode, curSubEditMode } = this.canvas?.modes ?? {}
    return curMode === EDIT_MODE.SELECT && !curSubEditMode
  }

  // The list of pages

  get list(): CanvasPageData[] {
    return this.listRef.value
  }
  set list(pages: CanvasPageData[]) {
    this.listRef.value = pages
    const pictures = new Map(this.shown.map(({ id, img }) => [id, img]))
    this.shown = pages.map(({ id, title }) => ({ id, title, img: pictures.get(id) }))
  }

  /** The pages as the panel lists them. */
  get shown(): CanvasIdentity[] {
    return this.shownRef.value
  }
  set shown(identities: CanvasIdentity[]) {
    this.shownRef.value = identities
  }

  setList(pages: CanvasPageData[]): void {
    for (const page of pages) page.currentLayer ??= page.displays?.at(-1)?.layerTag ?? DEFAULT_LAYER_COLOR
    this.listRef.value = pages
  }

  create(id: string, index: number): CanvasPageData {
    return { id, title: titleOf(index), displays: [], layerData: {}, groupData: {}, currentLayer: DEFAULT_LAYER_COLOR }
  }

  add(): string {
    const id = newId()
    const titles = this.list.map(({ title }) => title)
    let index = titles.length
    // After a page was removed, its follower has the number.
    while (titles.includes(titleOf(index))) index++
    this.list = [...this.list, this.create(id, index)]
    return id
  }

  rename(id: string, title: string): void {
    const page = this.find(id)
    if (!page) return
    // The entry stays the same one: it is known to be in today's form.
    page.title = title
    this.list = [...this.list]
  }

  sort(from: number, to: number): void {
    const move = <T>(list: readonly T[]): T[] => {
      const sorted = [...list]
      sorted.splice(to, 0, ...sorted.splice(from, 1))
      return sorted
    }
    this.listRef.value = move(this.list)
    this.shown = move(this.shown)
  }

  find(id = this.currentId): CanvasPageData | undefined {
    return this.list.find((page) => page.id === id)
  }

  ids(): string[] {
    return this.list.map(({ id }) => id)
  }

  titles(): CanvasIdentity[] {
    return this.list.map(({ id, title }) => ({ id, title }))
  }

  // What they hold

  /** The records of the open page; none without a canvas. */
  records(query: DisplayQuery = 'all', options?: DisplayJSONOptions): DisplayJSON[] {
    return this.canvas?.page.toJSON(query, options) ?? []
  }

  /** Content of the canvas, as its page is stored. */
  private get shownContent(): Partial<CanvasPageData> {
    const { canvas } = this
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
  keepShown(): void {
    Object.assign(this.find() ?? {}, this.shownContent)
    triggerRef(this.listRef)
  }

  /** The pages as they are at this moment. */
  read(): CanvasPageData[] {
    return this.list.map((page) => (page.id === this.currentId ? { ...page, ...this.shownContent } : page))
  }
}
