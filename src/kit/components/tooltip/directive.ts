import type { Directive } from 'vue'
import { showTip } from './tip'

export interface TooltipOptions {
  content?: string
  placement?: string
  /** Pixels along the element, and away from it. */
  offset?: [number, number]
  /** Keeps the tip open. */
  show?: boolean
  disabled?: boolean
  /** Milliseconds that a finger must stay. */
  pressTime?: number
}

const PRESS_TIME = 1000
const HOVER_TIME = 400

class Tooltip {
  private options: TooltipOptions = {}
  private hide?: () => void
  private timer?: ReturnType<typeof setTimeout>

  constructor(private readonly element: HTMLElement) {
    element.addEventListener('pointerdown', this.onPress)
    element.addEventListener('pointerenter', this.onEnter)
    for (const name of ['pointerup', 'pointermove', 'pointercancel', 'pointerleave'] as const)
      element.addEventListener(name, this.onMove)
  }

  update(value: TooltipOptions | string | undefined) {
    this.options = typeof value === 'string' ? { content: value } : (value ?? {})
    if (this.options.show) this.open()
    else if (!this.timer) this.close()
  }

  /** Lifting or moving the finger ends the tip; a mouse may move inside the element. */
  private onMove = (event: PointerEvent) => {
    if (event.type !== 'pointermove' || event.pointerType !== 'mouse') this.close()
  }

  private onPress = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') this.close()
    else this.openAfter(this.options.pressTime || PRESS_TIME)
  }

  private onEnter = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') this.openAfter(HOVER_TIME)
  }

  private openAfter(time: number) {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.open(), time)
  }

  private open() {
    const { content, placement, offset: [skid, distance] = [0, 12], disabled } = this.options
    this.hide?.()
    this.hide = content && !disabled ? showTip(this.element, { content, placement, skid, distance }) : undefined
  }

  close() {
    clearTimeout(this.timer)
    this.timer = undefined
    if (this.options.show && this.element.isConnected) return
    this.hide?.()
    this.hide = undefined
  }
}

const tooltips = new WeakMap<HTMLElement, Tooltip>()

/** Shows the full text of something that may be cut off, on a long press or under the mouse. */
export const vTooltip: Directive<HTMLElement, TooltipOptions | string | undefined> = {
  mounted(element, { value }) {
    const tooltip = new Tooltip(element)
    tooltips.set(element, tooltip)
    tooltip.update(value)
  },
  updated: (element, { value }) => tooltips.get(element)?.update(value),
  unmounted: (element) => tooltips.get(element)?.close(),
}
