import type { Container } from 'pixi.js'
import { DragMeter, type Point } from '@/geometry'
import type { CanvasPointerEvent } from './pointer-event'

interface DragHandlers {
  /** The object is pressed. May refuse that by answering false. */
  start?(event: CanvasPointerEvent): boolean | void
  /** Drags the object by a way in pixels, which counts from the start. */
  move(event: CanvasPointerEvent, way: Point): void
  /**
   * The object is let go, after a drag or after a mere tap. The event's type is "pointercancel" when the browser takes
   * the pointer away.
   */
  end?(event: CanvasPointerEvent, isDragged: boolean): void
}

/** Follows the finger or the main button that presses an object, wherever it goes. Returns the way to stop. */
export function followDrag(target: Container, { start, move, end }: DragHandlers): () => void {
  let heldPointer: number | undefined
  let meter: DragMeter

  const onDown = (event: CanvasPointerEvent) => {
    if (heldPointer !== undefined || event.button > 0 || event.isOneOfSeveral || start?.(event) === false) return
    heldPointer = event.pointerId
    meter = new DragMeter(event)
    target.on('globalpointermove', onMove as never)
  }
  const onMove = (event: CanvasPointerEvent) => {
    const way = event.pointerId === heldPointer && meter.measure(event)
    if (way) move(event, way)
  }
  const onEnd = (event: CanvasPointerEvent) => {
    if (event.pointerId !== heldPointer) return
    heldPointer = undefined
    target.off('globalpointermove', onMove as never)
    end?.(event, meter.hasBegun)
  }

  const listeners = [
    ['pointerdown', onDown],
    ['pointerup', onEnd],
    ['pointerupoutside', onEnd],
    ['pointercancel', onEnd],
  ] as const
  target.eventMode = 'static'
  for (const [name, listener] of listeners) target.on(name, listener as never)
  return () => {
    target.off('globalpointermove', onMove as never)
    for (const [name, listener] of listeners) target.off(name, listener as never)
  }
}
