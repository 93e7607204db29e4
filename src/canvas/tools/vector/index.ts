import { SUB_EDIT_MODE } from '../../core/constants'
import type { CanvasParts } from '../../core/parts'
import { CompoundPathMode } from './compound-path-mode'
import { VectorEditMode } from './vector-edit-mode'

/** Lets the paths of a canvas be drawn, and edited by their nodes and by their contours. */
export function registerVectorEditing(canvas: CanvasParts): void {
  canvas.modes.register(SUB_EDIT_MODE.VECTOR_EDITOR, { create: () => new VectorEditMode(canvas) })
  canvas.modes.register(SUB_EDIT_MODE.COMPOUND_PATH_EDIT, { create: () => new CompoundPathMode(canvas) })
}
