import { readPaint } from './looks'
import { isSafeReference } from './sanitize'
import { getReference } from './use'

function isLinked(element: Element): boolean {
  const reference = getReference(element)
  return !!reference && !isSafeReference(reference)
}

/** Kinds of things in a drawing that can't be taken in, by the names that the notice has for them. */
export function findLeftOut(svg: SVGSVGElement): string[] {
  const used = new Set(Array.from(svg.outerHTML.matchAll(/url\((?:&quot;|["'\s])*#([^"'&)]+)/g), ([, id]) => id))
  const has = (selector: string, counts: (element: Element) => unknown) =>
    Array.from(svg.querySelectorAll(selector)).some(counts)
  const hasText = ({ textContent }: Element) => textContent?.trim()
  const isUsed = ({ id }: Element) => used.has(id)
  const kinds = {
    text_on_path: has('textPath', hasText),
    // Within a choice there is another form of the same text.
    texts: has('foreignObject, flowRoot', (element) => hasText(element) && !element.closest('switch')),
    patterns: has('pattern', isUsed),
    arrowheads: has('marker', isUsed),
    linked_pictures: has('image, use', isLinked),
  }
  return Object.entries(kinds).flatMap(([kind, isThere]) => (isThere ? [kind] : []))
}

/** Looks of a mounted drawing's letters that get lost, by the same names. */
export function findLostTextLooks(svg: SVGSVGElement): string[] {
  const texts = Array.from(svg.querySelectorAll('text, tspan')).filter((text) => text.textContent?.trim())
  const isUnderlined = (element: Element | null): boolean =>
    !!element &&
    element !== svg &&
    (getComputedStyle(element).textDecorationLine !== 'none' || isUnderlined(element.parentElement))
  const kinds = {
    small_capitals: texts.some((text) => getComputedStyle(text).fontVariantCaps !== 'normal'),
    underlines: texts.some(isUnderlined),
  }
  return Object.entries(kinds).flatMap(([kind, isThere]) => (isThere ? [kind] : []))
}

const SHAPES = 'path, rect, circle, ellipse, line, polyline, polygon, text, image'

function isShown(element: Element): boolean {
  const css = getComputedStyle(element)
  const isDrawn = !element.closest('defs, symbol, clipPath, mask') && element.getClientRects().length > 0
  if (!isDrawn || css.visibility !== 'visible') return false
  const { line, area } = readPaint(css)
  return element.localName === 'image' ? !!getReference(element) : !!line || !!area
}

/** Parts of its sides by which a rectangle may miss the corners. */
const TOLERANCE = 0.01
const NEAR_ENDS = [TOLERANCE, 1 - TOLERANCE]

/** Whether a shape is a rectangle, whatever element it is written as. */
function isRectangle(shape: SVGGeometryElement, { x, y, width, height }: DOMRect): boolean {
  const around = 2 * (width + height)
  return (
    Math.abs(shape.getTotalLength() - around) < TOLERANCE * around &&
    NEAR_ENDS.every((right) =>
      NEAR_ENDS.every((down) => shape.isPointInFill(new DOMPoint(x + right * width, y + down * height))),
    )
  )
}

function readPage({ viewBox, width, height }: SVGSVGElement): DOMRect {
  const box = viewBox.baseVal
  return box?.width ? box : new DOMRect(0, 0, width.baseVal.value, height.baseVal.value)
}

/** Whether an element is an upright rectangle over the whole page, opaque white and without a line. */
function isWhitePage(element: Element, svg: SVGSVGElement): boolean {
  if (!(element instanceof SVGGeometryElement)) return false
  const css = getComputedStyle(element)
  const { line, area } = readPaint(css)
  if (line || area !== 'rgb(255, 255, 255)' || css.fillOpacity !== '1' || css.opacity !== '1') return false
  const box = element.getBBox()
  const page = readPage(svg)
  const toElement = element.getScreenCTM()!.inverse().multiply(svg.getScreenCTM()!)
  const isUpright = !toElement.b && !toElement.c
  const coversCorner = (right: number, down: number) => {
    const corner = new DOMPoint(page.x + right * page.width, page.y + down * page.height)
    const { x, y } = corner.matrixTransform(toElement)
    return x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height
  }
  const coversPage = NEAR_ENDS.every((right) => NEAR_ENDS.every((down) => coversCorner(right, down)))
  return isUpright && page.width > 0 && page.height > 0 && coversPage && isRectangle(element, box)
}

/**
 * Takes away the white page that programs draw below a plot or a diagram, some of them twice; not when it is all that
 * there is. Answers whether there was one.
 */
export function removeWhitePages(svg: SVGSVGElement): boolean {
  const pages: Element[] = []
  for (const element of svg.querySelectorAll(SHAPES)) {
    if (!isShown(element)) continue
    if (isWhitePage(element, svg)) {
      pages.push(element)
      continue
    }
    for (const page of pages) page.remove()
    return pages.length > 0
  }
  return false
}
