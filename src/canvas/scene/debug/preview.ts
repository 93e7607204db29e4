/*
 * Turns graphics of several kinds into something a developer can look at in the browser. Input for
 * previewGraphics is first reduced to a title and one address that an image element can load, then
 * wrapped in a small HTML page with a blob address of its own. The path comparison opens no page:
 * it returns an outline and its boxes as one path string, with the numbers beside it. Live
 * elements go onto the current page instead, into a box that later calls share.
 */
import { getPathStringBounds, PathData, toRect, type AnyRect, type Matrix2D, type Rect } from '@/geometry'
import { imageDataToCanvas } from '../image/convert'
import { serializeSVGNode } from '../svg/document'

interface PreviewOptions {
  title?: string
  fileName?: string
  backgroundColor?: string
  autoOpen?: boolean
  logDownloadLink?: boolean
  logResult?: boolean
}

/**
 * The text must be escaped: a bare # as in the stroke colour #000 would end the data and begin a
 * fragment.
 */
const svgAddress = (text: string): string => `data:image/svg+xml,${encodeURIComponent(text)}`

/** An outline as a drawing of its own. */
function svgPathPreview(d: string, { viewPadding = 0, fitMode = '' } = {}): string {
  const { x, y, width, height } = getPathStringBounds(d)
  // Bounds of 0, 0, 10, 20 with a padding of 2 give -2, -2, 14, 24. The fit mode 'content' then
  // makes the drawing 14 by 24; any other lets it fill its frame.
  const viewBox = [x - viewPadding, y - viewPadding, width + 2 * viewPadding, height + 2 * viewPadding]
  const [shownWidth, shownHeight] = fitMode === 'content' ? viewBox.slice(2) : ['100%', '100%']
  const line = { d, fill: 'none', stroke: '#000', 'vector-effect': 'non-scaling-stroke' }
  const page = { xmlns: 'http://www.w3.org/2000/svg', version: '1.1', width: shownWidth, height: shownHeight }
  return serializeSVGNode({
    tag: 'svg',
    attrs: { ...page, viewBox: viewBox.join(' ') },
    children: [{ tag: 'path', attrs: line }],
  })
}

/**
 * Among strings, markup is the fallback: what has neither address prefix nor a capital M at its
 * very start is taken as SVG source. Values of unknown kinds throw.
 */
function describeGraphics(graphics: unknown): [title: string, address: string] {
  if (typeof graphics === 'string') {
    if (graphics.startsWith('data:image/')) return ['DataURL', graphics]
    if (graphics.startsWith('blob:')) return ['BlobURL', graphics]
    return graphics.startsWith('M') ? ['SVG Path', svgAddress(svgPathPreview(graphics))] : ['SVG', svgAddress(graphics)]
  }
  if (graphics instanceof HTMLCanvasElement) return ['Canvas', graphics.toDataURL()]
  if (graphics instanceof HTMLImageElement) return ['Img', graphics.src]
  if (graphics instanceof ImageData) return ['ImageData', imageDataToCanvas(graphics).toDataURL()]
  throw new Error('Invalid graphics type')
}

/** Puts a picture on a page of its own, whose address the console shows. Drawings may hold scripts: there they rest. */
function previewPage(address: string, options: PreviewOptions): string {
  const { title = '', fileName = `preview_${Date.now()}`, backgroundColor = 'rgb(255, 255, 255)' } = options
  // Built as a detached document, so that outerHTML escapes the texts: a < in the title stays a
  // character.
  const page = document.implementation.createHTMLDocument(title)
  page.body.style.cssText = `text-align: center; background: ${backgroundColor}`
  const heading = page.createElement('h1')
  heading.textContent = title
  const link = Object.assign(page.createElement('a'), { href: address, download: fileName, textContent: 'Download' })
  const image = Object.assign(page.createElement('img'), { src: address })
  image.style.cssText = 'display: block; margin: 1em auto; max-width: 100%; max-height: 80vh; background: #eee'
  page.body.append(heading, link, image)
  const preview = URL.createObjectURL(new Blob([page.documentElement.outerHTML], { type: 'text/html' }))
  console.group(`[ PreviewGraphics ] ${title}`)
  console.log('Preview Link: %o', preview)
  if (options.logDownloadLink) console.log('Download Link: %o', address)
  if (options.logResult) console.log('result:', { title, preview, download: address })
  console.groupEnd()
  if (options.autoOpen) window.open(preview)
  return preview
}

/** Shows a developer an address, an outline, a drawing, a canvas, an image or pixels. */
export function previewGraphics(graphics: unknown, options: PreviewOptions = {}): { title: string; preview: string } {
  const [kind, address] = describeGraphics(graphics)
  const title = options.title ?? kind
  return { title, preview: previewPage(address, { ...options, title }) }
}

/** An outline together with boxes that ought to be its own. */
export function comparePathBounds(
  d: string,
  options: { matrix?: Matrix2D; showBounds?: boolean; compareBounds?: AnyRect | AnyRect[] } = {},
): { pathString: string; bounds: Rect; [comparison: `bounds_C${number}`]: Rect } {
  const path = new PathData().addString(d)
  if (options.matrix) path.transform(options.matrix)
  // Measured after the matrix and before the boxes are added: they join the same path and would
  // widen its bounds.
  const bounds = getPathStringBounds(path, { isTight: true })
  // Nothing given becomes [], one box becomes [box], and a list stays as it is.
  const others = [options.compareBounds ?? []].flat().map(toRect)
  for (const { x, y, width, height } of options.showBounds ? [bounds, ...others] : others)
    path.rect(x, y, width, height)
  const named = Object.fromEntries(others.map((box, i) => [`bounds_C${i}`, box]))
  return { pathString: path.toString(), bounds, ...named }
}

/**
 * Only !important lets this z-index win over the 2 in the box's inline style.
 */
const STYLE = `
  #preview { z-index: 99999 !important }
  #preview, #preview canvas { pointer-events: none }
  #preview canvas { max-width: 160px; max-height: 160px }`

/** Lays an element over the page's upper edge. */
export function appendDebugPreview(element: HTMLElement): void {
  let box = document.getElementById('preview')
  // The style sheet comes with the box, so both are added once; later elements line up behind the
  // earlier ones.
  if (!box) {
    box = Object.assign(document.createElement('div'), { id: 'preview' })
    box.style.cssText = 'position: absolute; top: 0; z-index: 2'
    document.body.prepend(box)
    document.head.append(Object.assign(document.createElement('style'), { id: 'preview-style', textContent: STYLE }))
  }
  box.append(element)
}
