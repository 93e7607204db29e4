import { EDIT_MODE } from '../constants'
import type { CanvasParts } from '../parts'

/** Ends a task, or clears the selection and the tool. */
export function onEsc(canvas: CanvasParts, event?: unknown): void {
  const { curSubEditMode, curMode } = canvas.modes
  if (curSubEditMode) return curSubEditMode.onEsc?.(event)
  canvas.selection.clear()
  if (curMode !== EDIT_MODE.SELECT) canvas.modes.finishCurMode()
}
