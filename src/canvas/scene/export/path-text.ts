import { combinePoints, pointsToPathString, type PathData, type Point } from '@/geometry'

export interface PathStringExportOptions {
  /** Keeps the curves; else they are cut into straight pieces. */
  keepCurve?: boolean
  fractionPrecision?: number
  /** Cuts the curves at the size that they have in the container. */
  optimizePathInterpolation?: boolean
}

/** The text form of an outline that a machine follows: of the path itself, or of straight pieces. */
export function writeJobPath(
  outline: PathData | Point[][],
  isClosePath: boolean,
  { keepCurve = false, fractionPrecision }: PathStringExportOptions = {},
): string {
  if (keepCurve && !Array.isArray(outline)) return outline.toString()
  const contours = Array.isArray(outline) ? outline : outline.getContours().map(combinePoints)
  return pointsToPathString(contours, { close: isClosePath, digits: fractionPrecision })
}
