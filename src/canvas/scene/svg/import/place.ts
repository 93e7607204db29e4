import { chainMatrices, createMatrix, translation, type Matrix2D, type Rect, type Size } from '@/geometry'

/** The matrix that an element's attribute "transform" gives it. */
const OWN_MATRIX = '--own-matrix'

/** Safari leaves the attribute "transform" out of the styles. This brings it in, weaker than any rule of the drawing. */
export const TRANSFORM_RULE = `:where([transform]) { transform: var(${OWN_MATRIX}) }`

/** Tells the rule above what the attributes say. That of a mask or a gradient says nothing. */
export function noteTransforms(svg: SVGSVGElement): void {
  for (const element of svg.querySelectorAll<SVGElement & Partial<SVGGraphicsElement>>('[transform]')) {
    const { a, b, c, d, e, f } = element.transform?.baseVal.consolidate()?.matrix ?? new DOMMatrix()
    element.style.setProperty(OWN_MATRIX, `matrix(${[a, b, c, d, e, f]})`)
  }
}

/** The matrix that the styles of a mounted element give it. */
export function readMatrix(
  element: SVGElement,
  { transform, transformBox, transformOrigin }: CSSStyleDeclaration,
): Matrix2D {
  if (transform === 'none') return createMatrix()
  const { a, b, c, d, e, f } = new DOMMatrix(transform)
  const [left = 0, top = 0] = transformOrigin.split(' ').map(parseFloat)
  // The origin is counted from the element's own corner, or from that of the drawing.
  const box = transformBox === 'view-box' ? { x: 0, y: 0 } : (element as SVGGraphicsElement).getBBox()
  const x = box.x + left
  const y = box.y + top
  return chainMatrices(chainMatrices(translation(-x, -y), createMatrix(a, b, c, d, e, f)), translation(x, y))
}

interface Fit {
  /** Box of the whole content, which goes beyond its frame if it covers that. */
  area: Rect
  isCovering: boolean
}

/** Fits a picture or a drawing into its frame, as its element wants it. */
export function fitIntoFrame(
  { preserveAspectRatio }: SVGImageElement | SVGSVGElement,
  { width, height }: Size,
  frame: Rect,
): Fit {
  const { align, meetOrSlice } = preserveAspectRatio.baseVal
  if (align === SVGPreserveAspectRatio.SVG_PRESERVEASPECTRATIO_NONE) return { area: frame, isCovering: false }
  const isCovering = meetOrSlice === SVGPreserveAspectRatio.SVG_MEETORSLICE_SLICE
  const scales = [frame.width / width, frame.height / height]
  const scale = isCovering ? Math.max(...scales) : Math.min(...scales)
  // The nine places are numbered row by row, in halves of the free space.
  const place = align - SVGPreserveAspectRatio.SVG_PRESERVEASPECTRATIO_XMINYMIN
  const area = {
    x: frame.x + ((frame.width - width * scale) * (place % 3)) / 2,
    y: frame.y + ((frame.height - height * scale) * Math.floor(place / 3)) / 2,
    width: width * scale,
    height: height * scale,
  }
  return { area, isCovering }
}

/** The frame of a drawing within a drawing, and the matrix that leads from its units to those around it. */
export function readFrame(svg: SVGSVGElement): { frame: Rect; matrix: Matrix2D } {
  const [x, y, width, height] = [svg.x, svg.y, svg.width, svg.height].map(({ baseVal }) => baseVal.value)
  const frame = { x, y, width, height }
  const box = svg.viewBox.baseVal
  if (!box?.width || !box.height) return { frame, matrix: translation(x, y) }
  const { area } = fitIntoFrame(svg, box, frame)
  const across = area.width / box.width
  const down = area.height / box.height
  return { frame, matrix: createMatrix(across, 0, 0, down, area.x - box.x * across, area.y - box.y * down) }
}
