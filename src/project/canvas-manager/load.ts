import { noop } from 'es-toolkit'
import { ref } from 'vue'
import { readAsDataUrl } from '@/common/data-url'
import { newId } from '@/common/ids'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { updateDisplayConfig } from '@/canvas/core/actions/attributes'
import { importDisplayJSON } from '@/canvas/core/actions/import'
import { EDIT_MODE } from '@/canvas/core/constants'
import type { DCanvas } from '@/canvas/core/d-canvas'
import { getPageShots, type PageShots } from '@/canvas/core/export/shots'
import { isGroupTag } from '@/canvas/scene/display/types'
import type { TextPaths } from '@/canvas/scene/fonts/missing-fonts'
import { loadImg } from '@/canvas/scene/image/load'
import { upgradeProjectCanvases } from '../files/migrate'
import { inTurn } from '../turns'
import { bindCanvas, createCanvas } from './canvas-factory'
import { DEFAULT_LAYER_COLOR } from './layer-colors'
import { SelectionLayers } from './selection-layers'
import type { CanvasIdentity, CanvasPageData, LoadData, PagePicture } from './types'

const COVER_DELAY = 5000
const COVER_SCALE = 2

/** A PNG as a data address. The browser packs it beside the page's own work. */
const packPicture = (canvas: HTMLCanvasElement): Promise<string> =>
  new Promise((resolve, reject) =>
    canvas.toBlob((file) => (file ? readAsDataUrl(file).then(resolve, reject) : reject(new Error('no picture')))),
  )

/** Puts pages on the canvas, and keeps a picture of each for the list of pages. */
export class CanvasLoad extends SelectionLayers {
  /** Of the open project's file. */
  version: string | undefined
  /** From the new ids of its pages to those in the file, under which their pictures lie. */
  private idMapping = new Map<string, string>()
  private coverTimer: ReturnType<typeof setTimeout> | undefined
  /** Goes up when something was changed that is to be saved, though no new picture tells of it. */
  readonly changesInTool = ref(0)
  /** All that lies on the page, as a data address; good until something changes. */
  private projectCover: Promise<string> | undefined

  /** Shows a project, or a new empty page. */
  async load(element?: HTMLElement, data?: LoadData): Promise<void> {
    const converted = data && (await this.prepare(data))
    this.showProject(element, data, converted)
  }

  /** What may fail or ask the user comes before anything changes. */
  async prepare(data: LoadData): Promise<TextPaths[] | undefined> {
    await this.preparePictures(data)
    return this.checkFonts(data.canvasDataList, data.canvasId, data.version)
  }

  showProject(element?: HTMLElement, data?: LoadData, converted?: TextPaths[]): void {
    this.clearCoverTimer()
    this.currentCanvas?.modes.finishCurMode()
    this.keepHistory()
    this.version = data?.version
    const canvas = this.currentCanvas ?? createCanvas(element)
    const page = data?.canvasDataList.find(({ id }) => id === data.canvasId) ?? this.createPage(newId(), 0)
    if (data) this.loadCanvasDataList(data.canvasDataList)
    else this.canvasDataListRef.value = [page]
    this.showPage(canvas, page, converted)
    canvas.viewport.fitToScreen()
    this.idMapping = data?.idMapping ?? new Map()
    this.cnvIdentities = this.cvnMsgList()
  }

  createCanvas(element?: HTMLElement): Promise<void> {
    return this.load(element)
  }

  loadCanvas(data?: LoadData): Promise<void> {
    return this.load(undefined, data)
  }

  /** Shows another page. */
  changeSingleCanvas(id: string): Promise<string> {
    return inTurn(async () => {
      const page = this.getCanvasDataById(id)
      const canvas = this.currentCanvas
      if (id === this.currentId || !page || !canvas) return this.currentId
      canvas.modes.finishCurMode()
      this.clearCoverTimer()
      this.noticeCanvasCover()
      const converted = await this.checkFonts([page], id, this.version)
      this.keepShownContent()
      this.keepHistory()
      this.showPage(canvas, page, converted)
      return id
    })
  }

