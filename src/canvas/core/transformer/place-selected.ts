import { worldMatrix } from '@/canvas/renderer'
import { mapPoint, prependWorldTransformToAll, rotationAbout, type Size } from '@/geometry'
import type { CanvasParts } from '../parts'

// The selection gets an angle, a size or a place by numbers. Who asks for it makes the step of "Undo".

type Moved = Pick<CanvasParts, 'viewport' | 'transformer'>

/** Turns the selection, and its frame with it: in however many steps, nothing wanders off. */
export function turnSelectedTo({ transformer }: Moved, degrees: number): void {
  transformer.updateGroupBounds()
  const { turningPoint, groupBounds } = transformer
  const target = (degrees * Math.PI) / 180
  prependWorldTransformToAll(transformer.selected, rotationAbout(turningPoint, target - groupBounds.rotation))
  transformer.updateGroupBounds(target)
}

/** Gives the selection another size. Its top left corner stays. */
export function resizeSelected(
  { viewport, transformer }: Moved,
  { width, height }: Partial<Size>,
  { keepsRatio = transformer.lockAspectRatio } = {},
): void {
  if (!Number.isFinite(width) && !Number.isFinite(height)) return
  transformer.updateGroupBounds(0)
  const { minX, minY, maxX, maxY } = transformer.worldGroupBounds
  const oldWidth = maxX - minX
  const oldHeight = maxY - minY
  let newWidth = width ?? oldWidth
  let newHeight = height ?? oldHeight
  if (keepsRatio && width) newHeight = (newWidth * oldHeight) / oldWidth
  else if (keepsRatio && height) newWidth = (newHeight * oldWidth) / oldHeight
  transformer.scaleGroup('bottomRight', mapPoint(worldMatrix(viewport), minX + newWidth, minY + newHeight))
}

export function moveSelectedTo({ viewport, transformer }: Moved, x?: number, y?: number): void {
  if (!Number.isFinite(x) && !Number.isFinite(y)) return
  const { minX, minY } = transformer.worldGroupBounds
  const { scaled } = viewport
  transformer.translateGroup({ x: ((x ?? minX) - minX) * scaled, y: ((y ?? minY) - minY) * scaled })
}
