import { reportFault } from '@/common/faults'
import { Rectangle, Sprite, Texture, type Container, type DestroyOptions } from 'pixi.js'
import { toMerged } from 'es-toolkit'
import type { Point, Size } from '@/geometry'
import { askForFrame, asOwnView, createPictureTexture } from '../../renderer'
import { AdjustedPicture } from '../image/adjusted-picture'
import { createAdjustments, getPixelSteps, pickAdjustments, type ImageAdjustments } from '../image/adjust'
import { downscaleToMaxTexture, drawImageOnCanvas, imageToDataURL, type ImageSource } from '../image/convert'
import { loadImg } from '../image/load'
import { Display } from './display'
import type { DisplayAttributes, DisplayJSON, DisplayJSONOptions } from './types'

/** Once a slider rests for so many milliseconds, the whole picture is adjusted. */
const REST = 250

/** The size of a stored picture in its own space; older files tell it by its size on the page. */
function getStoredSize({ originWidth, originHeight, width, height, scale }: DisplayAttributes): Size | undefined {
  const sizes = [
    { width: originWidth, height: originHeight },
    { width: width! / scale?.x!, height: height! / scale?.y! },
  ]
  return sizes.find((size) => Number.isFinite(size.width) && Number.isFinite(size.height)) as Size | undefined
}

/** The picture of a bitmap: it is loaded, adjusted and shown here. */
export class PictureDisplay extends Display implements ImageAdjustments {
  grayValue!: [number, number]
  sharpness!: number
  brightness!: number
  contrast!: number
  saturation!: number
  colorInverted!: boolean
  filterList!: string[]
  filterAttrsMap!: Record<string, Record<string, unknown>>
  /** The size in the display's own space, whatever the number of pixels. */
  originWidth = 0
  originHeight = 0
  /** Settled when there is a picture, or when it is known that there will be none. */
  override loaded: Promise<void> = Promise.resolve()

  private readonly view = asOwnView(new Sprite(Texture.EMPTY))
  protected picture: AdjustedPicture | undefined
  private address: string | undefined
  private isLoading = false
  /** The next picture tells its size itself. */
  private isSizeOpen = true
  private isTextureShared = false
  private finishing: ReturnType<typeof setTimeout> | undefined

  constructor() {
    super()
    Object.assign(this, createAdjustments())
    this.addChild(this.view)
  }

  /** Begins with an address, a picture, or none yet. A picture may bring the address along that stands for it. */
  protected begin(source: string | ImageSource | undefined, record: DisplayAttributes): void {
    if (typeof source === 'string') return this.parseJSON({ ...record, base64: source })
    this.address = record.base64
    this.parseJSON(record)
    if (source instanceof HTMLImageElement && !source.complete) this.open(source.decode().then(() => source))
    else if (source) this.take(source)
  }

  override destroy(options?: DestroyOptions): void {
    clearTimeout(this.finishing)
    const { texture } = this.view
    super.destroy(options)
    if (!this.isTextureShared && texture !== Texture.EMPTY) texture.destroy(true)
    this.picture = undefined
  }

  override isVaild(): boolean {
    return this.isLoading || super.isVaild()
  }

  private open(coming: Promise<ImageSource>): void {
    const { address } = this
    const isWanted = () => !this.destroyed && this.address === address
    this.isLoading = true
    this.loaded = coming
      .then((source) => isWanted() && this.take(source))
      .catch((error) => reportFault('A picture could not be loaded:', error))
      .then(() => {
        this.isLoading &&= !isWanted()
      })
  }

  private take(source: ImageSource): void {
    this.isLoading = false
    this.picture = new AdjustedPicture(downscaleToMaxTexture(source))
    if (this.isSizeOpen) {
      const { width, height } = this
      this.setOriginSize(this.picture.size)
      if (width && height) this.setSize(width, height)
    }
    this.onPictureChanged()
    this.picture.adjust(getPixelSteps(this))
    this.showPicture()
  }

  protected onPictureChanged(): void {}

  /** Changes how large the picture is in its own space, and with it on the page. */
  private setOriginSize({ width, height }: Size): void {
    this.originWidth = width
    this.originHeight = height
    this.isSizeOpen = false
    this.boundsArea = new Rectangle(0, 0, width, height)
    this.view.width = width
    this.view.height = height
  }

  get texture(): Texture {
    return this.view.texture
  }

