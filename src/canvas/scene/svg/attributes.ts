/*
 * Turns a display's paint, matrix and points into objects of SVG attributes. The three functions
 * share no state, and their results can be merged into the attributes of one element.
 */
import { getMatrixRelativeTo, matrixToArray, toFractionPrecision, type TransformNode } from '@/geometry'

export interface SVGPaintOptions {
  /** "as-is" fills what the canvas shows filled. */
  fillStrokeExportMode?: 'as-is' | 'as-stroke' | 'as-fill'
  /**
   * Matters only for what is exported filled; the rest has its stroke anyway.
   */
  fillAlwaysAddStroke?: boolean
}

export function svgPaintAttributes(
  { layerColor: colour = '#000000', isFill }: { layerColor?: string; isFill?: boolean },
  { fillStrokeExportMode: mode, fillAlwaysAddStroke }: SVGPaintOptions = {},
): { stroke: string; fill: string } {
  // Without a mode everything is exported as a stroke, even a filled display.
  const isFilled = mode === 'as-fill' || (mode === 'as-is' && isFill)
  if (!isFilled) return { stroke: colour, fill: 'none' }
  return { stroke: fillAlwaysAddStroke ? colour : 'none', fill: colour }
}

export interface SVGTransformOptions {
  relativeObj?: TransformNode | null
  fractionPrecision?: number
}

export function svgTransformAttribute(
  display: TransformNode,
  { relativeObj, fractionPrecision }: SVGTransformOptions = {},
): { transform: string } {
  // Without a reference object the matrix leads to global space.
  const matrix = relativeObj ? getMatrixRelativeTo(display, relativeObj) : display.getGlobalTransform()
  return { transform: `matrix(${matrixToArray(matrix, { fractionPrecision }).join(',')})` }
}

/** The points of all shapes, each a flat list; nothing without points. */
export function svgPointsAttribute(
  shapes: Iterable<ArrayLike<number>>,
  { fractionPrecision }: { fractionPrecision?: number } = {},
): { points?: string } {
  let points = ''
  for (const flat of shapes) {
    // A number without a partner at the end is left out: five numbers give two points.
    for (let i = 0; i + 1 < flat.length; i += 2) {
      points += `${toFractionPrecision(flat[i], fractionPrecision)},${toFractionPrecision(flat[i + 1], fractionPrecision)} `
    }
  }
  // Without the key, spreading the result into other attributes adds nothing.
  return points ? { points } : {}
}
