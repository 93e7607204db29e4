import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { updateDisplayConfig } from '@/canvas/core/actions/attributes'
import { importRecords } from '@/canvas/core/actions/import'
import { translateAll } from '@/canvas/core/actions/transform'
import { EDIT_MODE } from '@/canvas/core/constants'
import type { DCanvas } from '@/canvas/core/d-canvas'
import { getCanvasData, type CanvasDataItem, type CanvasDataOptions } from '@/canvas/core/export/job-data'
import { getDisplaysShot } from '@/canvas/core/export/shots'
import type { BackdropOptions } from '@/canvas/core/viewport/backdrop'
import type { GridOptions } from '@/canvas/core/viewport/grid'
import { VIEWPORT_ALIGN } from '@/canvas/core/viewport/placement'
import { isGroupTag, type DisplayJSON } from '@/canvas/scene/display/types'
import type { TextPaths } from '@/canvas/scene/fonts/missing-fonts'
import { loadImg } from '@/canvas/scene/image/load'
import { newId } from '@/common/ids'
import type { Point } from '@/geometry'
import { isPad } from '@/kit'
import { upgradeProjectCanvases } from '../files/migrate'
import type { ProjectData } from '../files/project-file'
import { inTurn } from '../turns'
import { PageBackgrounds } from './backgrounds'
import { bindCanvas, createCanvas } from './canvas-factory'
import { PageCovers } from './covers'
import { ElementClipboard } from './element-clipboard'
import { ElementInsert } from './insert'
import { DEFAULT_LAYER_COLOR } from './layer-colors'
import { LayerList } from './layer-list'
import { PageHistories } from './page-histories'
import { PageList } from './pages'
import { PanelSelection } from './panel-selection'
import { PanelStates } from './panel-states'
import { ShapeCombiner } from './shapes'
import { createShownPages } from './shown-pages'
import type { CanvasPageData, LoadData } from './types'

const AREA_COVER_DELAY = 200

interface AreaRequest {
  pageId: string
  option: BackdropOptions & { gridOption?: Partial<GridOptions> }
}

/** Through which all screens work with the pages of the open project. Here its parts are joined. */
export class CanvasManager {
  readonly pages = new PageList()
  readonly backgrounds = new PageBackgrounds(this.pages)
  readonly panels = new PanelStates()
  readonly histories = new PageHistories(this.pages, {
    page: (id) => {
      this.backgrounds.drop(id)
      this.panels.drop(id)
    },
    project: (id) => this.panels.dropProject(id),
  })
  readonly covers = new PageCovers(this.pages)
  readonly selection = new PanelSelection(this.pages)
  readonly layers = new LayerList(this.pages)
  readonly insert = new ElementInsert(this.pages)
  readonly clipboard = new ElementClipboard(this.pages, this.selection, this.insert)
  readonly shapes = new ShapeCombiner(this.pages)
  readonly shownPages = createShownPages(this.pages)
  /** The tool with which the user works above the canvas: meanwhile nothing else comes onto it. */
  coveringTool: { keep(): Promise<void> } | undefined
  /** The version of the open project's file. */
  version: string | undefined

  /** Shows a project, or a new empty page. */
  async load(element?: HTMLElement, data?: LoadData): Promise<void> {
    const converted = data && (await this.prepare(data))
    this.showProject(element, data, converted)
  }

  /** Does all that may fail or ask the user, before anything changes. */
  async prepare(data: LoadData): Promise<TextPaths[] | undefined> {
    await this.preparePictures(data)
    return this.checkFonts(data.canvasDataList, data.canvasId, data.version)
  }

  showProject(element?: HTMLElement, data?: LoadData, converted?: TextPaths[]): void {
    this.covers.wait()
    this.pages.canvas?.modes.finishCurMode()
    this.histories.keep()
    this.version = data?.version
    const canvas = this.pages.canvas ?? createCanvas(element)
    const page = data?.canvasDataList.find(({ id }) => id === data.canvasId) ?? this.pages.create(newId(), 0)
    if (data) this.pages.setList(data.canvasDataList)
    else this.pages.listRef.value = [page]
    this.showPage(canvas, page, converted)
    canvas.viewport.fitToScreen()
    this.covers.idMapping = data?.idMapping ?? new Map()
    this.pages.shown = this.pages.titles()
  }

  /** Shows another page. Answers which one is shown then. */
  openPage(id: string): Promise<string> {
    return inTurn(async () => {
      const page = this.pages.find(id)
      const { canvas } = this.pages
      if (id === this.pages.currentId || !page || !canvas) return this.pages.currentId
      canvas.modes.finishCurMode()
      this.covers.wait()
      this.covers.renew()
      const converted = await this.checkFonts([page], id, this.version)
      this.pages.keepShown()
      this.histories.keep()
      this.showPage(canvas, page, converted)
      return id
    })
  }

