import { ref } from 'vue'
import type { BackdropOptions, LocalBackgroundOptions } from '@/canvas/core/viewport/backdrop'
import { PageHistories } from './page-histories'

interface BackgroundStatus {
  showBackground: boolean
  option: BackdropOptions
  img: unknown
}

/** The machine's pictures of its bed: each page has its own. */
export class PageBackgrounds extends PageHistories {
  private readonly backgrounds = new Map<string, BackgroundStatus>()
  private readonly localPictures = new Map<string, { img: unknown; option: LocalBackgroundOptions }>()
  private readonly isVisible = ref(false)
  private readonly hasPicture = ref(false)
  private readonly hasLocalPicture = ref(false)

  get backgroundVisible(): boolean {
    return this.isVisible.value
  }
  set backgroundVisible(isVisible: boolean) {
    this.isVisible.value = isVisible
  }
  get hasBackgroundImage(): boolean {
    return this.hasPicture.value
  }
  set hasBackgroundImage(hasPicture: boolean) {
    this.hasPicture.value = hasPicture
  }
  get hasCloseImg(): boolean {
    return this.hasLocalPicture.value
  }

  /** Placement and picture by page. */
  get canvasBgImageMap(): Map<string, [BackdropOptions, unknown]> {
    return new Map([...this.backgrounds].map(([id, { option, img }]) => [id, [option, img]]))
  }

  updateCanvasBackdrop(option: BackdropOptions, img: unknown, pageId = this.currentId): void {
    if (!pageId) return
    const showBackground = this.backgrounds.get(pageId)?.showBackground ?? true
    this.backgrounds.set(pageId, { showBackground, option, img })
    if (pageId === this.currentId) this.onPageShown(pageId)
  }

  switchBackgroundVisible(isVisible: boolean, pageId = this.currentId): void {
    const background = this.backgrounds.get(pageId)
    if (background) background.showBackground = isVisible
    if (pageId === this.currentId) this.showBackground(isVisible)
  }

  private showBackground(isVisible: boolean): void {
    const canvas = this.currentCanvas
    if (canvas) canvas.viewport.bgContainer.visible = isVisible
    this.backgroundVisible = isVisible
  }

  cleanCanvasBackdrop(pageId = this.currentId, isRemoved = false): void {
    if (isRemoved) this.backgrounds.delete(pageId)
    this.currentCanvas?.viewport.destroyBackgroundImage()
    this.hasBackgroundImage = false
  }

  updateLocalImg(img: unknown, option: LocalBackgroundOptions | null, pageId = this.currentId): void {
    if (img && option) this.localPictures.set(pageId, { img, option })
    else this.localPictures.delete(pageId)
    if (pageId === this.currentId) this.showLocalPicture()
  }

  private showLocalPicture(): void {
    const { img, option = null } = this.localPictures.get(this.currentId) ?? {}
    this.currentCanvas?.viewport.setLocalBackgroundImage(img, option)
    this.hasLocalPicture.value = !!img
  }

  hasLocalImg(): boolean {
    return this.localPictures.has(this.currentId)
  }

  /** Another machine sees another bed. */
  clearProjectCanvasBgImageMap(): void {
    for (const id of this.allCurrentIds()) {
      this.backgrounds.delete(id)
      this.localPictures.delete(id)
    }
    this.onPageShown(this.currentId)
  }

  protected override onPageShown(pageId: string): void {
    super.onPageShown(pageId)
    const background = this.backgrounds.get(pageId)
    const canvas = this.currentCanvas
    if (background) canvas?.viewport.updateBackgroundImage(background.option, background.img)
    else canvas?.viewport.destroyBackgroundImage()
    this.hasBackgroundImage = !!background
    this.showBackground(background?.showBackground ?? true)
    this.showLocalPicture()
  }

  protected override dropPage(pageId: string): void {
    super.dropPage(pageId)
    this.backgrounds.delete(pageId)
    this.localPictures.delete(pageId)
  }
}
