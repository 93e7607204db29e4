import {
  Container,
  extensions,
  ExtensionType,
  multiplyColors,
  Texture,
  type Batch,
  type BatchableMeshElement,
  type Batcher,
  type BatcherPipe,
  type InstructionSet,
  type Renderer,
  type RenderGroup,
  type RenderLayer,
  type RenderPipe,
} from 'pixi.js'
import type { Triangles } from '@/geometry'

/** A shape with more points is drawn by itself: to copy it at every change of its neighbours would cost more. */
const LARGEST_SHARED = 4096

/** 0 1 1 2 2 3 …: joins each point of a line with the next one. */
let chain = new Uint32Array()
/** Plain colours have no place in a picture. */
let noTexture = new Float32Array()

function provideFor(points: number): void {
  if (noTexture.length >= 2 * points) return
  noTexture = new Float32Array(4 * points)
  chain = Uint32Array.from(noTexture, (_, i) => (i + 1) >> 1)
}

/** A line or a filled area, drawn together with its neighbours. What all have in common is not kept with each. */
class Shape implements BatchableMeshElement {
  // The renderer's own notes.
  _textureId = 0
  _attributeStart = 0
  _indexStart = 0
  _batcher!: Batcher
  _batch!: Batch

  constructor(
    private readonly owner: ShapeContainer,
    readonly positions: number[] | Float32Array,
    private readonly triangles?: Uint32Array,
  ) {
    provideFor(this.attributeSize)
  }

  get batcherName() {
    return 'default'
  }
  get packAsQuad() {
    return false as const
  }
  get texture() {
    return Texture.WHITE
  }
  get uvs() {
    return noTexture
  }
  get roundPixels() {
    return 0
  }
  get indexOffset() {
    return 0
  }
  get attributeOffset() {
    return 0
  }
  get attributeSize() {
    return this.positions.length / 2
  }
  get topology() {
    return this.triangles ? 'triangle-list' : 'line-list'
  }
  get indices() {
    return this.triangles ?? chain
  }
  get indexSize() {
    return this.triangles?.length ?? 2 * (this.attributeSize - 1)
  }
  get blendMode() {
    return this.owner.groupBlendMode
  }
  get transform() {
    return this.owner.groupTransform
  }

  get color() {
    const { owner } = this
    const tint = this.triangles ? owner.fillTint : owner.lineTint
    const ownColor = ((tint & 0xff) << 16) | (tint & 0xff00) | (tint >> 16)
    // A group of its own is given its colour as a whole.
    if (owner.renderGroup) return ownColor | (0xff << 24)
    return multiplyColors(ownColor, owner.groupColor) | ((owner.groupAlpha * 255) << 24)
  }
}

/** Draws shapes of its own below its children: a picture for each of thousands would double the scene. */
export class ShapeContainer extends Container {
  lineTint = 0
  fillTint = 0
  /** By this the renderer knows who draws something. */
  override renderPipeId = ''
  private lines: readonly Shape[] = []
  private area: Shape | undefined

  get shapes(): readonly Shape[] {
    return this.area ? [this.area, ...this.lines] : this.lines
  }

  protected get isDrawn(): boolean {
    return !!this.renderPipeId
  }
  protected get isFilled(): boolean {
    return !!this.area
  }

  /** Along flat point lists, one pixel wide at any zoom. They replace all that was drawn. */
  protected drawLines(contours: readonly number[][]): void {
    this.lines = contours.filter(({ length }) => length >= 4).map((points) => new Shape(this, points))
    this.area = undefined
    this.renderPipeId = this.lines.length ? ShapePipe.extension.name : ''
    const isLarge = this.lines.reduce((sum, { attributeSize }) => sum + attributeSize, 0) > LARGEST_SHARED
    if (isLarge !== this.isRenderGroup) this.isRenderGroup = isLarge
    this.tellNewShapes()
  }

  protected fillArea(triangles: Triangles | undefined): void {
    this.area = triangles?.elements.length ? new Shape(this, triangles.vertices, triangles.elements) : undefined
    this.tellNewShapes()
  }

  protected tintShapes(lineColor: number, fillColor: number): void {
    this.lineTint = lineColor
    this.fillTint = fillColor
    if (this.didViewUpdate || !this.isDrawn) return
    this.didViewUpdate = true
    this.ownGroup?.onChildViewUpdate(this)
  }

  private get ownGroup(): RenderGroup | null {
    return this.renderGroup ?? this.parentRenderGroup
  }

  private tellNewShapes(): void {
    // Whoever has measured the parents looks at this.
    this._didViewChangeTick++
    if (this.ownGroup) this.ownGroup.structureDidChange = true
  }

  override collectRenderablesSimple(instructions: InstructionSet, renderer: Renderer, layer: RenderLayer): void {
    const batch = renderer.renderPipes.batch as BatcherPipe
    for (const shape of this.shapes) batch.addToBatch(shape, instructions)
    this.didViewUpdate = false
    super.collectRenderablesSimple(instructions, renderer, layer)
  }
}

/** Tells the renderer of moved and newly coloured shapes. New ones come with the containers themselves. */
class ShapePipe implements RenderPipe<ShapeContainer> {
  static readonly extension = { type: [ExtensionType.WebGLPipes], name: 'shapes' }

  addRenderable(): void {}

  validateRenderable(): boolean {
    return false
  }

  updateRenderable({ shapes }: ShapeContainer): void {
    for (const shape of shapes) shape._batcher.updateElement(shape)
  }
}

extensions.add(ShapePipe)
