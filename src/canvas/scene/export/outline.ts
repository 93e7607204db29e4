import type { Container } from 'pixi.js'
import { combinePoints, getMatrixRelativeTo, PathData, pointsToPathString, type PathDataOptions } from '@/geometry'
import { Display } from '../display/display'
import { GraphicsDisplay } from '../display/graphics'

/** The outline of anything in the scene, in its own space; empty for what has none. */
export const displayToPathData = (display: Container, options?: PathDataOptions): PathData =>
  display instanceof Display ? display.toPathData(options) : new PathData(options)

export interface PathStringExportOptions {
  /** Keeps the curves; else they are cut into straight pieces. */
  keepCurve?: boolean
  fractionPrecision?: number
  /** Cuts the curves at the size that they have in the container. */
  optimizePathInterpolation?: boolean
}

/** The outline that a machine follows, as path text in the container's space. */
export function getDisplayPathString(
  display: Display,
  container: Container,
  { keepCurve = false, fractionPrecision, optimizePathInterpolation = false }: PathStringExportOptions = {},
): string {
  const placed = () => display.toPathData().transform(getMatrixRelativeTo(display, container), { fractionPrecision })
  if (keepCurve) return placed().toString()
  const contours =
    optimizePathInterpolation || !(display instanceof GraphicsDisplay)
      ? placed().getContours().map(combinePoints)
      : display.getRealPoints(container)
  return pointsToPathString(contours, { close: display.isClosePath, digits: fractionPrecision })
}
