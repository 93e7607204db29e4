import { combinePoints, type Point } from '../points'
import type { CurveSegmentOptions } from './curve-settings'
import { PathData } from './path-data'

/** One point list for each subpath of a path text. */
export const pathStringToContours = (d: string, options?: CurveSegmentOptions): Point[][] =>
  new PathData().addString(d).getContours(options).map(combinePoints)
