/*
 * Turns a drawing into SVG, either as it is or with its contours closed afterwards to the input's
 * precision. The parser 'new' selects precise writing, and leftOut passes through closing
 * unchanged.
 */
import { closePaths } from '../algorithms/close-paths'
import { writeDrawing } from './dxf-to-svg'
import { readInput, type ConvertedDxf, type DxfInput } from './types'

export async function convertDxfToSvg(input: DxfInput): Promise<ConvertedDxf> {
  const { text, parser } = readInput(input)
  return writeDrawing(text, { isPrecise: parser === 'new' })
}

/** Converts a drawing, and closes contours that are nearly closed. */
export async function preprocessDxf(input: DxfInput): Promise<ConvertedDxf> {
  const { svg, leftOut } = await convertDxfToSvg(input)
  return { svg: closePaths(svg, readInput(input).precision), leftOut }
}
