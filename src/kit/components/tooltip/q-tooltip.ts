import type { Directive } from 'vue'
import { PressTip, type PressTipOptions } from './press-tip'

interface QTooltipOptions extends Omit<PressTipOptions, 'container' | 'className' | 'hasArrow'> {
  /** Milliseconds before showing and before hiding. */
  delay?: number
  arrow?: boolean
  extCls?: string
  /** The page body when absent, the element's parent for "parent". */
  boundary?: 'parent' | Element
}

const PRESS_TIME = 500

/**
 * A tip that stays after the finger lifts, until the next touch. The element hears of the press by the event
 * "longpress".
 */
class StayingTip extends PressTip<PressTipOptions & QTooltipOptions> {
  private isPressed = false
  private lastTarget?: EventTarget | null

  update(value: QTooltipOptions | string | undefined) {
    const options: QTooltipOptions = typeof value === 'string' ? { content: value } : (value ?? {})
    const { boundary, arrow, extCls } = options
    const container = boundary === 'parent' ? this.element.parentElement : boundary
    this.options = { ...options, container, hasArrow: arrow, className: extCls }
  }

  onTouchStart({ target }: Event) {
    this.setPressed(false)
    this.wait(this.options.pressTime || PRESS_TIME, () => {
      if (!this.isOpen && this.element.contains(target as Node)) {
        this.wait(this.options.delay ?? 0, () => {
          this.open()
          this.setPressed(true)
        })
      } else if (this.isOpen && target !== this.lastTarget) {
        this.lastTarget = target
        this.close()
      }
    })
  }

  onTouchEnd() {
    this.stopWaiting()
    if (this.isPressed) this.setPressed(false)
    else this.wait(this.options.delay ?? 0, () => this.close())
  }

  private setPressed(isPressed: boolean) {
    this.isPressed = isPressed
    this.element.dispatchEvent(new CustomEvent('longpress', { detail: isPressed }))
  }
}

const tips = new Map<HTMLElement, StayingTip>()
const onTouchStart = (event: Event) => tips.forEach((tip) => tip.onTouchStart(event))
const onTouchEnd = () => tips.forEach((tip) => tip.onTouchEnd())

/** Shows the name of an icon button on a long press or under the mouse. */
export const vQTooltip: Directive<HTMLElement, QTooltipOptions | string | undefined> = {
  beforeMount(element, { value }) {
    if (!tips.size) {
      document.addEventListener('touchstart', onTouchStart, { passive: true })
      document.addEventListener('touchend', onTouchEnd)
      document.addEventListener('touchcancel', onTouchEnd)
    }
    const tip = new StayingTip(element)
    tip.update(value)
    tips.set(element, tip)
  },
  updated: (element, { value }) => tips.get(element)?.update(value),
  unmounted(element) {
    tips.get(element)?.dispose()
    tips.delete(element)
    if (tips.size) return
    document.removeEventListener('touchstart', onTouchStart)
    document.removeEventListener('touchend', onTouchEnd)
    document.removeEventListener('touchcancel', onTouchEnd)
  },
}
