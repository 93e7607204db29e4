import { SVG_NAMESPACE } from '../document'

/**
 * Names of the elements that become displays or tell about their looks. Any other is left out with all that it holds.
 */
const ELEMENTS = new Set(
  (
    'svg g a switch use symbol defs clipPath mask title path rect circle ellipse line polyline polygon image text ' +
    'tspan style linearGradient radialGradient stop'
  ).split(' '),
)

const PLAIN_ATTRIBUTES = new Set(
  (
    'id class viewBox preserveAspectRatio width height x y dx dy rotate rx ry cx cy r x1 y1 x2 y2 d points transform ' +
    'transform-origin font-family font-size font-weight font-style font-stretch letter-spacing word-spacing ' +
    'writing-mode text-orientation text-anchor textLength lengthAdjust dominant-baseline alignment-baseline baseline-shift ' +
    'fill-rule clip-rule display visibility overflow xml:space offset pathLength opacity fill-opacity stroke-opacity ' +
    'stroke-width stroke-dasharray stroke-dashoffset clipPathUnits maskContentUnits mask-type shape-rendering ' +
    'vector-effect text-decoration font-variant requiredExtensions systemLanguage'
  ).split(' '),
)

/** The attributes that may name a part of the drawing itself; elsewhere they would make the page fetch something. */
const REFERENCES = ['fill', 'stroke', 'color', 'stop-color', 'clip-path', 'mask']

const STYLE_PROPERTIES = [
  ...REFERENCES,
  'opacity',
  'fill-opacity',
  'stroke-opacity',
  'stroke-width',
  'stroke-dasharray',
  'stroke-dashoffset',
  'fill-rule',
  'clip-rule',
  'mask-type',
  'shape-rendering',
  'vector-effect',
  'display',
  'visibility',
  'overflow',
  'transform',
  'transform-box',
  'transform-origin',
  'x',
  'y',
  'rx',
  'ry',
  'cx',
  'cy',
  'r',
  'd',
  'font-family',
  'font-size',
  'font-weight',
  'font-style',
  'font-stretch',
  'font-variant',
  'text-decoration',
  'text-transform',
  'letter-spacing',
  'word-spacing',
  'white-space',
  'writing-mode',
  'text-orientation',
  'text-anchor',
  'dominant-baseline',
  'alignment-baseline',
  'baseline-shift',
]

const isOwnPart = (value: string): boolean =>
  /^\s*url\(\s*["']?#[^"'()\\]*["']?\s*\)\s*$/.test(value) || !/\\|image|src|url\(\s*["']?\s*[^#"'\s]/i.test(value)

/** Whether it leads to a part of the drawing, or to a picture that the drawing holds. */
export const isSafeReference = (value: string): boolean => /^\s*(#|data:(img|image)\/)/.test(value)

const isSafeValue = (name: string, value: string): boolean =>
  REFERENCES.includes(name) || isVariable(name) ? isOwnPart(value) : !/\\|url|image|src/i.test(value)

/** Variables are there for colours. */
const isVariable = (name: string): boolean => name.startsWith('--')

/** The harmless part of a declaration block; browsers have resolved every way of disguising an address by now. */
function cleanDeclarations(style: CSSStyleDeclaration): string {
  const kept = [...Array.from(style).filter(isVariable), ...STYLE_PROPERTIES].filter((name) => {
    const value = style.getPropertyValue(name)
    return value && isSafeValue(name, value)
  })
  const write = (name: string) =>
    `${name}: ${style.getPropertyValue(name)}${style.getPropertyPriority(name) && ' !important'}`
  return kept.map(write).join('; ')
}

function cleanRules(rules: CSSRuleList): string {
  return Array.from(rules, (rule) => {
    if (rule instanceof CSSStyleRule) {
      // The drawing is no document of its own any more.
      const selector = rule.selectorText.replaceAll(':root', ':not(svg *)')
      return `${selector} { ${cleanDeclarations(rule.style)} }`
    }
    const isUsed = rule instanceof CSSMediaRule && matchMedia(rule.conditionText).matches
    return isUsed ? cleanRules(rule.cssRules) : ''
  }).join('\n')
}

/** A sheet that belongs to no document loads nothing. */
function cleanStyleSheet(text: string): string {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(text)
  return cleanRules(sheet.cssRules)
}

function cleanAttributes(element: Element): void {
  const style = (element as SVGElement).style as CSSStyleDeclaration | undefined
  const declarations = style ? cleanDeclarations(style) : ''
  for (const { name, localName, value } of Array.from(element.attributes)) {
    const isSafe =
      PLAIN_ATTRIBUTES.has(name) ||
      // Style sheets may ask for them.
      name.startsWith('data-') ||
      (REFERENCES.includes(name) && isOwnPart(value)) ||
      (localName === 'href' && isSafeReference(value))
    if (!isSafe) element.removeAttribute(name)
  }
  if (declarations) element.setAttribute('style', declarations)
}

/** Takes everything out of a foreign drawing that could run, or load something. It must not be in the page yet. */
export function sanitizeSVG(element: Element): void {
  cleanAttributes(element)
  if (element.localName === 'style') element.textContent = cleanStyleSheet(element.textContent ?? '')
  for (const child of Array.from(element.children)) {
    if (child.namespaceURI === SVG_NAMESPACE && ELEMENTS.has(child.localName)) sanitizeSVG(child)
    else child.remove()
  }
}

/** Reads a drawing into a document of its own, where nothing runs or loads. Sloppy files are read as browsers do. */
export function parseSVG(text: string): SVGSVGElement {
  const { documentElement } = new DOMParser().parseFromString(text, 'image/svg+xml')
  const isDrawing = documentElement.namespaceURI === SVG_NAMESPACE && documentElement.localName === 'svg'
  const isBroken = !isDrawing || documentElement.querySelector('parsererror')
  const root = isBroken
    ? new DOMParser().parseFromString(text, 'text/html').querySelector('svg')
    : (documentElement as Element as SVGSVGElement)
  if (!root) throw new Error('This is no SVG drawing')
  return root
}
