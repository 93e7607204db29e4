import { Assets, Container, Graphics, Sprite, type Texture } from 'pixi.js'
import type { CanvasPointerEvent } from '@/canvas/renderer'
import type { Point } from '@/geometry'
import { CANVAS_EVENT } from '../constants'
import { isMousePointer, isSinglePointer } from '../input/predicates'

export interface PositionPickerOptions {
  /** Where the marker starts; 0 keeps its last place. */
  x?: number
  y?: number
  width?: number
  height?: number
  color?: number
  alpha?: number
  angle?: number
  /** From the pointer to the marker's origin. */
  offsetX?: number
  offsetY?: number
  /** A cross where the pointer is. */
  showStar?: boolean
  icon?: { url: string; width?: number; height?: number; angle?: number; x?: number; y?: number }
  /** Where the marker may go. */
  limitBounds?: { topLeft: Point; bottomRight: Point }
}

const STAR_ARM = 5

/** Lets the user show a place of the work area. The parent tells it. */
export class PositionPicker extends Container {
  readonly marker = new Container({ eventMode: 'static' })
  private stopListening: (() => void) | undefined

  constructor() {
    super({ label: 'positionPicker' })
  }

  /** Presses belong to the picker. */
  get isActive(): boolean {
    return !!this.stopListening
  }

  setup(worldWidth: number, worldHeight: number, options: PositionPickerOptions = {}) {
    const { x, y, width = 100, height = 100, color = 0x0000ff, alpha = 1, angle = 0 } = options
    const { offsetX = 0, offsetY = 0, showStar = true, icon } = options
    const { topLeft = { x: 0, y: 0 }, bottomRight = { x: worldWidth, y: worldHeight } } = options.limitBounds ?? {}
    const { marker } = this
    this.clear()
    marker.position.set(x || marker.x, y || marker.y)
    marker.angle = angle
    const shape = new Graphics().rect(0, 0, width, height).fill({ color, alpha })
    if (showStar)
      shape
        .moveTo(-offsetX - STAR_ARM, -offsetY)
        .lineTo(-offsetX + STAR_ARM, -offsetY)
        .moveTo(-offsetX, -offsetY - STAR_ARM)
        .lineTo(-offsetX, -offsetY + STAR_ARM)
        .stroke({ width: 1, color: 0xff0000 })
    marker.addChild(shape)
    if (icon) void this.showIcon(icon)
    const mask = new Graphics().rect(topLeft.x, topLeft.y, bottomRight.x - topLeft.x, bottomRight.y - topLeft.y).fill(0)
    this.addChild(marker, mask)

    const move = (event: CanvasPointerEvent) => {
      if (!isSinglePointer(event)) return
      const at = event.getLocalPosition(this)
      const wanted = { x: at.x + offsetX, y: at.y + offsetY }
      const size = marker.getBounds()
      const scale = this.getGlobalTransform(undefined, false).a
      const place = {
        x: Math.max(topLeft.x, Math.min(wanted.x, bottomRight.x - size.width / scale)),
        y: Math.max(topLeft.y, Math.min(wanted.y, bottomRight.y - size.height / scale)),
      }
      marker.position.set(place.x, place.y)
      marker.cursor = place.x === wanted.x && place.y === wanted.y ? 'default' : 'none'
    }
    const press = (event: CanvasPointerEvent) => {
      if (!isSinglePointer(event)) return
      if (!isMousePointer(event)) move(event)
      if (event.button !== 0 || event.pointerType === 'pen') return
      event.stopPropagation()
      this.stopListening?.()
      this.confirm()
    }
    const { parent } = this
    const listeners = [
      ['pointermove', move],
      ['pointerdown', press],
    ] as const
    for (const [name, listener] of listeners) parent?.on(name, listener as never)
    this.stopListening = () => {
      this.stopListening = undefined
      for (const [name, listener] of listeners) parent?.off(name, listener as never)
    }
    return { clearFn: () => this.clear(), mask, confirm: () => this.confirm() }
  }

  confirm(): void {
    const { x, y } = this.marker
    this.parent?.emit(CANVAS_EVENT.GET_POSITION as never, { x, y } as never)
  }

  private async showIcon({ url, width, height, angle = 0, x = 0, y = 0 }: NonNullable<PositionPickerOptions['icon']>) {
    const texture = await Assets.load<Texture>(url).catch(() => undefined)
    if (!texture || !this.marker.parent) return
    const sprite = new Sprite({ texture, x, y, angle })
    sprite.setSize(width ?? texture.width, height ?? texture.height)
    this.marker.addChild(sprite)
  }

  private clear(): void {
    this.stopListening?.()
    for (const part of this.marker.removeChildren()) part.destroy()
    for (const child of this.removeChildren()) if (child !== this.marker) child.destroy()
  }
}
