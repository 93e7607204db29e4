/*
 * Gathers the settings of a canvas into one type, with a section for each concern. Every section
 * is optional, so code that reads one has to cope with its absence.
 */
import type { CanvasApplicationOptions } from '@/canvas/renderer'
import type { CanvasDisplayConfig } from './display-config'
import type { TransformerOptions } from './transformer/options'
import type { ViewportOptions } from './viewport/viewport'

export interface CanvasOptions {
  appConfig?: CanvasApplicationOptions & { resizeTo?: HTMLElement }
  viewportConfig?: ViewportOptions
  transformerConfig?: TransformerOptions
  rubberBandConfig?: { fillColor: number; fillAlpha: number }
  /** Taps go to the nearest outline; otherwise to the smallest element whose area they meet. */
  hitAreaConfig?: { enabled?: boolean }
  cursorConfig?: { name: string; url: string; style: string }[]
  displayConfig?: CanvasDisplayConfig
  /**
   * Hooks are looked up by free-form names, and an entry may be undefined, so check before
   * calling.
   */
  vectorEditorConfig?: { enable?: boolean; lifeCycleConfig?: Record<string, ((...args: any[]) => void) | undefined> }
  shortcutKeyConfig?: { multiSelectKey?: string }
}
