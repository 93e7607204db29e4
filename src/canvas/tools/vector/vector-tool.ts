import type { Point } from '@/geometry'

/** Pixels: nodes that are seen nearer to each other become one. */
export const OVERLAP_PIXELS = 5

/** A press or a move, as the tools need it. */
export interface VectorPointer {
  /** The place in the world. */
  at: Point
  /** The place on the stage. */
  global: Point
  isTouch: boolean
  /** The selection is to grow or to shrink. */
  isAdding: boolean
}

/** One way to use the pointer. */
export interface VectorTool {
  down(pointer: VectorPointer): void
  move(pointer: VectorPointer): void
  up(pointer: VectorPointer): void
  cancel(): void
  /** Hears of a double click before the second press. */
  doubleClick?(pointer: VectorPointer): void
}
