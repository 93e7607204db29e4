import { autoUpdate, computePosition, flip, offset, shift, type VirtualElement } from '@floating-ui/dom'

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

interface BesideOptions {
  /** Keeps the view left of this container, at the height of the anchor. */
  leftOf?: Element
  offsetY?: number
}

const GAP = 4
const MARGIN = 8

function toAnchor(anchor: Element | Box, leftOf?: Element): VirtualElement {
  return {
    contextElement: anchor instanceof Element ? anchor : undefined,
    getBoundingClientRect() {
      const { top, right, bottom, left } = anchor instanceof Element ? anchor.getBoundingClientRect() : anchor
      const start = leftOf ? leftOf.getBoundingClientRect().left : left
      return { x: start, y: top, left: start, top, right, bottom, width: right - start, height: bottom - top }
    },
  }
}

/** Keeps a view beside what is edited with it, wholly inside the window. Returns the function that ends this. */
export function placeBeside(view: HTMLElement, anchor: Element | Box, { leftOf, offsetY = 0 }: BesideOptions) {
  const place = toAnchor(anchor, leftOf)
  return autoUpdate(place, view, async () => {
    const { x, y } = await computePosition(place, view, {
      strategy: 'fixed',
      placement: leftOf ? 'left-start' : 'right-start',
      middleware: [
        offset({ mainAxis: GAP, crossAxis: offsetY }),
        flip({ padding: MARGIN, crossAxis: false }),
        shift({ padding: MARGIN, crossAxis: true }),
      ],
    })
    Object.assign(view.style, { left: `${x}px`, top: `${y}px` })
  })
}
