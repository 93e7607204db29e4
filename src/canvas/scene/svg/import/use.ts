import { SVG_NAMESPACE, XLINK_NAMESPACE } from '../document'

/** A few references upon references make millions of elements. */
const MOST_COPIES = 100_000

/** Address that an element points at. Older files have a namespace for that, under any name. */
export const getReference = (element: Element): string =>
  (element.getAttribute('href') ?? element.getAttributeNS(XLINK_NAMESPACE, 'href') ?? '').trim()

/** A symbol is a drawing within the drawing; the reference tells its place, and the size if it likes. */
function createSymbol(symbol: Element, use: SVGUseElement): Element {
  const drawing = document.createElementNS(SVG_NAMESPACE, 'svg')
  for (const { name, value } of Array.from(symbol.attributes)) drawing.setAttribute(name, value)
  for (const name of ['width', 'height']) {
    const size = use.getAttribute(name)
    if (size) drawing.setAttribute(name, size)
  }
  drawing.append(...Array.from(symbol.childNodes, (node) => node.cloneNode(true)))
  return drawing
}

/**
 * Puts a copy of the referenced element in place of each "use" of a mounted drawing: only there it inherits the colours
 * of its surroundings. References to an element around them are dropped.
 */
export function expandUses(root: SVGSVGElement): void {
  const targets = new Map<string, Element>()
  for (const element of root.querySelectorAll('[id]')) {
    if (!targets.has(element.id)) targets.set(element.id, element.cloneNode(true) as Element)
  }
  let copies = 0

  const expand = (parent: Element) => {
    for (const use of parent.querySelectorAll<SVGUseElement>('use')) {
      // What is only defined is copied when it is asked for.
      if (use.closest('defs, symbol') && !use.closest('clipPath, mask')) continue
      const target = targets.get(getReference(use).slice(1))
      if (!target || use.closest(`[id="${CSS.escape(target.id)}"]`)) {
        use.remove()
        continue
      }
      copies += 1 + target.getElementsByTagName('*').length
      if (copies > MOST_COPIES) throw new Error('The drawing refers to itself too often')
      const place = document.createElementNS(SVG_NAMESPACE, 'g')
      place.setAttribute('transform', `translate(${use.x.baseVal.value} ${use.y.baseVal.value})`)
      const isDrawing = target.localName === 'symbol' || target.localName === 'svg'
      place.append(isDrawing ? createSymbol(target, use) : target.cloneNode(true))
      // The group keeps the looks and the transformation of the reference.
      const group = document.createElementNS(SVG_NAMESPACE, 'g')
      for (const { name, localName, value } of Array.from(use.attributes)) {
        if (!/^(x|y|width|height|href)$/.test(localName)) group.setAttribute(name, value)
      }
      group.append(place)
      use.replaceWith(group)
      expand(place)
    }
  }
  expand(root)
}
