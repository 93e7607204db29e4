/*
 * Tells from an event what kind of pointer, how many fingers and which button the user presses
 * with.
 */
import type { CanvasPointerEvent } from '@/canvas/renderer'

const touchEvent = ({ domEvent }: CanvasPointerEvent): TouchEvent | undefined =>
  'changedTouches' in domEvent ? domEvent : undefined

/** One finger, or the mouse: with two the user zooms. */
export function isSinglePointer(event: CanvasPointerEvent): boolean {
  const touch = touchEvent(event)
  if (!touch) return true
  // A lifted finger is no longer in `touches`, so the end of a lone touch counts 0 where its start
  // counts 1.
  return touch.touches.length === (touch.type === 'touchend' || touch.type === 'touchcancel' ? 0 : 1)
}

export const isMousePointer = (event: CanvasPointerEvent): boolean =>
  !touchEvent(event) && event.pointerType !== 'touch' && event.pointerType !== 'pen'

export const isSecondaryButton = (event: CanvasPointerEvent): boolean => event.button === 2
