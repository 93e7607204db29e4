const STOPS = 'a[href], button, input, select, textarea, [tabindex]'

/** Leads the Tab key from the last control of a view to its first, and back. */
export function keepTabInside(view: HTMLElement, event: KeyboardEvent): void {
  if (event.defaultPrevented) return
  const stops = [...view.querySelectorAll<HTMLElement>(STOPS)].filter(
    (stop) =>
      stop.tabIndex >= 0 && !stop.matches(':disabled, [inert] *') && stop.checkVisibility({ visibilityProperty: true }),
  )
  const [first, last] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)]
  const from = document.activeElement
  const isLeaving = !first || from === last || (event.shiftKey && from === view)
  if (!isLeaving) return
  event.preventDefault()
  first?.focus()
}

const views: HTMLElement[] = []

/**
 * While the view is shown, keys that hit nothing, say because their button has gone, are its own and not the page's.
 */
export function holdKeys(view: HTMLElement): () => void {
  if (!views.length) window.addEventListener('keydown', onKeydown, true)
  views.push(view)
  return () => {
    views.splice(views.indexOf(view), 1)
    if (!views.length) window.removeEventListener('keydown', onKeydown, true)
  }
}

function onKeydown(event: KeyboardEvent) {
  if (event.target !== document.body) return
  const view = views.at(-1)!
  view.focus({ preventScroll: true })
  if (event.key !== 'Escape') return
  event.stopImmediatePropagation()
  view.dispatchEvent(new KeyboardEvent('keydown', { key: event.key, bubbles: true, cancelable: true }))
}
