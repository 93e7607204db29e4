/*
 * Answers requests to clip shapes, offset contours and measure a contour's area.
 */
import type { Point } from '@/geometry/points'
import {
  clipShapes,
  contourArea,
  contoursToPath,
  offsetContours,
  type OffsetOptions,
} from '../algorithms/offset-polygons'
import { WorkerServer } from '../framework/worker-server'

new WorkerServer({
  // The clipped contours are turned into a path here, whereas `scaleOffsetPoints` returns the
  // result of `offsetContours` as it is.
  boolCalculate: ({ type, info }: { type: string; info: { pointsList: Point[][][] } }) =>
    contoursToPath(clipShapes(type, info.pointsList)),
  scaleOffsetPoints: ({ pointsList, options }: { pointsList: Point[][]; options: OffsetOptions }) =>
    offsetContours(pointsList, options),
  area: ({ points }: { points: Point[] }) => contourArea(points),
})
