const SVG = 'http://www.w3.org/2000/svg'

/** A few references upon references make millions of elements. */
const MOST_COPIES = 100_000

/** What an element points at. */
export const getReference = (element: Element): string =>
  (element.getAttribute('href') ?? element.getAttribute('xlink:href') ?? '').trim()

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
      if (use.closest('defs')) continue
      const target = targets.get(getReference(use).slice(1))
      if (!target || use.closest(`[id="${CSS.escape(target.id)}"]`)) {
        use.remove()
        continue
      }
      copies += 1 + target.getElementsByTagName('*').length
      if (copies > MOST_COPIES) throw new Error('The drawing refers to itself too often')
      const place = document.createElementNS(SVG, 'g')
      place.setAttribute('transform', `translate(${use.x.baseVal.value} ${use.y.baseVal.value})`)
      place.append(target.cloneNode(true))
      // It keeps the looks and the transformation of the reference.
      const group = document.createElementNS(SVG, 'g')
      for (const { name, value } of Array.from(use.attributes)) {
        if (!/^(x|y|width|height|(xlink:)?href)$/.test(name)) group.setAttribute(name, value)
      }
      group.append(place)
      use.replaceWith(group)
      expand(place)
    }
  }
  expand(root)
}
