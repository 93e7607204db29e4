import { ref } from 'vue'
import type { BackdropOptions, LocalBackgroundOptions } from '@/canvas/core/viewport/backdrop'
import type { PageList } from './pages'

interface BackgroundStatus {
  showBackground: boolean
  option: BackdropOptions
  img: unknown
}

/** The machine's pictures of its bed: each page has its own. */
export class PageBackgrounds {
  private readonly backgrounds = new Map<string, BackgroundStatus>()
  private readonly closeUps = new Map<string, { img: unknown; option: LocalBackgroundOptions }>()
  private readonly isVisible = ref(false)
  private readonly hasPicture = ref(false)
  private readonly hasLocalPicture = ref(false)

  constructor(private readonly pages: PageList) {}

  get isShown(): boolean {
    return this.isVisible.value
  }
  get exists(): boolean {
    return this.hasPicture.value
  }
  get hasCloseUp(): boolean {
    return this.hasLocalPicture.value
  }

  lay(option: BackdropOptions, img: unknown, pageId = this.pages.currentId): void {
    if (!pageId) return
    const showBackground = this.backgrounds.get(pageId)?.showBackground ?? true
    this.backgrounds.set(pageId, { showBackground, option, img })
    if (pageId === this.pages.currentId) this.follow(pageId)
  }

  toggle(isVisible: boolean, pageId = this.pages.currentId): void {
    const background = this.backgrounds.get(pageId)
    if (background) background.showBackground = isVisible
    if (pageId === this.pages.currentId) this.show(isVisible)
  }

  private show(isVisible: boolean): void {
    const { canvas } = this.pages
    if (canvas) canvas.viewport.bgContainer.visible = isVisible
    this.isVisible.value = isVisible
  }

  remove(pageId = this.pages.currentId, isRemoved = false): void {
    if (isRemoved) this.backgrounds.delete(pageId)
    this.pages.canvas?.viewport.destroyBackgroundImage()
    this.hasPicture.value = false
  }

  layCloseUp(img: unknown, option: LocalBackgroundOptions | null, pageId = this.pages.currentId): void {
    if (img && option) this.closeUps.set(pageId, { img, option })
    else this.closeUps.delete(pageId)
    if (pageId === this.pages.currentId) this.showCloseUp()
  }

  private showCloseUp(): void {
    const { img, option = null } = this.closeUps.get(this.pages.currentId) ?? {}
    this.pages.canvas?.viewport.setLocalBackgroundImage(img, option)
    this.hasLocalPicture.value = !!img
  }

  /** The page that is shown now has its own. */
  follow(pageId: string): void {
    const background = this.backgrounds.get(pageId)
    const { canvas } = this.pages
    if (background) canvas?.viewport.updateBackgroundImage(background.option, background.img)
    else canvas?.viewport.destroyBackgroundImage()
    this.hasPicture.value = !!background
    this.show(background?.showBackground ?? true)
    this.showCloseUp()
  }

  /** Another machine sees another bed. */
  clear(): void {
    for (const id of this.pages.ids()) {
      this.backgrounds.delete(id)
      this.closeUps.delete(id)
    }
    this.follow(this.pages.currentId)
  }

  drop(pageId: string): void {
    this.backgrounds.delete(pageId)
    this.closeUps.delete(pageId)
  }
}
