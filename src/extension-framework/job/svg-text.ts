import { toFixedNumber } from '@/common/numbers'
import type { Rect } from '@/geometry'

/** Pens fill outlines, too, and need the rule for it. */
export const strokePathSvg = (d: string, fillRule = 'nonzero'): string =>
  `<path fill="none" stroke="#000" stroke-width="1" fill-rule="${fillRule}" d="${d}"/>`

export const fillPathSvg = (d: string, fillRule = 'nonzero'): string =>
  `<path fill="#000" stroke="none" fill-rule="${fillRule}" d="${d}"></path>`

/** A document over a part of the canvas, in millimetres unless a pixel size is given. */
export function svgDocument(part: number[], body: string, width = part[2], height = part[3]): string {
  // The canvas counts in pixels of the screen: what comes back as millimetres is not quite round.
  const viewBox = part.map((value) => toFixedNumber(value, 6)).join(' ')
  return `<svg xmlns="http://www.w3.org/2000/svg"  viewBox="${viewBox}" width="${width}" height="${height}" id='fill-svg'>\n${body}\n</svg>`
}

export const rectPath = ({ x, y, width, height }: Rect): string =>
  `M${x}, ${y}L${x + width}, ${y}L${x + width}, ${y + height}L${x}, ${y + height}Z`
