import { toMerged } from 'es-toolkit'
import { Bounds as RendererBounds, Container, Rectangle } from 'pixi.js'
import { reportFault } from '@/common/faults'
import {
  addRectToBounds,
  boundsContainPoint,
  emptyBounds,
  FILL_RULE,
  matrixOfTransform,
  PathData,
  rectToBounds,
  type Bounds,
  type Matrix2D,
  type PathDataOptions,
  type Point,
  type Rect,
  type Size,
} from '@/geometry'
import { asOwnView, createFill, createHairlines, worldMatrix } from '../../renderer'
import { createAdjustments, getPixelSteps, pickAdjustments, type ImageAdjustments } from '../image/adjust'
import { isPixelVisible } from '../image/clip'
import { downscaleToMaxTexture, getImageSourceSize, imageToDataURL, type ImageSource } from '../image/convert'
import { loadImg } from '../image/load'
import { registerDisplay } from '../json/factory'
import { svgPaintAttributes } from '../svg/attributes'
import { BitmapCutout } from './bitmap-cutout'
import { Display, type SVGDataOptions } from './display'
import { getMaskObject } from './mask'
import { rectOutline } from './outlines'
import { PictureView } from './picture-view'
import { DEFAULT_DISPLAY_CONFIG } from './style'
import {
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

/** The size of a stored picture in its own space; older files tell it by its size on the page. */
function getStoredSize({ originWidth, originHeight, width, height, scale }: DisplayAttributes): Size | undefined {
  const sizes = [
    { width: originWidth, height: originHeight },
    { width: width! / scale?.x!, height: height! / scale?.y! },
  ]
  return sizes.find((size) => Number.isFinite(size.width) && Number.isFinite(size.height)) as Size | undefined
}

/** A picture with its adjustments, and perhaps with a mask that shows only a part of it. */
export class BitmapDisplay extends Display implements ImageAdjustments {
  override type: DisplayType = DISPLAY_TYPE.BITMAP
  override readonly isFill = true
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
  readonly view = asOwnView(new PictureView())
  readonly cutout = new BitmapCutout(this)
  private address: string | undefined
  private isLoading = false
  /** The next picture tells its size itself. */
  private isSizeOpen = true
  private hoverColor = DEFAULT_DISPLAY_CONFIG.hoverColor
  private hoverView: Container | undefined

  /** Begins with an address, a picture, or none yet. A picture may bring the address along that stands for it. */
  constructor(source?: string | ImageSource, record: DisplayAttributes = {}) {
    super()
    Object.assign(this, createAdjustments())
    this.addChild(this.view)
    this.eventMode = 'static'
    if (typeof source === 'string') {
      this.parseJSON({ ...record, base64: source })
      return
    }
    this.address = record.base64
    this.parseJSON(record)
    if (source instanceof HTMLImageElement && !source.complete) this.open(source.decode().then(() => source))
    else if (source) this.take(source)
  }

  // The picture

  get hasPicture(): boolean {
    return !!this.view.picture
  }

  override isWorthKeeping(): boolean {
    return this.isLoading || super.isWorthKeeping()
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

  private take(given: ImageSource): void {
    const source = downscaleToMaxTexture(given)
    this.isLoading = false
    if (this.isSizeOpen) {
      const { width, height } = this
      this.setOriginSize(getImageSourceSize(source))
      if (width && height) this.setSize(width, height)
    }
    this.cutout.forget()
    this.view.take(source, getPixelSteps(this))
  }

  /** Changes how large the picture is in its own space, and with it on the page. */
  private setOriginSize({ width, height }: Size): void {
    this.originWidth = width
    this.originHeight = height
    this.isSizeOpen = false
    this.boundsArea = new Rectangle(0, 0, width, height)
    this.view.width = width
    this.view.height = height
  }

  /** The adjusted picture in all its pixels, which is shown from now on. */
  finishPicture(): ImageSource | undefined {
    return this.view.finish()
  }

  /** The picture as it is shown: adjusted, and only what the mask leaves. */
  get shownPicture(): ImageSource | undefined {
    return this.mask ? this.cutout.draw() : this.finishPicture()
  }

  /** Takes a canvas for the picture as it came, from now on. */
  updateOriginDatasource(canvas: HTMLCanvasElement): void {
    const { width, height } = this.view.picture?.size ?? {}
    this.isSizeOpen ||= canvas.width !== width || canvas.height !== height
    this.address = undefined
    this.take(canvas)
  }

  /** The picture as it came, as a data address. It is written when it is first asked for: that takes long. */
  get originBase64(): string {
    const { picture } = this.view
    if (this.address === undefined && picture) this.address = imageToDataURL(picture.source)
    return this.address ?? ''
  }

  /** Pixels a unit of the picture's own space. */
  get resourceScale(): Point {
    const { width, height } = this.view.picture?.size ?? { width: 0, height: 0 }
    const x = width / this.originWidth
    const y = height / this.originHeight
    return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : { x: 1, y: 1 }
  }

  /** A small picture of the middle, as it would look with other adjustments. */
  drawSample(size: Size, adjustments: Partial<ImageAdjustments>): HTMLCanvasElement | undefined {
    return this.view.picture?.drawSample(size, getPixelSteps({ ...this, ...adjustments }))
  }

  // Geometry and pointers

  private get visibleRect(): Rect {
    return this.mask ? this.cutout.box : { x: 0, y: 0, width: this.originWidth, height: this.originHeight }
  }

  /** The whole picture's, whatever its mask leaves. */
  override getLocalBounds(bounds = new RendererBounds()): RendererBounds {
    bounds.set(0, 0, this.originWidth, this.originHeight)
    return bounds
  }

  /** A mask beside the picture is framed by itself: it could not be found again otherwise. */
  getTransformerBounds(): { localBounds: Rect; transform: Matrix2D } {
    const { cutout } = this
    const mask = cutout.isWithin && getMaskObject(this)
    if (mask && cutout.isEmpty) return { localBounds: mask.getLocalBounds().rectangle, transform: worldMatrix(mask) }
    const localBounds = mask ? cutout.box : this.getLocalBounds().rectangle
    return { localBounds, transform: worldMatrix(this) }
  }

  /** The exact extent in the space to which the matrix leads. */
  getVisibleBounds(matrix: Matrix2D): Bounds {
    return this.mask ? this.cutout.getBounds(matrix) : addRectToBounds(emptyBounds(), this.visibleRect, matrix)
  }

  /** The exact extent on the screen. */
  override getRealBounds(): Bounds {
    return this.getVisibleBounds(worldMatrix(this))
  }

  override toPathData(options?: PathDataOptions): PathData {
    const { x, y, width, height } = this.visibleRect
    return new PathData(options).rect(x, y, width, height)
  }

  override containsPoint(point: Point): boolean {
    return boundsContainPoint(rectToBounds(this.visibleRect), point)
  }

  /** Transparent parts are not hit. */
  override hitTest(point: Point): boolean {
    const { picture } = this.view
    if (!picture || !this.containsPoint(point)) return false
    const { x, y } = this.resourceScale
    const toPixel = (value: number, size: number) => Math.max(0, Math.min(size - 1, Math.round(value)))
    const column = toPixel(point.x * x, picture.size.width)
    const row = toPixel(point.y * y, picture.size.height)
    return isPixelVisible(picture.source, column, row, this.cutout.clip)
  }

  override highlightBound(color = this.hoverColor): void {
    this.reset()
    const { originWidth: width, originHeight: height } = this
    const frame = rectOutline(width, height).getContours()
    const box = { minX: 0, minY: 0, maxX: width, maxY: height }
    const mask = this.cutout.isWithin && getMaskObject(this)
    const outline = mask ? mask.toPathData().transform(matrixOfTransform(mask)).getContours() : []
    const lines = Object.assign(createHairlines([...frame, ...outline], box), { tint: color })
    this.hoverView = asOwnView(new Container())
    this.hoverView.addChild(lines)
    // Where the mask leaves the picture there is nothing to be framed.
    const area = mask && createFill(frame, FILL_RULE.NONZERO, box)
    if (area) lines.mask = this.hoverView.addChild(area)
    this.addChild(this.hoverView)
  }

  override reset(): void {
    this.hoverView?.destroy({ children: true })
    this.hoverView = undefined
  }

  // Copies and records

  /** Makes a copy without the mask. It shares the pixels, so it is for a while only. */
  createTwin(changes: DisplayAttributes = {}, container: Container | null = this.parent): BitmapDisplay {
    const copy = new BitmapDisplay()
    const { mask: _mask, base64: _none, ...record } = this.toJSON(container ?? this)
    copy.view.share(this.view)
    copy.address = this.address
    copy.parseJSON({ ...record, x: record.offsetX, y: record.offsetY, visible: true, ...changes })
    return copy
  }

  /** Makes a copy that is large enough for all pixels of the picture. */
  override cloneWithoutCompress(container: Container | null = this.parent): BitmapDisplay {
    const copy = this.createTwin({ mask: this.cutout.toJSON() }, container)
    copy.cutout.takeEdges(this.cutout)
    const { originWidth, originHeight } = this
    const ratio = copy.width / copy.height
    const isWider = ratio > originWidth / originHeight
    copy.setSize(isWider ? originHeight * ratio : originWidth, isWider ? originHeight : originWidth / ratio)
    return copy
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
      isFill: true,
      mask: this.cutout.toJSON(options),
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
    } else this.view.adjust(getPixelSteps(this))
    this.hoverColor = record.hoverColor ?? this.hoverColor
    if (record.mask !== undefined) this.cutout.parseJSON(record.mask)
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    const href = this.mask ? this.cutout.toDataURL() : this.originBase64
    Object.assign(data.attrs, svgPaintAttributes(this, options), this.visibleRect, { 'xlink:href': href })
    return { ...data, tag: 'image' }
  }
}

registerDisplay(DISPLAY_TYPE.BITMAP, (record) => new BitmapDisplay(record?.base64, record))
