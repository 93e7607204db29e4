/*
 * Builds an SVG document as a tree of nodes and writes it as text. The renderer makes a builder
 * from the options, lets a template use its parts or takes the standard document, and serialises
 * the answer. Separately, the view box function calculates page size and visible region from the
 * content's box; its results can be passed on as document options.
 */
import { boundsToRectangle, fitSize, type Rect } from '@/geometry'
import type { SVGData } from '../display/types'

type SVGNode = SVGData | string | SVGNode[] | null | undefined

export const SVG_NAMESPACE = 'http://www.w3.org/2000/svg'
export const XLINK_NAMESPACE = 'http://www.w3.org/1999/xlink'
const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '"': '&quot;' }

/** Records come from other people's files: their values may not end an attribute. */
const escapeAttribute = (value: unknown): string => String(value).replace(/[&<"]/g, (char) => ESCAPES[char])

/** Writes a tree of elements; texts stand for themselves. */
export function serializeSVGNode(node: SVGNode): string {
  if (Array.isArray(node)) return node.map(serializeSVGNode).join('\n')
  // Strings are finished markup, such as the style block or the XML declaration, and go out
  // unchanged.
  if (typeof node === 'string') return node
  // Empty nodes give an empty text, which also ends the recursion at an element without children.
  if (!node?.tag) return ''
  // Drops undefined, null and the empty string only; 0 and false are written.
  const attributes = Object.entries(node.attrs ?? {})
    .filter(([, value]) => value !== undefined && value !== null && value !== '')
    .map(([name, value]) => ` ${name}="${escapeAttribute(value)}"`)
  return `<${node.tag}${attributes.join('')}>${serializeSVGNode(node.children)}</${node.tag}>`
}

export interface SVGDocumentOptions {
  content?: string
  contentWidth?: number
  contentHeight?: number
  unit?: string
  viewBox?: readonly number[]
  svgProps?: Record<string, string | number>
  styleChildren?: string[]
  /** The product's page, its namespace as well. */
  homePage?: string
}

/** Every line is one pixel wide at any zoom. */
const LINE_STYLE = 'svg * { vector-effect: non-scaling-stroke; stroke-width: 1px; }'

function buildSVGDocument(options: SVGDocumentOptions) {
  const {
    content = '',
    contentWidth = 0,
    contentHeight = 0,
    unit = 'mm',
    viewBox,
    svgProps,
    styleChildren = [],
  } = options
  const { homePage = 'https://lathmere.example' } = options
  // The line style comes first, so that added rules of the same specificity win over it.
  const style = (extra: string[] = []): SVGNode =>
    `<style>\n${[LINE_STYLE, ...styleChildren, ...extra].join('\n')}\n</style>`
  // Later entries win: svgProps can replace the size or the view box, and extra overrides both.
  const svg = (extra: Record<string, string | number> = {}): SVGNode => ({
    tag: 'svg',
    attrs: {
      xmlns: SVG_NAMESPACE,
      'xmlns:xlink': XLINK_NAMESPACE,
      'xmlns:lmr': homePage,
      version: '1.1',
      preserveAspectRatio: 'xMinYMin meet',
      width: `${contentWidth}${unit}`,
      height: `${contentHeight}${unit}`,
      ...(viewBox && { viewBox: viewBox.join(' ') }),
      ...svgProps,
      ...extra,
    },
    children: [style(), content] as never,
  })
  const doc = (): SVGNode => ['<?xml version="1.0"?>', `<!-- Created with Lathmere (${homePage}) -->`, svg()]
  return { doc, svg, style }
}

type Builder = ReturnType<typeof buildSVGDocument>

/**
 * The standard document is used if there is no template or if it returns null or undefined. An
 * empty string counts as an answer.
 */
export function renderSVGDocument(
  options: SVGDocumentOptions,
  template?: (options: SVGDocumentOptions, builder: Builder) => SVGNode | void,
): string {
  const builder = buildSVGDocument(options)
  return serializeSVGNode(template?.(options, builder) ?? builder.doc())
}

export interface ViewBoxOptions {
  clipBox?: Partial<Rect>
  padding?: number
  precision?: number
  alignCenter?: boolean
  width?: number
  height?: number
  /**
   * Counts only while neither width nor height is a finite number; otherwise the scale follows
   * from the page.
   */
  scale?: number
}

/** The page that shows a region, with its coordinates. */
export function fitSVGViewBox(content: Rect, options: ViewBoxOptions = {}) {
  const { clipBox, padding = 0, precision, alignCenter = true, width, height } = options
  const box = clipBox ? clipContent(content, clipBox) : content
  // Without a precision the value stays unrounded. NaN and infinity become 0, so that they never
  // reach the page size or the view box.
  const round = (value: number) => {
    const rounded = precision ? Number(value.toFixed(precision)) : value
    return Number.isFinite(rounded) ? rounded : 0
  }
  let scale = options.scale ?? 1
  let pageWidth = round(box.width * scale + 2 * padding)
  let pageHeight = round(box.height * scale + 2 * padding)
  if (Number.isFinite(width) || Number.isFinite(height)) {
    pageWidth = round(width!)
    pageHeight = round(height!)
    // The padding is taken off both sides first, so the content is fitted into what remains of the
    // page.
    const fitted = fitSize(box, { width: pageWidth - 2 * padding, height: pageHeight - 2 * padding })
    scale = fitted.width / box.width || fitted.height / box.height
  }
  // Padding is measured on the page and the view box in content units: 10 at scale 2 is 5.
  const inner = padding / scale
  // Half of the room left over, in content units. A page of 200 with padding 10 at scale 2 has
  // room for 90, so a box 60 wide moves by 15. Only the origin of the view box moves: xMinYMin
  // ties it to the page's corner, and the space to the right and below follows by itself.
  const dx = alignCenter ? ((pageWidth - 2 * padding) / scale - box.width) / 2 : 0
  const dy = alignCenter ? ((pageHeight - 2 * padding) / scale - box.height) / 2 : 0
  return {
    width: pageWidth,
    height: pageHeight,
    viewBox: [box.x - inner - dx, box.y - inner - dy, box.width + 2 * inner, box.height + 2 * inner].map(round),
  }
}

/**
 * The clip box counts from the content's corner: with content from x 100, a clip at x 10 begins at
 * 110. Missing sizes are those of the content, and what reaches beyond the content is cut off.
 */
function clipContent(
  content: Rect,
  { x = 0, y = 0, width = content.width, height = content.height }: Partial<Rect>,
): Rect {
  const left = content.x + x
  const top = content.y + y
  const common = boundsToRectangle({
    minX: Math.max(content.x, left),
    minY: Math.max(content.y, top),
    maxX: Math.min(content.x + content.width, left + width),
    maxY: Math.min(content.y + content.height, top + height),
  })
  // If the two have no area in common, the whole content is shown instead of an empty page.
  return common.width > 0 && common.height > 0 ? common : content
}
