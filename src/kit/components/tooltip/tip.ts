import { arrow, autoUpdate, computePosition, flip, offset, shift, type Placement } from '@floating-ui/dom'
import './tip.css'

interface TipPlace {
  placement?: string
  /** Pixels between the element and the tip, and along the element. */
  distance?: number
  skid?: number
}

export interface TipOptions extends TipPlace {
  content?: string
  hasArrow?: boolean
  className?: string
  sameWidth?: boolean
  container?: Element | null
}

const WINDOW_MARGIN = 15
const ARROW_MARGIN = 18

/** Keeps a tip beside an element, with its arrow (the tip's `i`) on it. Returns the function that ends this. */
export function placeTip(
  anchor: Element,
  tip: HTMLElement,
  { placement, distance = 12, skid = 0 }: TipPlace,
): () => void {
  const pointer = tip.querySelector<HTMLElement>(':scope > i')
  return autoUpdate(anchor, tip, async () => {
    const place = await computePosition(anchor, tip, {
      strategy: 'fixed',
      placement: (placement as Placement) || 'top',
      middleware: [
        offset({ mainAxis: distance, crossAxis: skid }),
        flip({ padding: WINDOW_MARGIN }),
        shift({ padding: WINDOW_MARGIN }),
        pointer && arrow({ element: pointer, padding: ARROW_MARGIN }),
      ],
    })
    Object.assign(tip.style, { left: `${place.x}px`, top: `${place.y}px` })
    tip.dataset.side = place.placement.split('-')[0]
    const { x, y } = place.middlewareData.arrow ?? {}
    if (pointer) Object.assign(pointer.style, { left: x == null ? '' : `${x}px`, top: y == null ? '' : `${y}px` })
  })
}

/** Shows a text beside an element. Returns the function that takes it away. */
export function showTip(anchor: Element, options: TipOptions): () => void {
  const tip = document.createElement('div')
  tip.className = `vrk-tip ${options.className ?? ''}`.trim()
  tip.setAttribute('role', 'tooltip')
  tip.textContent = options.content ?? ''
  if (options.sameWidth) tip.style.width = `${anchor.getBoundingClientRect().width}px`
  if (options.hasArrow !== false) tip.append(document.createElement('i'))
  ;(options.container ?? document.body).append(tip)
  const stop = placeTip(anchor, tip, options)
  return () => {
    stop()
    tip.remove()
  }
}
