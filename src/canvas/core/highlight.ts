import type { Point } from '@/geometry'
import type { Display } from '../scene/display/display'

/** Highlights what lies under the mouse. */
export class Highlight {
  /** Point of the world at which the pointer looked for an element last. */
  at: Point | undefined
  private displays: readonly Display[] = []

  constructor(private readonly onChange: (displays: readonly Display[]) => void) {}

  includes(display: Display): boolean {
    return this.displays.includes(display)
  }

  show(displays: readonly Display[]): void {
    this.clear()
    this.displays = displays
    for (const display of displays) display.highlightBound?.()
    this.onChange(displays)
  }

  clear(): void {
    if (!this.displays.length) return
    for (const display of this.displays) if (display.parent) display.reset?.()
    this.displays = []
    this.onChange([])
  }

  /** Runs an action while what is highlighted looks like all others. */
  hideDuring<Result>(action: () => Result): Result {
    const { displays } = this
    for (const display of displays) display.reset?.()
    try {
      return action()
    } finally {
      for (const display of displays) display.highlightBound?.()
    }
  }
}
