import { combinePoints, type Point } from '../points'
import type { CurveSegmentOptions } from './curve-settings'
import { ContourPointsSink } from './flatten'
import { parsePath } from './parse'
import { PathCommandWalker } from './walker'

/**
 * One flat point list for each subpath of a path text; a closed one ends with its start point. Commands are drawn as
 * they are read: storing them first takes twice the time for a drawing with many lines.
 */
export function flattenPathString(d: string, options?: CurveSegmentOptions): number[][] {
  const sink = new ContourPointsSink(options)
  const walker = new PathCommandWalker({ path: sink, unArc: !sink.curvePoints.settings.tolerance })
  parsePath(d, (type, values) => walker.nextCommand({ type, values }))
  walker.doneCommand()
  return sink.contours.filter((points) => points.length > 2)
}

/** One point list for each subpath of a path text. */
export const pathStringToContours = (d: string, options?: CurveSegmentOptions): Point[][] =>
  flattenPathString(d, options).map(combinePoints)
