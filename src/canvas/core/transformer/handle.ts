import { Container, Graphics, Rectangle, type Cursor } from 'pixi.js'
import { followDrag, type CanvasPointerEvent } from '@/canvas/renderer'
import type { Point } from '@/geometry'
import { isSecondaryButton, isSinglePointer } from '../input/predicates'

export const HANDLE_CURSORS = {
  topLeft: 'nw-resize',
  topCenter: 'n-resize',
  topRight: 'ne-resize',
  middleLeft: 'w-resize',
  middleCenter: 'move',
  middleRight: 'e-resize',
  bottomLeft: 'sw-resize',
  bottomCenter: 's-resize',
  bottomRight: 'se-resize',
  rotator: 'move',
  skewHorizontal: 'pointer',
  skewVertical: 'pointer',
} as const
export type HandleName = keyof typeof HANDLE_CURSORS

export interface HandleShape {
  /** Shown in place of the drawn shape. */
  component?: Container & { isActive?: boolean }
  cursor?: string
  /** Takes presses and starts no drag: the handle is a button. */
  stopEvent?: boolean
  /** Which value of the selection the component shows. */
  bindAttrKey?: string
}

export interface HandleStyle {
  color: number
  outlineColor: number
  outlineThickness: number
  /** Size in pixels. */
  radius: number
  shape: string
  shapeAttrs?: Partial<Record<HandleName, HandleShape>>
  hitAreaPadding?: number
  /** On a smaller selection only the named handles stay. */
  minSize?: number
  keepHandles?: HandleName[]
  /** Pixels between opposite corners: around a smaller selection they stand further out, and it can still be moved. */
  minSpan?: number
  rotatorDistance?: number
}

export const HANDLE_STYLE: HandleStyle = {
  color: 0xffffff,
  outlineColor: 0x000000,
  outlineThickness: 1,
  radius: 8,
  shape: 'tooth',
}

/** Width and height of a handle's shape in units of its radius. */
function proportions(name: HandleName, shape: string): [number, number] {
  if (shape !== 'tooth') return [1, 1]
  if (name === 'middleLeft' || name === 'middleRight') return [1, 1.8]
  return name === 'topCenter' || name === 'bottomCenter' ? [1.8, 1] : [1, 1]
}

/** One of the grips around the selection. */
export class TransformerHandle extends Container {
  private readonly drawing = new Graphics()

  constructor(
    readonly handle: HandleName,
    onDrag: (point: Point, event: CanvasPointerEvent) => void,
    onCommit: () => void,
  ) {
    super({ label: handle, cursor: HANDLE_CURSORS[handle] as Cursor })
    this.addChild(this.drawing)
    // The middle is only shown: a press there moves the selection.
    if (handle === 'middleCenter') {
      this.eventMode = 'none'
      return
    }
    let isDragging = false
    let grip: Point = { x: 0, y: 0 }
    followDrag(this, {
      start: (event) => {
        event.stopPropagation()
        if (isSecondaryButton(event) || !isSinglePointer(event) || this.isButton) return false
        grip = { x: event.global.x - this.anchor.x, y: event.global.y - this.anchor.y }
        this.isHeld = true
        return true
      },
      move: (event) => {
        if (!isSinglePointer(event)) return
        const { x, y } = event.global
        // The first move only tells that this is a drag.
        if (isDragging) onDrag({ x: x - grip.x, y: y - grip.y }, event)
        isDragging = true
      },
      end: () => {
        this.isHeld = false
        if (isDragging) onCommit()
        isDragging = false
      },
    })
  }

  /** The point of the selection that the handle moves. */
  private anchor: Point = { x: 0, y: 0 }
  private isHeld = false
  private distance: Point = { x: 0, y: 0 }

  /** Stands at some distance from its point, which stays the same while it is dragged. */
  place(anchor: Point, distance: Point): void {
    this.anchor = anchor
    if (!this.isHeld) this.distance = distance
    this.position.set(anchor.x + this.distance.x, anchor.y + this.distance.y)
  }

  private isButton = false

  setStyle(style: HandleStyle): void {
    const { color, outlineColor, outlineThickness, radius, shape, hitAreaPadding } = style
    const own = style.shapeAttrs?.[this.handle] ?? {}
    this.isButton = !!own.stopEvent
    this.cursor = (own.cursor ?? HANDLE_CURSORS[this.handle]) as Cursor
    this.removeChildren()
    this.drawing.clear()
    this.hitArea = null
    const usesComponent = own.component && (shape === 'component' || this.handle === 'rotator')
    if (usesComponent) this.addChild(own.component!)
    else if (shape !== 'component') {
      this.addChild(this.drawing)
      const [w, h] = proportions(this.handle, shape)
      if (this.handle === 'rotator' || (shape !== 'tooth' && shape !== 'square'))
        this.drawing.circle(0, 0, radius / Math.SQRT2)
      else this.drawing.rect((-w * radius) / 2, (-h * radius) / 2, w * radius, h * radius)
      this.drawing.fill(color).stroke({ width: outlineThickness, color: outlineColor })
    }
    const { x, y, width, height } = this.getLocalBounds()
    if (hitAreaPadding && width > 0 && height > 0)
      this.hitArea = new Rectangle(
        x - hitAreaPadding,
        y - hitAreaPadding,
        width + 2 * hitAreaPadding,
        height + 2 * hitAreaPadding,
      )
  }
}
