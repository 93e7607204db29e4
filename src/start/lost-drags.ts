/**
 * Ends what the mouse drags when its button was let go over another window, as after Alt+Tab: browsers don't tell of
 * that, and it would stick to the mouse.
 */
export function endLostDrags(): void {
  let press: PointerEvent | undefined
  const follow = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse') return
    if (event.type === 'pointerdown') press = event
    else if (!event.buttons) {
      const lost = event.type === 'pointermove' ? press : undefined
      press = undefined
      if (lost) cancelPress(lost)
    }
  }
  for (const name of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const)
    addEventListener(name, follow, true)
}

function cancelPress({ target, pointerId, pointerType, button }: PointerEvent): void {
  target!.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true, pointerId, pointerType, button }))
}
