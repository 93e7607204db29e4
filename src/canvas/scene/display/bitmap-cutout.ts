import {
  addPointToBounds,
  addRectToBounds,
  boundsToRectangle,
  chainMatrices,
  createMatrix,
  emptyBounds,
  getMatrixRelativeTo,
  getPathStringBounds,
  mapPoint,
  rectToBounds,
  type Bounds,
  type Matrix2D,
  type Rect,
} from '@/geometry'
import { clipPicture, findContentEdges, readPixels, type ClipPath } from '../image/clip'
import { createCanvas, imageToDataURL } from '../image/convert'
import { createDisplay } from '../json/factory'
import type { BitmapDisplay } from './bitmap'
import type { Display } from './display'
import { GraphicsDisplay } from './graphics'
import { clearDisplayMask, getMaskObject, setDisplayMask } from './mask'
import { isDescendantOf } from './tree'
import type { DisplayAttributes, DisplayJSON, DisplayJSONOptions } from './types'

/** Part of a picture that its mask leaves. */
export class BitmapCutout {
  /** Outermost visible pixels, as a flat point list, from the last look at them. */
  private edges: number[] | undefined

  constructor(private readonly picture: BitmapDisplay) {}

  /** Forgets what was computed; to be called after the mask was moved or changed. */
  forget(): void {
    this.edges = undefined
  }

  /** Takes over what was found for another one: the same picture with the same mask needs not be looked at again. */
  takeEdges({ edges }: BitmapCutout): void {
    this.edges = edges
  }

  /** The mask belongs to the picture, and does not lie beside it. */
  get isWithin(): boolean {
    const { picture } = this
    return isDescendantOf(picture, getMaskObject(picture))
  }

  /** The mask leaves nothing of the picture. */
  get isEmpty(): boolean {
    const { width, height } = this.box
    return width <= 0 || height <= 0
  }

  /** The mask's outline in pixels of the picture. */
  get clip(): ClipPath | undefined {
    const { picture } = this
    const mask = getMaskObject(picture)
    if (!mask) return undefined
    const { x, y } = picture.resourceScale
    const toPixels = chainMatrices(getMatrixRelativeTo(mask, picture), createMatrix(x, 0, 0, y))
    const fillRule = mask instanceof GraphicsDisplay ? mask.fillRule : undefined
    return { path: mask.toPathData().transform(toPixels), fillRule }
  }

  draw(): HTMLCanvasElement {
    const { clip } = this
    const source = this.picture.finishPicture()
    return clip && source ? clipPicture(source, clip) : createCanvas(1, 1)
  }

  toDataURL(): string {
    const { x, y, width, height } = this.box
    const { x: scaleX, y: scaleY } = this.picture.resourceScale
    const part = createCanvas(width * scaleX, height * scaleY)
    part.getContext('2d')?.drawImage(this.draw(), -x * scaleX, -y * scaleY)
    return imageToDataURL(part)
  }

  // Its place

  /** The box of what is left, in the picture's own space. */
  get box(): Rect {
    return boundsToRectangle(this.getBounds())
  }

  /** The bounds of what is left, in the picture's own space, or in that to which the matrix leads. */
  getBounds(matrix: Matrix2D = createMatrix()): Bounds {
    const { picture } = this
    if (!picture.hasPicture) return addRectToBounds(emptyBounds(), this.expectedRect, matrix)
    this.edges ??= findContentEdges(readPixels(this.draw()))
    const { x, y } = picture.resourceScale
    const toTarget = chainMatrices(createMatrix(1 / x, 0, 0, 1 / y), matrix)
    const bounds = emptyBounds()
    for (let i = 0; i < this.edges.length; i += 2) {
      const point = mapPoint(toTarget, this.edges[i], this.edges[i + 1])
      addPointToBounds(bounds, point.x, point.y)
    }
    return bounds
  }

  /** Box of the part that will be left of a picture still on its way, if nothing of it is transparent. */
  private get expectedRect(): Rect {
    const { picture, clip } = this
    const mask = clip && rectToBounds(getPathStringBounds(clip.path, { isTight: true }))
    return boundsToRectangle({
      minX: Math.max(0, mask?.minX ?? 0),
      minY: Math.max(0, mask?.minY ?? 0),
      maxX: Math.min(picture.originWidth, mask?.maxX ?? Infinity),
      maxY: Math.min(picture.originHeight, mask?.maxY ?? Infinity),
    })
  }

  // Its record

  toJSON(options?: DisplayJSONOptions): DisplayJSON | null {
    const { picture } = this
    return getMaskObject(picture)?.toJSON(picture, options) ?? null
  }

  /** Changes the mask or makes one; null takes it away. */
  parseJSON(record: DisplayAttributes | null): void {
    const { picture } = this
    const mask = getMaskObject(picture)
    if (!record) clearDisplayMask(picture)
    else {
      const { offsetX: x = record.x, offsetY: y = record.y } = record
      const placed = { ...record, x, y }
      if (mask?.type === record.type && this.isWithin) mask!.parseJSON(placed)
      else this.add(createDisplay(record.type!, placed))
    }
    this.forget()
  }

  private add(mask: Display | undefined): void {
    if (!mask) return
    mask.eventMode = 'none'
    this.picture.addChild(mask)
    setDisplayMask(this.picture, mask)
  }
}
