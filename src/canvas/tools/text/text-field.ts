import type { Point } from '@/geometry'

export interface TextSelection {
  start: number
  end: number
  direction?: 'forward' | 'backward' | 'none'
}

interface TextFieldEvents {
  onInput(event: { isComposing: boolean }): void
  onSelect(): void
  onLeave(): void
  onUndo(): void
  onRedo(): void
}

/** Unseen, but not hidden: then it could not be written in. Smaller letters would make a phone zoom in. */
const STYLE = `position: fixed; top: 0; left: 0; width: 1px; height: 1.2em; margin: 0; border: 0; padding: 0;
  overflow: hidden; opacity: 0; resize: none; white-space: pre; font-size: 16px; pointer-events: none`

const UNDO_KEYS: Record<string, 'onUndo' | 'onRedo'> = { z: 'onUndo', Z: 'onRedo', y: 'onRedo' }

/** Takes what is typed, on whatever keyboard; it holds the text and the selection while they are edited. */
export class TextField {
  private readonly element = document.createElement('textarea')
  private isComposing = false

  constructor(private readonly events: TextFieldEvents) {
    const { element } = this
    element.style.cssText = STYLE
    element.tabIndex = -1
    element.spellcheck = false
    element.addEventListener('compositionend', () => {
      this.isComposing = false
    })
    element.addEventListener('input', (event) => {
      const { isComposing } = this
      this.isComposing = (event as InputEvent).isComposing
      events.onInput({ isComposing })
    })
    element.addEventListener('beforeinput', (event) => this.replaceUndo(event))
    element.addEventListener('keydown', (event) => this.onKey(event))
  }

  open(): void {
    document.body.append(this.element)
    document.addEventListener('selectionchange', this.events.onSelect)
    this.focus()
  }

  close(): void {
    document.removeEventListener('selectionchange', this.events.onSelect)
    this.element.remove()
  }

  focus(): void {
    this.element.focus({ preventScroll: true })
  }

  get text(): string {
    return this.element.value
  }
  set text(text: string) {
    if (text !== this.text) this.element.value = text
  }

  get selection(): Required<TextSelection> {
    const { selectionStart: start, selectionEnd: end, selectionDirection: direction } = this.element
    return { start, end, direction }
  }
  set selection({ start, end, direction = 'forward' }: TextSelection) {
    this.element.setSelectionRange(start, end, direction)
  }

  /** Answers what was there. */
  replaceSelection(text: string): string {
    const { start, end } = this.selection
    const removed = this.text.slice(start, end)
    this.element.setRangeText(text, start, end, 'end')
    return removed
  }

  /** The list of a Chinese or Japanese keyboard opens here, and a phone keeps the place in view. */
  moveTo({ x, y }: Point, align: string): void {
    this.element.style.transform = `translate(${x}px, ${y}px)`
    this.element.style.textAlign = align
  }

  /** The field's own steps know nothing of the canvas. */
  private replaceUndo(event: InputEvent): void {
    if (event.inputType !== 'historyUndo' && event.inputType !== 'historyRedo') return
    event.preventDefault()
    this.events[event.inputType === 'historyUndo' ? 'onUndo' : 'onRedo']()
  }

  private onKey(event: KeyboardEvent): void {
    // Escape also closes the list of a Chinese or Japanese keyboard.
    if (event.isComposing) return
    const step = event.ctrlKey || event.metaKey ? UNDO_KEYS[event.shiftKey ? event.key.toUpperCase() : event.key] : null
    if (!step && event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    if (step) this.events[step]()
    else this.events.onLeave()
  }
}
