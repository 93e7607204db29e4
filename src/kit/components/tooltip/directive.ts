import type { Directive } from 'vue'
import { PressTip, type PressTipOptions } from './press-tip'

interface TooltipOptions extends PressTipOptions {
  /** Pixels along the element, and away from it. */
  offset?: [number, number]
  /** Keeps the tip open. */
  show?: boolean
}

const PRESS_TIME = 1000

/** A tip that goes when the finger lifts or moves. */
class BriefTip extends PressTip<TooltipOptions> {
  constructor(element: HTMLElement) {
    super(element)
    element.addEventListener('touchstart', this.onPress, { passive: true })
    for (const name of ['touchend', 'touchmove', 'touchcancel'] as const)
      element.addEventListener(name, this.onRelease, { passive: true })
  }

  update(value: TooltipOptions | string | undefined) {
    const options = typeof value === 'string' ? { content: value } : (value ?? {})
    const [skid, distance] = options.offset ?? [0, 12]
    const wasKept = this.options.show
    this.options = { ...options, skid, distance }
    if (options.show) this.open()
    else if (wasKept) this.close()
  }

  private onPress = () => this.wait(this.options.pressTime || PRESS_TIME, () => this.open())

  private onRelease = () => {
    if (!this.options.show) this.close()
  }
}

const tips = new WeakMap<HTMLElement, BriefTip>()

/** Shows the full text of something that may be cut off, on a long press or under the mouse. */
export const vTooltip: Directive<HTMLElement, TooltipOptions | string | undefined> = {
  mounted(element, { value }) {
    const tip = new BriefTip(element)
    tips.set(element, tip)
    tip.update(value)
  },
  updated: (element, { value }) => tips.get(element)?.update(value),
  unmounted: (element) => tips.get(element)?.dispose(),
}
