import type { Container } from 'pixi.js'
import { getMatrixRelativeTo, PathData, type PathDataOptions } from '@/geometry'
import { Display } from '../display/display'
import { GraphicsDisplay } from '../display/graphics'
import { writeJobPath, type PathStringExportOptions } from './path-text'

export type { PathStringExportOptions }

/** The outline of anything in the scene, in its own space; empty for what has none. */
export const displayToPathData = (display: Container, options?: PathDataOptions): PathData =>
  display instanceof Display ? display.toPathData(options) : new PathData(options)

/** The outline that a machine follows, as path text in the container's space. */
export function getDisplayPathString(
  display: Display,
  container: Container,
  options: PathStringExportOptions = {},
): string {
  const { keepCurve, optimizePathInterpolation, fractionPrecision } = options
  if (!keepCurve && !optimizePathInterpolation && display instanceof GraphicsDisplay) {
    return writeJobPath(display.getRealPoints(container), display.isClosePath, options)
  }
  const outline = display.toPathData().transform(getMatrixRelativeTo(display, container), { fractionPrecision })
  return writeJobPath(outline, display.isClosePath, options)
}
