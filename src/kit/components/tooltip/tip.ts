import { arrow, autoUpdate, computePosition, flip, offset, shift, type Placement } from '@floating-ui/dom'
import { nextZIndex } from '../../base'
import './tip.css'

export interface TipOptions {
  content: string
  placement?: string
  /** Pixels between the element and the tip, and along the element. */
  distance?: number
  skid?: number
  hasArrow?: boolean
  className?: string
  sameWidth?: boolean
  container?: Element
}

const WINDOW_MARGIN = 15
const ARROW_MARGIN = 18

/** Shows a text beside an element, and keeps it there. Returns the function that takes it away. */
export function showTip(anchor: Element, options: TipOptions): () => void {
  const tip = document.createElement('div')
  tip.className = `vrk-tip ${options.className ?? ''}`.trim()
  tip.setAttribute('role', 'tooltip')
  tip.textContent = options.content
  tip.style.zIndex = `${nextZIndex()}`
  if (options.sameWidth) tip.style.width = `${anchor.getBoundingClientRect().width}px`
  const pointer = document.createElement('i')
  if (options.hasArrow !== false) tip.append(pointer)
  ;(options.container ?? document.body).append(tip)

  const place = async () => {
    const { x, y, placement, middlewareData } = await computePosition(anchor, tip, {
      strategy: 'fixed',
      placement: (options.placement as Placement) || 'top',
      middleware: [
        offset({ mainAxis: options.distance ?? 12, crossAxis: options.skid ?? 0 }),
        flip({ padding: WINDOW_MARGIN }),
        shift({ padding: WINDOW_MARGIN }),
        arrow({ element: pointer, padding: ARROW_MARGIN }),
      ],
    })
    Object.assign(tip.style, { left: `${x}px`, top: `${y}px` })
    tip.dataset.side = placement.split('-')[0]
    const at = middlewareData.arrow
    Object.assign(pointer.style, { left: at?.x == null ? '' : `${at.x}px`, top: at?.y == null ? '' : `${at.y}px` })
  }
  const stop = autoUpdate(anchor, tip, place)
  return () => {
    stop()
    tip.remove()
  }
}