  /** The last page stays. The one that is shown first gives way to its neighbour. */
  async removePage(id: string): Promise<void> {
    const pages = this.canvasDataList
    const index = pages.findIndex((page) => page.id === id)
    if (index < 0 || pages.length < 2) return
    if (id === this.currentId) await this.changeSingleCanvas(pages[index ? index - 1 : 1].id)
    this.canvasDataList = this.canvasDataList.filter((page) => page.id !== id)
    this.deleteCanvasId(id)
    void services.projectStore.deleteMultiCanvasShotImg(id)
  }

  /** The canvas takes a page's content and its history. */
  private showPage(canvas: DCanvas, page: CanvasPageData, converted?: TextPaths[]): void {
    const { id, displays, layerData, groupData, currentLayer = DEFAULT_LAYER_COLOR } = page
    this.upDataSelectEle()
    canvas.modes.updateEditMode(EDIT_MODE.SELECT)
    canvas.selection.clear()
    canvas.page.remove('all', false)
    canvas.elements.layers = {}
    canvas.elements.groups = {}
    canvas.elements.layerNames = Object.fromEntries(
      Object.entries(layerData ?? {}).map(([key, { name }]) => [key, name]),
    )
    updateDisplayConfig(canvas, {
      originLayerData: structuredClone(layerData ?? {}),
      groupData: structuredClone(groupData ?? {}),
      layerColor: currentLayer,
      layerTag: currentLayer,
      updateCanvasDisplay: false,
    })
    this.immediatelyCurrentId = id
    this.projectCover = undefined
    const stack = this.getOperationStack(id)
    const isKnown = !!stack.initOperation
    canvas.history.stack = stack
    if (displays?.length)
      importDisplayJSON(canvas, displays, {
        createNewID: false,
        needRecord: false,
        autoSelected: false,
        createNewGroupTag: false,
        ignoreUpdateZOrder: true,
        returnType: 'id',
      })
    // From now on the canvas has them: once is enough.
    page.displays = []
    if (converted) this.replaceTexts(canvas, id, converted)
    if (!isKnown) canvas.history.begin()
    this.setCanvas(canvas, id)
    this.currentId = id
    this.handleLayerRecord()
  }

  /** Texts whose font is missing have become paths. */
  private replaceTexts(canvas: DCanvas, pageId: string, converted: readonly TextPaths[]): void {
    for (const { paths, text, canvasId } of converted) {
      if (canvasId !== pageId) continue
      const tag = paths.find(({ groupTag }) => isGroupTag(groupTag))?.groupTag ?? 'g-temp'
      for (const path of paths) if (!isGroupTag(path.groupTag)) path.groupTag = tag
      canvas.page.remove([text.id], false)
      importDisplayJSON(canvas, paths, {
        needRecord: false,
        autoSelected: false,
        createNewGroupTag: tag === 'g-temp',
        groupTags: [tag],
        returnType: 'id',
      })
    }
  }

  /** Pictures are decoded before they are shown: one that is damaged must not stop the others. */
  private async preparePictures({ canvasDataList, canvasId }: LoadData): Promise<void> {
    const { displays = [] } = canvasDataList.find(({ id }) => id === canvasId) ?? {}
    for (const { base64, id } of displays)
      if (base64) await loadImg(base64).catch((error) => appLogger.warn('a picture cannot be decoded', id, error))
  }

  private async checkFonts(pages: CanvasPageData[], shownId: string, version = '0.0.0.0') {
    const { fonts, modal } = services
    const shown = pages.filter(({ id }) => id === shownId)
    await fonts.getGroupedFontList()
    const findings = upgradeProjectCanvases(shown, fonts.fontManager, version)
    const { convertTextToPathsResults, hasBetaText } = await fonts.checkFontAvailable(findings)
    if (hasBetaText && version.includes('beta')) modal.showBetaTextNotice?.()
    return convertTextToPathsResults
  }

