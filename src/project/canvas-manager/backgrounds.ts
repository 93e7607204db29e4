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

  /** Lays a picture under the open page. */
  lay(option: BackdropOptions, img: unknown): void {
    const { currentId } = this.pages
    if (!currentId) return
    const showBackground = this.backgrounds.get(currentId)?.showBackground ?? true
    this.backgrounds.set(currentId, { showBackground, option, img })
    this.follow(currentId)
  }

  /** Shows or hides the open page's picture; the page keeps it. */
  toggle(isVisible: boolean): void {
    const background = this.backgrounds.get(this.pages.currentId)
    if (background) background.showBackground = isVisible
    this.show(isVisible)
  }

  private show(isVisible: boolean): void {
    const { canvas } = this.pages
    if (canvas) canvas.viewport.bgContainer.visible = isVisible
    this.isVisible.value = isVisible
  }

  /** Removes the open page's picture for good. */
  remove(): void {
    this.backgrounds.delete(this.pages.currentId)
    this.takeOff()
  }

  /** Takes the picture off the canvas. The page has it again when it is shown the next time. */
  takeOff(): void {
    this.pages.canvas?.viewport.destroyBackgroundImage()
    this.hasPicture.value = false
  }

  /** Lays a sharper picture of a part of the bed over the other one. */
  layCloseUp(img: unknown, option: LocalBackgroundOptions | null): void {
    const { currentId } = this.pages
    if (img && option) this.closeUps.set(currentId, { img, option })
    else this.closeUps.delete(currentId)
    this.showCloseUp()
  }

  /** Removes the sharper pictures of all pages, which share one bed. */
  removeCloseUps(): void {
    this.closeUps.clear()
    this.showCloseUp()
  }

  private showCloseUp(): void {
    const { img, option = null } = this.closeUps.get(this.pages.currentId) ?? {}
    this.pages.canvas?.viewport.setLocalBackgroundImage(img, option)
    this.hasLocalPicture.value = !!img
  }

  /** Shows the pictures of the page that is shown now. */
  follow(pageId: string): void {
    const background = this.backgrounds.get(pageId)
    const { canvas } = this.pages
    if (background) canvas?.viewport.updateBackgroundImage(background.option, background.img)
    else canvas?.viewport.destroyBackgroundImage()
    this.hasPicture.value = !!background
    this.show(background?.showBackground ?? true)
    this.showCloseUp()
  }

  /** Removes the pictures of all pages: another machine sees another bed. */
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
