import type { AxisPlaces } from './tool'

/** AxisState beside X and Y: U turns a piece, Z is the height, V and W belong to tools. */
export const FURTHER = ['U', 'V', 'W', 'Z'] as const
export type FurtherAxis = (typeof FURTHER)[number]

/** State of a machine's axes that lasts from one program to the next, without the place of the head (µm). */
export interface AxisState {
  readonly places: Readonly<Record<FurtherAxis, number>>
  /** Zeros from which their places count. */
  readonly zeros: Readonly<AxisPlaces>
  /** The way from the X and Y axes to what works: it sits beside them, or a piece has been turned under the head. */
  readonly aside: Readonly<Record<'X' | 'Y', number>>
  /** Places are told as ways from the last one. */
  readonly isRelative: boolean
}

/** All at their ends; millimetres. */
export function axesAtRest({ x, y } = { x: 0, y: 0 }): AxisState {
  const places = { U: 0, V: 0, W: 0, Z: 0 }
  return {
    places,
    zeros: { ...places, X: x * 1000, Y: y * 1000 },
    aside: { X: 0, Y: 0 },
    isRelative: false,
  }
}

/** On the way from one state to the next: 0 is its start, 1 its end. */
export function axesBetween(from: AxisState, to: AxisState, share: number): AxisState {
  if (from === to || share >= 1) return to
  const { places, aside } = from
  const at = (start: number, end: number) => Math.round(start + (end - start) * share)
  return {
    ...to,
    places: {
      U: at(places.U, to.places.U),
      V: at(places.V, to.places.V),
      W: at(places.W, to.places.W),
      Z: at(places.Z, to.places.Z),
    },
    aside: { X: at(aside.X, to.aside.X), Y: at(aside.Y, to.aside.Y) },
  }
}