  /** To be called after something was drawn on the picture's canvas. */
  refreshTexture(): void {
    this.view.texture.source.update()
    askForFrame(this)
  }

  private show(source: ImageSource): void {
    const { view, isTextureShared } = this
    const old = view.texture
    if (old.source.resource === source) return this.refreshTexture()
    view.texture = createPictureTexture(source)
    if (!isTextureShared && old !== Texture.EMPTY) old.destroy(true)
    this.isTextureShared = false
  }

  private showPicture(): void {
    const { picture } = this
    if (!picture?.size.width || !picture.size.height) return
    clearTimeout(this.finishing)
    this.show(picture.preview())
    if (!picture.isFinished)
      this.finishing = setTimeout(async () => {
        await picture.prepare()
        if (this.picture === picture && picture.isFinished) this.finishPicture()
      }, REST)
  }

  /** The adjusted picture in all its pixels, which is shown from now on. */
  finishPicture(): ImageSource | undefined {
    const { picture } = this
    clearTimeout(this.finishing)
    const source = picture?.finish()
    if (source && this.view.texture.source.resource !== source) this.show(source)
    return source
  }

  /** The canvas behind the picture; what is drawn on it shows once the texture is refreshed. */
  getBitmapCanvas(): { canvas: HTMLCanvasElement; ctx: CanvasRenderingContext2D } | undefined {
    const source = this.finishPicture()
    if (!source) return undefined
    const canvas = source instanceof HTMLCanvasElement ? source : drawImageOnCanvas(source)
    const ctx = canvas.getContext('2d')
    if (ctx && canvas !== source) this.show(canvas)
    return ctx ? { canvas, ctx } : undefined
  }

  /** From now on the canvas is the picture as it came. */
  updateOriginDatasource(canvas: HTMLCanvasElement): void {
    const { width, height } = this.picture?.size ?? {}
    this.isSizeOpen ||= canvas.width !== width || canvas.height !== height
    this.address = undefined
    this.take(canvas)
  }

  /** The picture as it came, as a data address. It is written when it is first asked for: that takes long. */
  get originBase64(): string {
    if (this.address === undefined && this.picture) this.address = imageToDataURL(this.picture.source)
    return this.address ?? ''
  }

  /** Pixels a unit of the picture's own space. */
  get resourceScale(): Point {
    const { width, height } = this.picture?.size ?? { width: 0, height: 0 }
    const x = width / this.originWidth
    const y = height / this.originHeight
    return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : { x: 1, y: 1 }
  }

  /** A small picture of the middle, as it would look with other adjustments. */
  drawSample(size: Size, adjustments: Partial<ImageAdjustments>): HTMLCanvasElement | undefined {
    return this.picture?.drawSample(size, getPixelSteps({ ...this, ...adjustments }))
  }

  /** Shows the pixels of another picture without a copy of them. */
  protected sharePicture(other: PictureDisplay): void {
    other.finishPicture()
    this.picture = other.picture
    this.address = other.address
    this.isTextureShared = true
    this.view.texture = other.view.texture
  }

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    const record = super.toJSON(container, options)
    const { originWidth, originHeight } = this
    return {
      base64: options?.texture ? this.originBase64 : '',
      ...record,
      width: originWidth * record.scale.x,
      height: originHeight * record.scale.y,
      filterList: [...this.filterList],
      grayValue: [...this.grayValue],
      sharpness: this.sharpness,
      brightness: this.brightness,
      contrast: this.contrast,
      saturation: this.saturation,
      colorInverted: this.colorInverted,
      filterAttrsMap: structuredClone(this.filterAttrsMap),
      originWidth,
      originHeight,
    }
  }

  override parseJSON(record: DisplayAttributes): void {
    const { base64, width, height } = record
    const isOther = !!base64 && base64 !== this.address
    const size = getStoredSize(record)
    this.isSizeOpen ||= isOther
    if (size && this.isSizeOpen) this.setOriginSize(size)
    if (base64) this.setSize(width || this.width, height || this.height)
    super.parseJSON(record)
    const { filterAttrsMap = {}, ...adjustments } = pickAdjustments(record)
    Object.assign(this, structuredClone(adjustments))
    this.filterAttrsMap = toMerged(this.filterAttrsMap, filterAttrsMap)
    if (isOther) {
      this.address = base64
      this.open(loadImg(base64))
    } else if (this.picture?.adjust(getPixelSteps(this))) this.showPicture()
  }
}
