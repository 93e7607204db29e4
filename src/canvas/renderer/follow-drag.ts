import type { Container } from 'pixi.js'
import type { CanvasPointerEvent } from './pointer-event'

interface DragHandlers {
  /** May refuse the drag by answering false. */
  start?(event: CanvasPointerEvent): boolean | void
  move(event: CanvasPointerEvent): void
  /** Ends the drag, also when the browser takes the pointer away: the event's type is then "pointercancel". */
  end?(event: CanvasPointerEvent): void
}

/** Follows the pointer that presses an object, wherever it goes. Returns the way to stop. */
export function followDrag(target: Container, { start, move, end }: DragHandlers): () => void {
  let heldPointer: number | undefined

  const onDown = (event: CanvasPointerEvent) => {
    if (heldPointer !== undefined || start?.(event) === false) return
    heldPointer = event.pointerId
    target.on('globalpointermove', onMove as never)
  }
  const onMove = (event: CanvasPointerEvent) => {
    if (event.pointerId === heldPointer) move(event)
  }
  const onEnd = (event: CanvasPointerEvent) => {
    if (event.pointerId !== heldPointer) return
    heldPointer = undefined
    target.off('globalpointermove', onMove as never)
    end?.(event)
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
