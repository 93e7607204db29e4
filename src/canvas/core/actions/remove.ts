import type { DisplayQuery } from '../page'
import type { CanvasParts } from '../parts'

/** Removes displays; one step back brings them again. */
export function removeAsStep({ page, elements, history }: CanvasParts, query: DisplayQuery): void {
  const displays = page.resolve(query)
  if (!displays.length) return
  const snapshot = history.snapshot(displays)
  page.remove(displays)
  history.push({ ...snapshot, allIDs: new Set(elements.find().map(({ id }) => id)) })
}

/** Removes what is selected on the page, or in what a task edits. */
export function removeSelected(canvas: CanvasParts): void {
  const { curSubEditMode: task } = canvas.modes
  if (task?.removeSelected) task.removeSelected()
  else if (canvas.selection.displays.length) removeAsStep(canvas, 'selected')
}
