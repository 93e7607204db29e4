import { HEAD_OFFSETS, toFixedNumber } from '@lathmere/common'
import type { Place } from './info'

/** Place at which a calibration has found a head, with `z` millimetres between it and the material. */
export interface Offset extends Place {
  readonly z: number
}

export type OffsetKind = 'laser' | 'printer' | 'active_cut'

/**
 * Two offsets for each kind of head, found over materials of different height; none before it was calibrated. Tools
 * have one.
 */
export interface Offsets extends Readonly<Record<OffsetKind, readonly Offset[]>> {
  /** Place at which a calibrated tool touches the usual material, on the axis that lowers it (mm). */
  readonly contact?: number
  /** Place of the axis that turns the tool, at which it looks along the bed. */
  readonly turn?: number
}

/** An offset as the machine keeps it: "R1X0.2Y0Z30", the second one with "R2". */
export const writeOffset = ({ x, y, z }: Offset, index: number): string => `R${index + 1}X${x}Y${y}Z${z}`

/** Axes that are not named are at 0. */
export function readOffset(record: string): Offset | undefined {
  const axes = Object.fromEntries(
    [...record.matchAll(/([A-Z])(-?\d+(?:\.\d+)?)/g)].map(([, axis, value]) => [axis, Number(value)]),
  )
  return Object.keys(axes).length ? { x: axes.X ?? 0, y: axes.Y ?? 0, z: axes.Z ?? 0 } : undefined
}

/** The offset on a straight line between the two that were found; beyond them nobody has measured. */
function offsetAt([first, second = first]: readonly Offset[], distance: number) {
  const span = second.z - first.z
  const way = span ? Math.min(Math.max((distance - first.z) / span, 0), 1) : 0
  const between = (from: number, to: number) => toFixedNumber(from + (to - from) * way, 3)
  return { x: between(first.x, second.x), y: between(first.y, second.y) }
}

/** The way from where a head works to the red cross, as in `HEAD_OFFSETS`, but for the head that this machine has. */
export function toRedCross(kind: OffsetKind, offsets: Offsets, distance: number): Place {
  const { x, y } = HEAD_OFFSETS[`${kind}_to_redCross`]
  const found = offsets[kind].length ? offsetAt(offsets[kind], distance) : { x: 0, y: 0 }
  // The offset of a print head is measured from the red cross, others from where the head should work.
  return kind === 'printer' ? { x: -found.x || x, y: -found.y || y } : { x: x - found.x, y: y - found.y }
}
