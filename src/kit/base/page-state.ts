/** Classes of the page body that say who holds the taps back. */
export type TapBlocker = 'vrk-toast--unclickable' | 'dv-toast--unclickable' | 'vrk-notify--unclickable'

const blocks = new Map<symbol, TapBlocker>()

/** Makes the whole page ignore taps until every block is released. Returns the release. */
export function blockTaps(blocker: TapBlocker): () => void {
  const block = Symbol(blocker)
  blocks.set(block, blocker)
  document.body.classList.add(blocker)
  return () => {
    if (!blocks.delete(block)) return
    if (![...blocks.values()].includes(blocker)) document.body.classList.remove(blocker)
  }
}

/** Lets taps through although blocks are still held, for a question that must be answered now. */
export function liftTapBlocks(): void {
  document.body.classList.remove(...blocks.values())
  blocks.clear()
}

/** Whether a dialog stands over the screen; the screen then leaves the back key alone. */
export const isDialogDisplayed = (): boolean =>
  [...document.querySelectorAll('.common-popup-filter-overlay')].some(
    (overlay) => getComputedStyle(overlay).display !== 'none',
  )
