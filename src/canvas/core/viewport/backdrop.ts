import { Container, Graphics, Sprite, Texture } from 'pixi.js'
import { createHairlines } from '@/canvas/renderer'
import type { Size } from '@/geometry'

export const BACKDROP_ALIGN = {
  TOP_LEFT: 'topLeft',
  TOP_RIGHT: 'topRight',
  BOTTOM_LEFT: 'bottomLeft',
  BOTTOM_RIGHT: 'bottomRight',
} as const
export type BackdropAlign = (typeof BACKDROP_ALIGN)[keyof typeof BACKDROP_ALIGN]

export interface BackdropOptions {
  align?: BackdropAlign
  offsetX?: number
  offsetY?: number
  width?: number
  height?: number
  /** The part of the work area that the picture may cover. */
  bgMaskSize?: Partial<Size>
  /** Degrees. */
  angle?: number
  alpha?: number
  visible?: boolean
}

export interface LocalBackgroundOptions {
  x?: number
  y?: number
  angle?: number
  width?: number
  height?: number
  boundColor?: number
  boundAlpha?: number
}

export interface BackdropStyle {
  backgroundColor: number
  backgroundAlpha: number
  outlineColor: number
  outlineAlpha: number
}

type Picture = HTMLImageElement | HTMLCanvasElement
const isPicture = (value: unknown): value is Picture =>
  value instanceof HTMLImageElement || value instanceof HTMLCanvasElement

function createSprite(picture: Picture): Sprite {
  const sprite = new Sprite(Texture.from(picture, true))
  sprite.eventMode = 'none'
  return sprite
}

/** What lies under the design: the work area, and on it the camera's pictures of the bed. */
export class CanvasBackdrop extends Container {
  readonly pictures = new Container({ label: 'bgContainer' })
  private readonly area = new Container({ label: 'BACKDROP' })
  private readonly clip = new Graphics()
  private readonly local = new Container({ label: 'localBgContainer', visible: false })
  private readonly veil = new Graphics()
  private world: Size = { width: 0, height: 0 }
  private maskSize: Partial<Size> | undefined
  private localPicture: Sprite | undefined
  sprite: Sprite | undefined

  constructor(private readonly style: BackdropStyle) {
    super({ label: 'bgLayer', eventMode: 'none' })
    this.local.addChild(this.veil)
    this.pictures.addChild(this.local)
    this.addChild(this.area, this.pictures, this.clip)
    this.pictures.mask = this.clip
  }

  get areaVisible(): boolean {
    return this.area.visible
  }
  set areaVisible(isVisible: boolean) {
    this.area.visible = isVisible
  }

  resize(world: Size): void {
    this.world = world
    const { width, height } = world
    for (const view of this.area.removeChildren()) view.destroy()
    const { backgroundColor, backgroundAlpha, outlineColor, outlineAlpha } = this.style
    const paper = new Graphics().rect(0, 0, width, height).fill({ color: backgroundColor, alpha: backgroundAlpha })
    const outline = createHairlines([[0, 0, width, 0, width, height, 0, height, 0, 0]], {
      minX: 0,
      minY: 0,
      maxX: width,
      maxY: height,
    })
    outline.tint = outlineColor
    outline.alpha = outlineAlpha
    this.area.addChild(paper, outline)
    this.drawClip()
  }

  private drawClip(): void {
    const { width = this.world.width, height = this.world.height } = this.maskSize ?? {}
    this.clip.clear().rect(0, 0, width, height).fill(0)
  }

  /** Anything but a picture removes the one that is there. */
  setPicture(picture: unknown): void {
    this.sprite?.destroy({ texture: true, textureSource: true })
    this.sprite = isPicture(picture) ? createSprite(picture) : undefined
    if (this.sprite) this.pictures.addChildAt(this.sprite, 0)
  }

  /** Lays the picture with a corner on the same corner of the work area. */
  place(options: BackdropOptions): void {
    const { sprite, world } = this
    if (!sprite) return
    const { width = sprite.width, height = sprite.height, align = BACKDROP_ALIGN.TOP_LEFT } = options
    const { angle = sprite.angle, offsetX = 0, offsetY = 0 } = options
    this.maskSize = options.bgMaskSize
    this.drawClip()
    sprite.anchor.set(0.5)
    sprite.setSize(width, height)
    sprite.angle = angle
    sprite.alpha = options.alpha ?? sprite.alpha
    sprite.visible = options.visible ?? sprite.visible
    const isQuarter = angle % 360 === 90 || angle % 360 === 270
    const [w, h] = isQuarter ? [height, width] : [width, height]
    const dx = ((w - world.width) / 2) * (align.endsWith('Left') ? 1 : -1)
    const dy = ((h - world.height) / 2) * (align.startsWith('top') ? 1 : -1)
    sprite.position.set(world.width / 2 + dx + offsetX, world.height / 2 + dy + offsetY)
  }

  /** The picture's pixels at the size in which it is shown. */
  get pixels(): ImageData | undefined {
    const { sprite } = this
    const resource = sprite?.texture.source.resource as Picture | undefined
    if (!sprite || !resource) return undefined
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(sprite.width)
    canvas.height = Math.round(sprite.height)
    const context = canvas.getContext('2d')
    context?.drawImage(resource, 0, 0, canvas.width, canvas.height)
    return context?.getImageData(0, 0, canvas.width, canvas.height)
  }

  /** A sharper picture of a part of the bed, over a veil that hides the rest. */
  setLocalPicture(picture: unknown, options: LocalBackgroundOptions | null): void {
    this.localPicture?.destroy({ texture: true, textureSource: true })
    this.localPicture = undefined
    this.local.visible = false
    if (!isPicture(picture)) return
    this.localPicture = createSprite(picture)
    this.local.addChild(this.localPicture)
    this.updateLocal({ x: 0, y: 0, angle: 0, width: 140, height: 100, ...options })
    this.local.visible = true
  }

  updateLocal(options: LocalBackgroundOptions): void {
    const { localPicture: sprite, world } = this
    if (!sprite) return
    sprite.setSize(options.width ?? sprite.width, options.height ?? sprite.height)
    sprite.position.set(options.x ?? sprite.x, options.y ?? sprite.y)
    sprite.angle = options.angle ?? sprite.angle
    const { boundColor = 0xff0000, boundAlpha = 0.5 } = options
    this.veil.clear().rect(0, 0, world.width, world.height).fill({ color: boundColor, alpha: boundAlpha })
  }

  set localVisible(isVisible: boolean) {
    this.local.visible = isVisible
  }
}