  // On the screen

  updateBinderDom(element: HTMLElement): HTMLCanvasElement | undefined {
    if (this.currentCanvas) bindCanvas(this.currentCanvas, element)
    return this.currentCanvas?.view
  }

  stopCanvas(): void {
    this.currentCanvas?.app.stop()
  }

  // Pictures of the pages

  /** Takes a new picture of the page that is shown. */
  noticeCanvasCover(): void {
    const { currentId: pageId, currentCanvas: canvas } = this
    if (!canvas || !pageId) return
    const shots = this.drawPage(canvas)
    const picture = shots.then(({ area }) => packPicture(area))
    void services.projectStore.saveMultiCanvasShotImg(pageId, picture)
    this.coversUnderWay++
    this.lastCover = this.lastCover
      .then(() => shots)
      .then(({ area, scaleNum }) => {
        const img = { canvas: area, scaleNum }
        this.cnvIdentities = this.cnvIdentities.map((page) => (page.id === pageId ? { ...page, img } : page))
      })
      .catch((error) => appLogger.warn('the picture of a page', error))
      .finally(() => this.coversUnderWay--)
  }
  private coversUnderWay = 0
  /** They take the places of the old ones in their order. */
  private lastCover = Promise.resolve()

  private drawPage(canvas: DCanvas): Promise<PageShots> {
    const shots = getPageShots(canvas, COVER_SCALE)
    this.projectCover = shots.then(({ content }) => packPicture(content))
    // Whoever needs it hears of it.
    this.projectCover.catch(noop)
    return shots
  }

  /** The project's own picture. That of the page was mostly taken a moment ago. */
  getProjectCover(): Promise<string> {
    const isOld = this.coverTimer !== undefined && this.isSelectMode()
    if (!this.projectCover || isOld) void this.drawPage(this.requireCanvas()).catch(noop)
    return this.projectCover!
  }

  noticeCoverDelay(delay = COVER_DELAY): void {
    this.coverTimer ??= setTimeout(() => {
      this.coverTimer = undefined
      // A tool shows the page in its own way: the picture is taken when it is put away.
      if (this.isSelectMode()) this.noticeCanvasCover()
      else this.changesInTool.value++
    }, delay)
  }

  /** The page was changed a moment ago. */
  get isCoverPending(): boolean {
    return this.coverTimer !== undefined || this.coversUnderWay > 0
  }

  clearCoverTimer(): void {
    clearTimeout(this.coverTimer)
    this.coverTimer = undefined
  }
  clearCanvasShot(): void {
    this.clearCoverTimer()
  }

  cvnMsgList(): CanvasIdentity[] {
    return this.canvasDataList.map(({ id, title }) => ({ id, title }))
  }

  /** The stored pictures belong to a project: they can be shown once it is the open one. */
  async showCovers(): Promise<void> {
    const store = services.projectStore
    const renewed = [...this.idMapping]
    this.idMapping.clear()
    for (const [id, oldId] of renewed) await store.moveMultiCanvasShotImg(oldId, id)
    const pictures = await Promise.all(
      this.canvasDataList.map(async ({ id }) => [id, await this.readCover(id)] as const),
    )
    const known = new Map(pictures)
    this.cnvIdentities = this.cvnMsgList().map((page) => ({ ...page, img: known.get(page.id) }))
    this.noticeCanvasCover()
  }

  private async readCover(pageId: string): Promise<PagePicture | undefined> {
    try {
      const dataUrl = await services.projectStore.getMultiCanvasShotImg(pageId)
      if (!dataUrl) return undefined
      const picture = await loadImg(dataUrl)
      const canvas = document.createElement('canvas')
      canvas.width = picture.width
      canvas.height = picture.height
      canvas.getContext('2d')?.drawImage(picture, 0, 0)
      return { canvas, scaleNum: COVER_SCALE }
    } catch {
      return undefined
    }
  }
}
