/*
 * Opens a tip once the mouse has rested on an element and closes it when the mouse leaves.
 * Subclasses add touch through the same wait, open and close. Options are read when the tip opens,
 * so changes made during the wait still count.
 */
import { showTip, type TipOptions } from './tip'

export interface PressTipOptions extends TipOptions {
  /** Milliseconds that a finger must stay. */
  pressTime?: number
  disabled?: boolean
  onShow?: () => void
  onHide?: () => void
}

const HOVER_TIME = 400

/** The tip of one element: it opens under a resting mouse; fingers are the matter of the classes below. */
export class PressTip<Options extends PressTipOptions = PressTipOptions> {
  options = {} as Options
  /**
   * Set only while a tip is on the page, so it also serves as the open state.
   */
  private hide?: () => void
  private timer?: ReturnType<typeof setTimeout>

  constructor(protected readonly element: HTMLElement) {
    element.addEventListener('pointerenter', this.onEnter)
    element.addEventListener('pointerleave', this.onLeave)
  }

  get isOpen(): boolean {
    return !!this.hide
  }

  open(): void {
    if (this.options.disabled || !this.options.content) return
    // An open tip is replaced without onHide, so reopening refreshes its text.
    this.hide?.()
    this.hide = showTip(this.element, this.options)
    this.options.onShow?.()
  }

  close(): void {
    // Comes before the early return, so that a tip still waiting to open is called off too.
    this.stopWaiting()
    if (!this.hide) return
    this.hide()
    this.hide = undefined
    this.options.onHide?.()
  }

  dispose(): void {
    this.close()
  }

  protected wait(time: number, action: () => void): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(action, time)
  }

  protected stopWaiting(): void {
    clearTimeout(this.timer)
  }

  private onEnter = ({ pointerType }: PointerEvent) => {
    if (pointerType === 'mouse') this.wait(HOVER_TIME, () => this.open())
  }

  private onLeave = ({ pointerType }: PointerEvent) => {
    if (pointerType === 'mouse') this.close()
  }
}
