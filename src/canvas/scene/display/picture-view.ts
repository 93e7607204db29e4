import { Sprite, Texture } from 'pixi.js'
import { askForFrame, createPictureTexture } from '../../renderer'
import type { AdjustStep } from '../image/adjust'
import { AdjustedPicture } from '../image/adjusted-picture'
import { drawImageOnCanvas, type ImageSource } from '../image/convert'
import type { Pixels } from '../image/filters'

/** Once a slider rests for so many milliseconds, the whole picture is read and adjusted. */
const SLIDER_REST_MS = 100

/**
 * Shows a picture as its adjustments make it: at once in fewer pixels, and in all of them when nothing changes any
 * more.
 */
export class PictureView extends Sprite {
  picture: AdjustedPicture | undefined
  private isTextureShared = false
  private finishing: ReturnType<typeof setTimeout> | undefined

  constructor() {
    super(Texture.EMPTY)
  }

  override destroy(): void {
    clearTimeout(this.finishing)
    const { texture } = this
    super.destroy()
    if (!this.isTextureShared && texture !== Texture.EMPTY) texture.destroy(true)
    this.picture = undefined
  }

  /** Shows another picture from now on. */
  take(source: ImageSource, steps: readonly AdjustStep[]): void {
    this.picture = new AdjustedPicture(source)
    this.picture.adjust(steps)
    this.showPicture()
  }

  adjust(steps: readonly AdjustStep[]): void {
    if (this.picture?.adjust(steps)) this.showPicture()
  }

  private showPicture(): void {
    const { picture } = this
    if (!picture?.size.width || !picture.size.height) return
    clearTimeout(this.finishing)
    this.show(picture.preview())
    if (!picture.isFinished) this.finishing = setTimeout(() => this.showWhole(picture), SLIDER_REST_MS)
  }

  /** Shows the adjusted picture in all its pixels as soon as they are known. */
  private async showWhole(picture: AdjustedPicture): Promise<void> {
    await picture.prepare()
    if (this.picture === picture && picture.isFinished) this.show(picture.finished)
  }

  private show(source: ImageSource | readonly Pixels[]): void {
    const { texture: old, isTextureShared } = this
    if (old.source.resource === source) return this.refresh()
    this.texture = createPictureTexture(source)
    if (!isTextureShared && old !== Texture.EMPTY) old.destroy(true)
    this.isTextureShared = false
  }

  /** Shows what was drawn on the picture's canvas since. */
  refresh(): void {
    this.texture.source.update()
    askForFrame(this)
  }

  /** The adjusted picture in all its pixels, which is shown from now on. */
  finish(): ImageSource | undefined {
    const { picture } = this
    clearTimeout(this.finishing)
    const source = picture?.finish()
    if (source && this.texture.source.resource !== source) this.show(source)
    return source
  }

  /** The canvas behind the picture; what is drawn on it shows once the view is refreshed. */
  getCanvas(): { canvas: HTMLCanvasElement; ctx: CanvasRenderingContext2D } | undefined {
    const source = this.finish()
    if (!source) return undefined
    const canvas = source instanceof HTMLCanvasElement ? source : drawImageOnCanvas(source)
    const ctx = canvas.getContext('2d')
    if (ctx && canvas !== source) this.show(canvas)
    return ctx ? { canvas, ctx } : undefined
  }

  /** Shows the pixels of another view without a copy of them. */
  share(other: PictureView): void {
    other.finish()
    this.picture = other.picture
    this.isTextureShared = true
    this.texture = other.texture
  }
}
