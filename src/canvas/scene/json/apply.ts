import type { Container } from 'pixi.js'
import { getMatrixRelativeTo, relativeMatrix } from '@/geometry'
import type { Display } from '../display/display'
import type { DisplayAttributes } from '../display/types'

/** Applies a record, and puts the display where the record's matrix in the viewport says. */
export function applyDisplayJSON(
  display: Display,
  { matrixByViewport, ...record }: DisplayAttributes,
  viewport: Container,
): void {
  display.parseJSON(record)
  if (!matrixByViewport || !display.parent) return
  display.setFromMatrix(relativeMatrix(matrixByViewport, getMatrixRelativeTo(display.parent, viewport)))
}
