import { getMatrixRelativeTo } from '@/geometry'
import type { Display } from '../../scene/display/display'
import { createDisplay } from '../../scene/json/factory'
import type { CanvasParts } from '../parts'

/** Makes a copy of a display, in the viewport's space. */
export function copyDisplay({ viewport }: Pick<CanvasParts, 'viewport'>, display: Display): Display {
  // A picture made from its record would still have to be loaded.
  const bitmap = display.cloneWithoutCompress?.(viewport)
  bitmap?.setFromMatrix(getMatrixRelativeTo(display, viewport))
  if (bitmap) return bitmap
  const record = display.toJSON(viewport, { texture: true })
  return createDisplay(record.type, { ...record, x: record.offsetX, y: record.offsetY, visible: true }) as Display
}
