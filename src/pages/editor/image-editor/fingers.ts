import { ref, shallowRef } from 'vue'
import { slipOf } from '@/common/slip'
import type { Point } from '@/geometry'
import type { ShownPicture } from './shown-picture'
import type { Press } from './tools'

const spanOf = (a: Point, b: Point): number => Math.max(1, Math.hypot(a.x - b.x, a.y - b.y))

/** Fingers, or the mouse, on a picture: one uses the tool, two move and zoom the picture. */
export class Fingers {
  readonly count = ref(0)
  /** Last place of the pointer, also of a mouse that isn't pressed. */
  readonly pointer = shallowRef<Point>()
  private readonly places = new Map<number, Point>()
  private press: Press | undefined
  /** Where a finger has landed that hasn't gone far yet: it may be the first of two that zoom. */
  private landed: Point | undefined

  constructor(
    private readonly shown: ShownPicture,
    private readonly isReady: () => boolean,
    private readonly startPress: (at: Point, time: number) => Press,
  ) {}

  down(event: PointerEvent): void {
    if (event.button !== 0 || !this.isReady() || this.places.size > 1) return
    const area = event.currentTarget as HTMLElement
    area.setPointerCapture(event.pointerId)
    const at = this.shown.placeOf(event)
    this.places.set(event.pointerId, at)
    this.count.value = this.places.size
    this.press?.end?.()
    this.press = this.places.size > 1 ? undefined : this.startPress(at, event.timeStamp)
    this.landed = event.pointerType === 'touch' ? at : undefined
  }

  move(event: PointerEvent): void {
    const { pointerId, timeStamp } = event
    const at = this.shown.placeOf(event)
    this.pointer.value = at
    const last = this.places.get(pointerId)
    if (!last) return
    this.places.set(pointerId, at)
    const other = [...this.places].find(([id]) => id !== pointerId)?.[1]
    if (other) return this.pinch(last, at, other)
    if (this.landed && spanOf(this.landed, at) <= slipOf(event.pointerType)) return
    this.landed = undefined
    this.press?.move?.(at, timeStamp, last)
  }

  up(event: PointerEvent): void {
    if (!this.places.delete(event.pointerId)) return
    this.count.value = this.places.size
    this.press?.end?.(event.type === 'pointerup' ? this.shown.placeOf(event) : undefined)
    this.press = undefined
  }

  private pinch(last: Point, at: Point, other: Point): void {
    this.shown.moveBy((at.x - last.x) / 2, (at.y - last.y) / 2)
    this.shown.zoomBy(spanOf(at, other) / spanOf(last, other), { x: (at.x + other.x) / 2, y: (at.y + other.y) / 2 })
  }
}
