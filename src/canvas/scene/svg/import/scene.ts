import { chainMatrices, createMatrix, matrixOfTransform, translation, type FillRule, type Matrix2D } from '@/geometry'
import { BitmapDisplay } from '../../display/bitmap'
import { CircleDisplay } from '../../display/circle'
import { Display } from '../../display/display'
import { LineDisplay } from '../../display/line'
import { PathDisplay } from '../../display/path'
import { RectDisplay } from '../../display/rect'
import { toColorNumber, toHexColor } from '../../display/style'
import { parseSVGTextElement } from '../../text/svg-text'
import { LayerColorConverter } from '../layer-color'
import { getReference } from './use'

export interface SceneOptions {
  /** Gives the displays the layers of their colours. */
  parseColor: boolean
  /** The pictures of the drawing, loaded. */
  images: ReadonlyMap<Element, HTMLImageElement>
}

/** A line's colour counts, else that of the area; what has neither is not seen in the drawing. */
function applyPaint(display: Display, { stroke, fill }: CSSStyleDeclaration, parseColor: boolean): void {
  const color = stroke === 'none' ? fill : stroke
  // A picture has colours of its own.
  if (color === 'none' && !(display instanceof BitmapDisplay)) display.isValid = false
  if (!parseColor) return
  const layerColor = LayerColorConverter.convertToLayerColorHex(color)
  display.parseJSON({ layerColor, layerTag: layerColor, originColor: toHexColor(toColorNumber(color)) })
}

/** As the browser sees it, style sheets included. */
function readMatrix(element: SVGElement, { transform, transformBox, transformOrigin }: CSSStyleDeclaration): Matrix2D {
  if (transform === 'none') return createMatrix()
  const { a, b, c, d, e, f } = new DOMMatrix(transform)
  const [left = 0, top = 0] = transformOrigin.split(' ').map(parseFloat)
  // The origin is counted from the element's own corner, or from that of the drawing.
  const box = transformBox === 'view-box' ? { x: 0, y: 0 } : (element as SVGGraphicsElement).getBBox()
  const [x, y] = [box.x + left, box.y + top]
  return chainMatrices(chainMatrices(translation(-x, -y), createMatrix(a, b, c, d, e, f)), translation(x, y))
}

/** An automatic radius is that of the other axis, and no corner is larger than half a side. */
function readRadii({ width, height, rx, ry }: SVGRectElement, css: CSSStyleDeclaration): [number, number] {
  const read = (text: string, { baseVal }: SVGAnimatedLength) => (text.endsWith('%') ? baseVal.value : parseFloat(text))
  const x = read(css.rx, rx)
  const y = read(css.ry, ry)
  const limit = (radius: number, { baseVal }: SVGAnimatedLength) => Math.min(radius || 0, baseVal.value / 2)
  return [limit(Number.isNaN(x) ? y : x, width), limit(Number.isNaN(y) ? x : y, height)]
}

function createRect(element: SVGRectElement, css: CSSStyleDeclaration): Display {
  const [rx, ry] = readRadii(element, css)
  if (rx === ry) {
    const rect = new RectDisplay()
    rect.embedRect(element, { r: rx })
    return rect
  }
  return new PathDisplay().embedRect(element, { rx, ry, fillRule: css.fillRule as FillRule })
}

function createShape(element: SVGElement, css: CSSStyleDeclaration, images: SceneOptions['images']) {
  const fillRule = css.fillRule as FillRule
  switch (element.localName) {
    case 'circle':
    case 'ellipse': {
      const circle = new CircleDisplay()
      if (element.localName === 'circle') circle.embedCircle(element as SVGCircleElement)
      else circle.embedEllipse(element as SVGEllipseElement)
      return circle
    }
    case 'line': {
      const line = new LineDisplay()
      line.embedLine(element as SVGLineElement)
      return line
    }
    case 'polyline':
    case 'polygon': {
      const poly = element as SVGPolylineElement
      if (element.localName === 'polygon' || poly.points.length !== 2)
        return new PathDisplay().embedPoly(poly, fillRule)
      const line = new LineDisplay()
      line.embedPolyline(poly)
      return line
    }
    case 'rect':
      return createRect(element as SVGRectElement, css)
    case 'path':
      return new PathDisplay().embedPath(element as SVGPathElement, fillRule)
    case 'image': {
      const image = images.get(element)
      if (!image) return undefined
      const bitmap = new BitmapDisplay(image, { base64: getReference(element) })
      bitmap.embedImage(element as SVGImageElement)
      return bitmap
    }
    default:
      return undefined
  }
}

const CONTAINERS = ['svg', 'g', 'a', 'switch']

/** The displays of an element of a mounted drawing, with those of all elements within. */
export function createSVGScene(element: SVGElement, options: SceneOptions): Display | undefined {
  const css = getComputedStyle(element)
  // Layers that are switched off in the drawing are not to be burnt.
  if (css.display === 'none') return undefined
  const display = createElementDisplay(element, css, options)
  // The outermost element's own place is that of the drawing in a page.
  if (display && element.localName !== 'svg') {
    display.setFromMatrix(chainMatrices(matrixOfTransform(display), readMatrix(element, css)))
  }
  return display
}

function createElementDisplay(element: SVGElement, css: CSSStyleDeclaration, options: SceneOptions) {
  const paint = (display: Display, style: CSSStyleDeclaration) => applyPaint(display, style, options.parseColor)
  if (!CONTAINERS.includes(element.localName)) {
    // A container that is not visible may hold something that is.
    if (css.visibility !== 'visible') return undefined
    if (element.localName === 'text') return parseSVGTextElement(element as SVGTextElement, new Display(), paint)
    const shape = createShape(element, css, options.images)
    if (shape) paint(shape, css)
    return shape
  }
  const group = new Display()
  for (const child of element.children) {
    const display = createSVGScene(child as SVGElement, options)
    if (display) group.addChild(display)
  }
  return group
}
