import { Bounds as RendererBounds, Container } from 'pixi.js'
import {
  addPointToBounds,
  addRectToBounds,
  boundsContainPoint,
  boundsToRectangle,
  chainMatrices,
  createMatrix,
  emptyBounds,
  FILL_RULE,
  getMatrixRelativeTo,
  getPathStringBounds,
  mapPoint,
  matrixOfTransform,
  PathData,
  rectToBounds,
  type Bounds,
  type Matrix2D,
  type PathDataOptions,
  type Point,
  type Rect,
} from '@/geometry'
import { asOwnView, createFill, createHairlines, worldMatrix } from '../../renderer'
import { clipPicture, findContentEdges, readPixels, isPixelVisible, type ClipPath } from '../image/clip'
import { createCanvas, imageToDataURL, type ImageSource } from '../image/convert'
import { createDisplay, registerDisplay } from '../json/factory'
import { svgPaintAttributes } from '../svg/attributes'
import type { Display, SVGDataOptions } from './display'
import { GraphicsDisplay } from './graphics'
import { clearDisplayMask, getMaskObject, isDescendantOf, setDisplayMask } from './mask'
import { rectOutline } from './outlines'
import { PictureDisplay } from './picture'
import { DEFAULT_DISPLAY_CONFIG } from './style'
import {
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

/** A picture with its adjustments, and perhaps with a mask that shows only a part of it. */
export class BitmapDisplay extends PictureDisplay {
  override type: DisplayType = DISPLAY_TYPE.BITMAP
  override readonly isFill = true
  private hoverColor = DEFAULT_DISPLAY_CONFIG.hoverColor
  private hoverView: Container | undefined
  private edges: number[] | undefined

  constructor(source?: string | ImageSource, record: DisplayAttributes = {}) {
    super()
    this.eventMode = 'static'
    this.begin(source, record)
  }

  // The mask

  get isMaskEmbed(): boolean {
    return isDescendantOf(this, getMaskObject(this))
  }

  /** Whether the mask leaves anything of the picture. */
  get isMaskOverlap(): boolean {
    const { width, height } = this.getMaskedLocalBounds()
    return width > 0 && height > 0
  }

  protected override onPictureChanged(): void {
    this.updateMaskedCache()
  }

  /** To be called after the mask was moved or changed. */
  updateMaskedCache(): void {
    this.edges = undefined
  }

  private getClip(): ClipPath | undefined {
    const mask = getMaskObject(this)
    if (!mask) return undefined
    const { x, y } = this.resourceScale
    const toPixels = chainMatrices(getMatrixRelativeTo(mask, this), createMatrix(x, 0, 0, y))
    const fillRule = mask instanceof GraphicsDisplay ? mask.fillRule : undefined
    return { path: mask.toPathData().transform(toPixels), fillRule }
  }

  private drawMasked(): HTMLCanvasElement {
    const clip = this.getClip()
    const source = this.finishPicture()
    return clip && source ? clipPicture(source, clip) : createCanvas(1, 1)
  }

  /** As it is shown: adjusted, and only what the mask leaves. */
  get shownPicture(): ImageSource | undefined {
    return this.mask ? this.drawMasked() : this.finishPicture()
  }

  /** The box of what the mask leaves, in the picture's own space or in that to which the matrix leads. */
  getMaskedBounds(matrix: Matrix2D = createMatrix()): Bounds {
    if (!this.picture) return addRectToBounds(emptyBounds(), this.expectedRect, matrix)
    this.edges ??= findContentEdges(readPixels(this.drawMasked()))
    const { x, y } = this.resourceScale
    const toTarget = chainMatrices(createMatrix(1 / x, 0, 0, 1 / y), matrix)
    const bounds = emptyBounds()
    for (let i = 0; i < this.edges.length; i += 2) {
      const point = mapPoint(toTarget, this.edges[i], this.edges[i + 1])
      addPointToBounds(bounds, point.x, point.y)
    }
    return bounds
  }

  /** What the mask will leave of a picture that is still on its way, if no part of it is transparent. */
  private get expectedRect(): Rect {
    const clip = this.getClip()
    const mask = clip && rectToBounds(getPathStringBounds(clip.path, { isTight: true }))
    return boundsToRectangle({
      minX: Math.max(0, mask?.minX ?? 0),
      minY: Math.max(0, mask?.minY ?? 0),
      maxX: Math.min(this.originWidth, mask?.maxX ?? Infinity),
      maxY: Math.min(this.originHeight, mask?.maxY ?? Infinity),
    })
  }

  getMaskedLocalBounds(): Rect {
    return boundsToRectangle(this.getMaskedBounds())
  }

  exportMaskJSON(options?: DisplayJSONOptions): DisplayJSON | null {
    return getMaskObject(this)?.toJSON(this, options) ?? null
  }

  /** Changes the mask or makes one; null takes it away. */
  importMaskJSON(record: DisplayAttributes | null): void {
    const mask = getMaskObject(this)
    if (!record) clearDisplayMask(this)
    else {
      const { offsetX: x = record.x, offsetY: y = record.y } = record
      const placed = { ...record, x, y }
      if (mask?.type === record.type && this.isMaskEmbed) mask!.parseJSON(placed)
      else this.addMask(createDisplay(record.type!, placed))
    }
    this.updateMaskedCache()
  }

  private addMask(mask: Display | undefined): void {
    if (!mask) return
    mask.eventMode = 'none'
    this.addChild(mask)
    setDisplayMask(this, mask)
  }

  // Geometry and pointers

  private get visibleRect(): Rect {
    return this.mask ? this.getMaskedLocalBounds() : { x: 0, y: 0, width: this.originWidth, height: this.originHeight }
  }

  /** The whole picture's, whatever its mask leaves. */
  override getLocalBounds(bounds = new RendererBounds()): RendererBounds {
    bounds.set(0, 0, this.originWidth, this.originHeight)
    return bounds
  }

  /** A mask beside the picture is framed by itself: it could not be found again otherwise. */
  getTransformerBounds(): { localBounds: Rect; transform: Matrix2D } {
    const mask = this.isMaskEmbed && getMaskObject(this)
    if (mask && !this.isMaskOverlap) {
      return { localBounds: mask.getLocalBounds().rectangle, transform: worldMatrix(mask) }
    }
    const localBounds = mask ? this.getMaskedLocalBounds() : this.getLocalBounds().rectangle
    return { localBounds, transform: worldMatrix(this) }
  }

  /** The exact extent in the space to which the matrix leads. */
  getVisibleBounds(matrix: Matrix2D): Bounds {
    return this.mask ? this.getMaskedBounds(matrix) : addRectToBounds(emptyBounds(), this.visibleRect, matrix)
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
    const { picture } = this
    if (!picture || !this.containsPoint(point)) return false
    const { x, y } = this.resourceScale
    const toPixel = (value: number, size: number) => Math.max(0, Math.min(size - 1, Math.round(value)))
    const column = toPixel(point.x * x, picture.size.width)
    const row = toPixel(point.y * y, picture.size.height)
    return isPixelVisible(picture.source, column, row, this.getClip())
  }

  override highlightBound(color = this.hoverColor): void {
    this.reset()
    const { originWidth: width, originHeight: height } = this
    const frame = rectOutline(width, height).getContours()
    const box = { minX: 0, minY: 0, maxX: width, maxY: height }
    const mask = this.isMaskEmbed && getMaskObject(this)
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

  /** The same picture once more, without its mask. It shares the pixels: it is for a while only. */
  createTwin(changes: DisplayAttributes = {}, container: Container | null = this.parent): BitmapDisplay {
    const copy = new BitmapDisplay()
    const { mask: _mask, base64: _none, ...record } = this.toJSON(container ?? this)
    copy.sharePicture(this)
    copy.parseJSON({ ...record, x: record.offsetX, y: record.offsetY, visible: true, ...changes })
    return copy
  }

  /** Large enough for all its pixels. */
  override cloneWithoutCompress(container: Container | null = this.parent): BitmapDisplay {
    const copy = this.createTwin({ mask: this.exportMaskJSON() }, container)
    copy.edges = this.edges
    const { originWidth, originHeight } = this
    const ratio = copy.width / copy.height
    const isWider = ratio > originWidth / originHeight
    copy.setSize(isWider ? originHeight * ratio : originWidth, isWider ? originHeight : originWidth / ratio)
    return copy
  }

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    return { ...super.toJSON(container, options), isFill: true, mask: this.exportMaskJSON(options) }
  }

  override parseJSON(record: DisplayAttributes): void {
    super.parseJSON(record)
    this.hoverColor = record.hoverColor ?? this.hoverColor
    if (record.mask !== undefined) this.importMaskJSON(record.mask)
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    const href = this.mask ? this.getMaskedBase64() : this.originBase64
    Object.assign(data.attrs, svgPaintAttributes(this, options), this.visibleRect, { 'xlink:href': href })
    return { ...data, tag: 'image' }
  }

  private getMaskedBase64(): string {
    const { x, y, width, height } = this.getMaskedLocalBounds()
    const { x: scaleX, y: scaleY } = this.resourceScale
    const part = createCanvas(width * scaleX, height * scaleY)
    part.getContext('2d')?.drawImage(this.drawMasked(), -x * scaleX, -y * scaleY)
    return imageToDataURL(part)
  }
}

registerDisplay(DISPLAY_TYPE.BITMAP, (record) => new BitmapDisplay(record?.base64, record))
