import type { CanvasApplication } from '@/canvas/renderer'
import type { DisplayConfigManager } from './display-config'
import type { CanvasElements } from './elements'
import type { Highlight } from './highlight'
import type { CanvasHistory } from './history/history'
import type { ModeManager } from './modes'
import type { CanvasOptions } from './options'
import type { CanvasPage } from './page'
import type { CanvasPlugins } from './plugins/plugins'
import type { CanvasSelection } from './selection'
import type { RubberBand } from './rubber-band'
import type { CanvasTransformer } from './transformer/transformer'
import type { CanvasViewport } from './viewport/viewport'

/**
 * Parts of a canvas, in this order: each knows only those before it. Functions get the canvas as their first argument;
 * where they only ask, its type names the parts that they look at.
 */
export interface CanvasParts {
  readonly id: string
  readonly options: CanvasOptions
  /** The renderer with its clock. */
  readonly app: CanvasApplication
  readonly view: HTMLCanvasElement
  /** Attributes that new elements begin with. */
  readonly defaults: DisplayConfigManager
  readonly highlight: Highlight
  readonly viewport: CanvasViewport
  readonly elements: CanvasElements
  readonly transformer: CanvasTransformer
  readonly modes: ModeManager
  readonly plugins: CanvasPlugins
  readonly selection: CanvasSelection
  readonly page: CanvasPage
  readonly history: CanvasHistory
  readonly rubberBand: RubberBand
  /** Tells whoever listens to the canvas. */
  emit(event: string, ...data: unknown[]): unknown
}
