import type { TransformRow } from '@/common/transform-row'

/** The machine's axis for one of the design's coordinates. */
export const axisRow = (originalKey: 'P1' | 'P2', targetKey: string, offset = 0, factor = 1): TransformRow => ({
  originalKey,
  targetKey,
  factor,
  offset,
})
