import { SUB_EDIT_MODE } from '../../core/constants'
import type { CanvasParts } from '../../core/parts'
import { BitmapDisplay } from '../../scene/display/bitmap'
import { releaseMask } from './embed'
import { MaskEditMode } from './mask-edit-mode'

/** Lets the pictures of a canvas be cut to shapes. */
export function registerMaskEditing(canvas: CanvasParts): void {
  canvas.modes.register(SUB_EDIT_MODE.BITMAP_MASK, { create: () => new MaskEditMode(canvas) })
}

/** Cuts the selected picture to the selected shape, or opens the mask that it has. */
export function editSelectedMask(canvas: CanvasParts): void {
  const [picture, shape] = [...canvas.selection.displays].sort((a, b) => Number(isPicture(b)) - Number(isPicture(a)))
  canvas.modes.updateSubEditMode(SUB_EDIT_MODE.BITMAP_MASK, { target: picture?.id, shape: shape?.id })
}

export function releaseSelectedMask(canvas: CanvasParts): void {
  const picture = canvas.selection.displays.find(isPicture)
  const shapes = picture ? releaseMask(canvas, picture) : []
  if (!picture || !shapes.length) return
  canvas.selection.set([])
  canvas.history.record(picture, ...shapes)
}

const isPicture = (display: unknown): display is BitmapDisplay => display instanceof BitmapDisplay
