import type { Container, DestroyOptions, Matrix } from 'pixi.js'
import { newId } from '@/common'
import { isOwnView, sceneChildren, ShapeContainer } from '../../renderer'
import {
  getMatrixRelativeTo,
  mapPoint,
  matrixOfTransform,
  PathData,
  setTransformFromMatrix,
  type Bounds,
  type FillRule,
  type Matrix2D,
  type PathDataOptions,
  type Point,
  type Transform,
} from '@/geometry'
import { svgTransformAttribute, type SVGPaintOptions, type SVGTransformOptions } from '../svg/attributes'
import {
  DISPLAY_EVENT,
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

export type SVGDataOptions = SVGTransformOptions & SVGPaintOptions

const PLACEMENT_FIELDS = ['x', 'y', 'angle', 'scale', 'skew', 'pivot'] as const

/** Fields that a record may also clear. */
const CLEARABLE_FIELDS = ['groupTag', 'zOrder', 'sourceId'] as const

const PLAIN_FIELDS = [
  'type',
  'name',
  'lockRatio',
  'isClosePath',
  'layerTag',
  'layerColor',
  'visible',
  'originColor',
  'enableTransform',
  'visibleState',
  'lockState',
  'resourceOrigin',
  'motifId',
] as const

/** Members that only some kinds of elements have. */
export interface Display {
  /** Its area is filled; with `enableFill` this is also shown. */
  isFill?: boolean
  enableFill?: boolean
  fillRule?: FillRule
  isCompoundPath?: boolean
  /** The words of a text. */
  text?: string
  config?: { lineColor?: number; fillColor?: number; hoverColor?: number }
  /** Settles when a picture has arrived. */
  loaded?: Promise<void>

  highlightBound?(color?: number): void
  /** Ends the highlight. */
  reset?(): void
  containsPoint?(point: Point): boolean
  /** Whether a pixel of a picture is seen there. */
  hitTest?(point: Point): boolean
  /** The outline with its curves as lines; its box. */
  getRealPoints?(container?: Container): Point[][]
  getRealBounds?(): Bounds
  cloneWithoutCompress?(container?: Container | null): Display
  updatePath?(content: { dPath: string }): void

  /** Follows a transformation itself: rectangles keep their corners round. */
  transformUpdate?(): void
  transformCommit?(): void
  /** A text keeps its place when its style changes its size. */
  applyTextAnchorFixup?(): void
  /** Takes a recorded state. */
  updateData?(record: DisplayAttributes, isRedo: boolean): void
}

/** An element of a design, or a container of elements. */
export class Display extends ShapeContainer {
  type: DisplayType = DISPLAY_TYPE.LINE
  override name = ''
  lockRatio = true
  isClosePath = false
  /** Whether it was meant to be seen; an imported shape without any paint was not. */
  isValid = true
  originColor = '#000000'
  sourceId: string | undefined
  motifId: string | undefined
  layerTag: string | undefined
  layerColor: string | undefined
  enableTransform = true
  visibleState = true
  lockState = false
  resourceOrigin: string | undefined
  /** Whether what is moved falls into line with it. */
  declare snapAble?: boolean

  private ownId = ''
  private ownGroupTag = ''

  get id(): string {
    this.ownId ||= newId()
    return this.ownId
  }

  set id(id: string) {
    this.ownId = id
  }

  get groupTag(): string {
    this.ownGroupTag ||= newId()
    return this.ownGroupTag
  }

  set groupTag(tag: string | undefined) {
    this.ownGroupTag = tag ?? ''
  }

  get zOrder(): number {
    return this.zIndex
  }

  set zOrder(order: number | undefined) {
    this.zIndex = order ?? 0
  }

  /** The children that are elements themselves and not part of this one's picture. */
  get displays(): Display[] {
    return sceneChildren(this).filter((child) => child instanceof Display)
  }

  /** Keeps scales positive, as records have them: the renderer's own way would lose mirror images. */
  override setFromMatrix(matrix: Matrix | Matrix2D): void {
    setTransformFromMatrix<Transform>(this, matrix)
  }

  /** Destroys the display with its own picture, whatever becomes of the children. */
  override destroy(options?: DestroyOptions): void {
    for (const child of [...this.children]) if (isOwnView(child)) child.destroy()
    super.destroy(options)
  }

  /** Whether there is anything of it on the page; what has no size is dropped. */
  isWorthKeeping(): boolean {
    return this.width > 0 || this.height > 0
  }

  /** The outline in the display's own space. */
  toPathData(options?: PathDataOptions): PathData {
    return new PathData(options)
  }

  toPathString(options?: PathDataOptions): string {
    return this.toPathData(options).toString()
  }

  getPointToRelativeElement(container: Container): Point {
    const { x, y } = this.getLocalBounds()
    return mapPoint(getMatrixRelativeTo(this, container), x, y)
  }

  toJSON(container: Container, _options?: DisplayJSONOptions): DisplayJSON {
    const matrix = getMatrixRelativeTo(this, container)
    const { x, y } = this.getLocalBounds()
    const corner = mapPoint(matrix, x, y)
    const origin = mapPoint(matrix, this.pivot.x, this.pivot.y)
    const placed = setTransformFromMatrix(emptyTransform(), matrix)
    return {
      id: this.id,
      name: this.name,
      type: this.type,
      x: corner.x,
      y: corner.y,
      angle: (placed.rotation * 180) / Math.PI,
      scale: placed.scale,
      skew: placed.skew,
      pivot: placed.pivot,
      localSkew: { x: this.skew.x, y: this.skew.y },
      offsetX: origin.x,
      offsetY: origin.y,
      lockRatio: this.lockRatio,
      isClosePath: this.isClosePath,
      zOrder: this.zOrder,
      sourceId: this.sourceId,
      motifId: this.motifId,
      groupTag: this.groupTag,
      layerTag: this.layerTag,
      layerColor: this.layerColor,
      visible: this.visible,
      originColor: this.originColor,
      enableTransform: this.enableTransform,
      visibleState: this.visibleState,
      lockState: this.lockState,
      resourceOrigin: this.resourceOrigin,
    }
  }

  parseJSON(record: DisplayAttributes): void {
    if (record.id) this.id = record.id
    for (const field of CLEARABLE_FIELDS) if (field in record) this[field] = record[field] as never
    for (const field of PLAIN_FIELDS) {
      const value = record[field]
      if (value !== undefined && value !== null) this[field] = value as never
    }
    if (PLACEMENT_FIELDS.some((field) => record[field] !== undefined)) this.place(record)
    this.emit(DISPLAY_EVENT.ATTRS_CHANGED, record)
  }

  getSVGData(options?: SVGDataOptions): SVGData {
    return { tag: 'g', attrs: svgTransformAttribute(this, options) }
  }

  private place(record: DisplayAttributes): void {
    const { x = this.x, y = this.y, angle = this.angle } = record
    const { pivot = this.pivot, scale = this.scale, skew = this.skew } = record
    const rotation = (angle * Math.PI) / 180
    this.setFromMatrix(matrixOfTransform({ position: { x, y }, pivot, scale, skew, rotation }))
  }
}

const emptyTransform = (): Transform => ({
  position: { x: 0, y: 0 },
  pivot: { x: 0, y: 0 },
  scale: { x: 1, y: 1 },
  skew: { x: 0, y: 0 },
  rotation: 0,
})