  /** The last page stays. The one that is shown first gives way to its neighbour. */
  async removePage(id: string): Promise<void> {
    const pages = this.pages.list
    const index = pages.findIndex((page) => page.id === id)
    if (index < 0 || pages.length < 2) return
    if (id === this.pages.currentId) await this.openPage(pages[index ? index - 1 : 1].id)
    this.pages.list = this.pages.list.filter((page) => page.id !== id)
    this.histories.removePage(id)
    void services.projectStore.pictures.remove(id)
  }

  /** The canvas takes a page's content and its history. */
  private showPage(canvas: DCanvas, page: CanvasPageData, converted?: TextPaths[]): void {
    const { id, displays, layerData, groupData, currentLayer = DEFAULT_LAYER_COLOR } = page
    this.selection.follow()
    canvas.modes.updateEditMode(EDIT_MODE.SELECT)
    canvas.selection.clear()
    canvas.page.remove('all', { tells: false })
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
    this.pages.incomingId = id
    this.covers.ofProject = undefined
    const stack = this.histories.of(id)
    const isKnown = !!stack.initOperation
    canvas.history.stack = stack
    if (displays?.length)
      importRecords(canvas, displays, {
        createNewID: false,
        makesStep: false,
        autoSelected: false,
        createNewGroupTag: false,
        ignoreUpdateZOrder: true,
      })
    // The canvas has them from now on: once is enough.
    page.displays = []
    if (converted) this.replaceTexts(canvas, id, converted)
    if (!isKnown) canvas.history.begin()
    this.pages.setCanvas(canvas, id)
    this.pages.currentId = id
    this.backgrounds.follow(id)
    this.layers.follow()
  }

  /** Texts whose font is missing have become paths. */
  private replaceTexts(canvas: DCanvas, pageId: string, converted: readonly TextPaths[]): void {
    for (const { paths, text, canvasId } of converted) {
      if (canvasId !== pageId) continue
      const tag = paths.find(({ groupTag }) => isGroupTag(groupTag))?.groupTag ?? 'g-temp'
      for (const path of paths) if (!isGroupTag(path.groupTag)) path.groupTag = tag
      canvas.page.remove([text.id], { tells: false })
      importRecords(canvas, paths, {
        makesStep: false,
        autoSelected: false,
        createNewGroupTag: tag === 'g-temp',
        groupTags: [tag],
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

  /** Shows the canvas in an element. */
  showIn(element: HTMLElement): HTMLCanvasElement | undefined {
    const { canvas } = this.pages
    if (canvas) bindCanvas(canvas, element)
    return canvas?.view
  }

  // The machine

  /** Gives a page the work area of its machine. */
  updateCanvasArea({ pageId, option }: AreaRequest): void {
    const { width, height, gridOption, angle = 0, offsetX, offsetY, bgMaskSize } = option
    const canvas = this.pages.canvasOf(pageId)
    const align = isPad() ? VIEWPORT_ALIGN.AUTO : VIEWPORT_ALIGN.TOP_LEFT
    canvas?.viewport.resizeWorld(width, height, align, gridOption ?? { cellSize2: 100 })
    canvas?.viewport.updateBackgroundImage({ angle, offsetX, offsetY, bgMaskSize })
    this.covers.renewSoon(AREA_COVER_DELAY)
  }

  /** The open page's material lies elsewhere on the canvas from now on, and with it all of the design. */
  moveDesign(way: Point): void {
    const { canvas } = this.pages
    if (!canvas) return
    canvas.modes.finishCurMode()
    // A tool leaves its element selected, and pads would show the selection in the place of the page's settings.
    canvas.selection.clear()
    translateAll(canvas, way)
    this.histories.followMove(canvas.history, way)
  }

  /** Lets what is dragged snap to its neighbours, if the user wants it; while it is suspended, nothing does. */
  changeAutoSnapping(isSuspended = false): void {
    const enableAdsorb = !isSuspended && services.settingManager.enable_snapping.value
    this.pages.canvas?.plugins.find('guideLine')?.updateConfig?.({ enableAdsorb })
  }

  // Jobs

  /** The whole project as a file holds it. */
  async toJson(): Promise<ProjectData> {
    const { assembleProject } = await import('../files/assemble-project')
    return structuredClone(await assembleProject())
  }

  async getCanvasData(options?: CanvasDataOptions): Promise<CanvasDataItem[]> {
    return getCanvasData(this.pages.requireCanvas(), options)
  }

  /** A picture of elements, in so many pixels a millimetre. */
  drawElements(ids: string[], scaleNum?: number) {
    const { canvas } = this.pages
    return canvas && getDisplaysShot(canvas, canvas.elements.find({ ids }), { scaleNum })
  }

  /** Elements of the page, as far as their processing values depend on them. */
  get canvasDisplays(): Pick<DisplayJSON, 'id' | 'type' | 'isFill'>[] {
    return this.pages.records().map(({ id, type, isFill }) => ({ id, type, isFill }))
  }
}

export const dCanvasManager = new CanvasManager()
