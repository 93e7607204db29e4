import { noop } from 'es-toolkit'
import { ref } from 'vue'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import type { DCanvas } from '@/canvas/core/d-canvas'
import { getPageShots, type PageShots } from '@/canvas/core/export/shots'
import { loadImg } from '@/canvas/scene/image/load'
import { readAsDataUrl } from '@/common/data-url'
import { RELEASE_DELAY, type PageList } from './pages'
import type { PagePicture } from './types'

const COVER_DELAY = 5000

const COVER_SCALE = 2

/** A PNG as a data address. The browser packs it beside the page's own work. */
const packPicture = (canvas: HTMLCanvasElement): Promise<string> =>
  new Promise((resolve, reject) =>
    canvas.toBlob((file) => (file ? readAsDataUrl(file).then(resolve, reject) : reject(new Error('no picture')))),
  )

/** A picture of each page for the list of pages, and one of the project. */
export class PageCovers {
  /** A count that goes up when something was changed that is to be saved, though no new picture tells of it. */
  readonly changesInTool = ref(0)
  /** The ids of the pages in the file, under which their pictures lie, by their new ones. */
  idMapping = new Map<string, string>()
  private timer: ReturnType<typeof setTimeout> | undefined

  /** All that lies on the page, as a data address; good until something changes. */
  ofProject: Promise<string> | undefined

  private underWay = 0
  /** The last picture under way: they take the places of the old ones in their order. */
  private last = Promise.resolve()

  constructor(private readonly pages: PageList) {}

  renewSoon(delay = COVER_DELAY): void {
    this.timer ??= setTimeout(() => this.takeChange(), delay)
  }

  private takeChange(): void {
    this.timer = undefined
    if (this.pages.isHeld) return this.renewSoon(RELEASE_DELAY)
    // A tool shows the page in its own way: the picture is taken when it is put away.
    if (this.pages.isSelecting()) this.renew()
    else this.changesInTool.value++
  }

  /** Takes a new picture of the page that is shown. */
  renew(): void {
    const { currentId: pageId, canvas } = this.pages
    if (!canvas || !pageId) return
    const shots = this.draw(canvas)
    const picture = shots.then(({ area }) => packPicture(area))
    void services.projectStore.pictures.save(pageId, picture)
    this.underWay++
    this.last = this.last
      .then(() => shots)
      .then(({ area, scaleNum }) => {
        const img = { canvas: area, scaleNum }
        this.pages.shown = this.pages.shown.map((page) => (page.id === pageId ? { ...page, img } : page))
      })
      .catch((error) => appLogger.warn('the picture of a page', error))
      .finally(() => this.underWay--)
  }

  /** Gives up the picture that is due, unless it is under way. */
  wait(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  /** The page was changed a moment ago. */
  get isPending(): boolean {
    return this.timer !== undefined || this.underWay > 0
  }

  private draw(canvas: DCanvas): Promise<PageShots> {
    const shots = getPageShots(canvas, COVER_SCALE)
    this.ofProject = shots.then(({ content }) => packPicture(content))
    // Whoever needs it hears of it.
    this.ofProject.catch(noop)
    return shots
  }

  /**
   * The project's own picture. That of the page was mostly taken a moment ago. Phones may end a hidden page at any
   * time: its work is worth more than a new picture.
   */
  read(): Promise<string> {
    const isOld = this.timer !== undefined && this.pages.isSelecting() && !document.hidden
    if (!this.ofProject || isOld) void this.draw(this.pages.requireCanvas()).catch(noop)
    return this.ofProject!
  }

  /** The stored pictures belong to a project: they can be shown once it is the open one. */
  async show(): Promise<void> {
    const { pictures: stored } = services.projectStore
    const renewed = [...this.idMapping]
    this.idMapping.clear()
    for (const [id, oldId] of renewed) await stored.move(oldId, id)
    const pictures = await Promise.all(this.pages.list.map(async ({ id }) => [id, await this.load(id)] as const))
    const known = new Map(pictures)
    this.pages.shown = this.pages.titles().map((page) => ({ ...page, img: known.get(page.id) }))
    this.renew()
  }

  private async load(pageId: string): Promise<PagePicture | undefined> {
    try {
      const dataUrl = await services.projectStore.pictures.read(pageId)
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
