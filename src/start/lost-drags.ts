/**
 * Ends what the mouse drags when its button was let go over another window, as after Alt+Tab: browsers don't tell of
 * that, and it would stick to the mouse. It stays where it was dragged last.
 */
export function endLostDrags(): void {
  let press: PointerEvent | undefined
  let last: PointerEvent
  const follow = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse') return
    if (event.type === 'pointerdown') press = event
    if (event.buttons) {
      last = event
      return
    }
    const lost = event.type === 'pointermove' ? press : undefined
    press = undefined
    if (lost) releaseAt(last, lost)
  }
  for (const name of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const)
    addEventListener(name, follow, true)
  // What a held button repeats would go on until the mouse is back.
  addEventListener('blur', () => press && releaseAt(last, press))
}

function releaseAt({ clientX, clientY }: PointerEvent, { target, pointerId, pointerType, button }: PointerEvent): void {
  const release = { bubbles: true, pointerId, pointerType, button, clientX, clientY }
  target!.dispatchEvent(new PointerEvent('pointerup', release))
}
