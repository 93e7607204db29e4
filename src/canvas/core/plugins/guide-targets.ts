import type { Bounds, Point } from '@/geometry'
import { getDisplaysBoundsIn } from '../../scene/display/bounds'
import type { Display } from '../../scene/display/display'
import type { CanvasViewport } from '../viewport/viewport'
import { findAligned, indexOf, type GuideCandidate, type GuideIndex } from './guide-segments'

/** Pixels on a screen of double density. */
const SNAP_DISTANCE = 8
const ACCURACY = 1e-3

/** A box, with the places at which lines can go through it. */
export interface Target extends Bounds {
  x: number[]
  y: number[]
}

/** Places that upright and flat guide lines can go through. */
export interface Targets {
  upright: GuideIndex
  flat: GuideIndex
}

/** The lines on which something lies, and the way to the nearest ones. */
export interface FoundLines {
  pull: Point
  upright: GuideCandidate[]
  flat: GuideCandidate[]
}

export const edges = (min: number, max: number): number[] => [min, (min + max) / 2, max]
export const middle = (min: number, max: number): number[] => [(min + max) / 2]

export const pointTarget = ({ x, y }: Point): Target => ({ minX: x, minY: y, maxX: x, maxY: y, x: [x], y: [y] })

export function measure(viewport: CanvasViewport, displays: readonly Display[], split: typeof edges): Target[] {
  return displays
    .filter(({ visible, destroyed }) => visible && !destroyed)
    .map((display) => {
      const bounds = getDisplaysBoundsIn([display], viewport)
      return { ...bounds, x: split(bounds.minX, bounds.maxX), y: split(bounds.minY, bounds.maxY) }
    })
}

export const toTargets = (targets: readonly Target[]): Targets => ({
  upright: indexOf(targets.flatMap(({ x, minY: min, maxY: max }) => x.map((at) => ({ at, min, max })))),
  flat: indexOf(targets.flatMap(({ y, minX: min, maxX: max }) => y.map((at) => ({ at, min, max })))),
})

export function findLines({ x, y }: Pick<Target, 'x' | 'y'>, targets: Targets, zoom: number): FoundLines {
  const reach = (SNAP_DISTANCE * (window.devicePixelRatio / 2)) / zoom
  const upright = findAligned(x, targets.upright, reach, ACCURACY)
  const flat = findAligned(y, targets.flat, reach, ACCURACY)
  return { pull: { x: upright.pull, y: flat.pull }, upright: upright.aligned, flat: flat.aligned }
}
