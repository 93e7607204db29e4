import type { Rect } from '@/geometry'

/** A box that grows with what is put into it. */
export class BoundsBox {
  left = Infinity
  top = Infinity
  right = -Infinity
  bottom = -Infinity

  add(x1: number, y1: number, x2: number, y2: number): this {
    this.left = Math.min(this.left, x1)
    this.top = Math.min(this.top, y1)
    this.right = Math.max(this.right, x2)
    this.bottom = Math.max(this.bottom, y2)
    return this
  }

  addRect({ x, y, width, height }: Rect, margin = 0): this {
    return this.add(x - margin, y - margin, x + width + margin, y + height + margin)
  }

  get rect() {
    const { left, top, right, bottom } = this
    return { left, top, right, bottom, x: left, y: top, width: right - left, height: bottom - top }
  }
}
