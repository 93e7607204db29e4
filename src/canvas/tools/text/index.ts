import { SUB_EDIT_MODE } from '../../core/constants'
import type { CanvasParts } from '../../core/parts'
import { TextCurveHandle } from './curve-handle'
import { TextEditMode } from './text-edit-mode'

/** Lets the texts of a canvas be written and bent. */
export function registerTextEditing(canvas: CanvasParts): void {
  canvas.modes.register(SUB_EDIT_MODE.TEXT_EDIT, { create: () => new TextEditMode(canvas) })
  canvas.plugins.register(new TextCurveHandle(canvas))
}
