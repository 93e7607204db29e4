import type { Container } from 'pixi.js'
import type { CanvasPointerEvent } from '@/canvas/renderer'
import type { DisplayType } from '../../scene/display/types'
import type { CanvasTransformer } from '../transformer/canvas-transformer'
import type { CanvasViewport } from '../viewport/viewport'
import type { GroupMap } from '../z-order'

export const CANVAS_PLUGIN_TYPE = 'canvas-plugin'

export const CANVAS_MESSAGE = {
  MESSAGE_TO_MAIN: 'MESSAGE_TO_MAIN',
  MESSAGE_TO_PLUGIN: 'MESSAGE_TO_PLUGIN',
  MESSAGE_TO_MANAGER: 'MESSAGE_TO_MANAGER',
} as const

/** What the guide lines are told; machine extensions send these texts. */
export const GUIDE_LINE_MESSAGE = {
  ADD_EXTRA_COMPARE_TARGET: 'ADD_EXTRA_COMPARE_TARGET',
  REMOVE_EXTRA_COMPARE_TARGET: 'REMOVE_EXTRA_COMPARE_TARGET',
  TOGGLE_MODEL: 'TOGGLE_MODEL',
  UPDATE_ELEMENTS: 'UPDATE_ELEMENTS',
  CLEAR_LINE: 'CLEAR_LINE',
} as const

export interface BusMessage {
  eventName: string
  data?: any
  /** Who gets the answer: all plugins, or those named. */
  source?: string | string[]
  result?: unknown
  element?: unknown
}

export type PluginDisplayFactory = (type: DisplayType, options?: Record<string, any>) => Container | undefined

type PointerHook = (event: CanvasPointerEvent, viewport: CanvasViewport) => void

/** What may take part in a canvas; all but the name is optional. */
export interface CanvasPlugin {
  readonly name: string
  readonly type?: string
  on?(event: string, listener: (...args: any[]) => void): unknown
  off?(event: string, listener: (...args: any[]) => void): unknown
  emit?(event: string, ...args: any[]): unknown
  /** Lies over the canvas and doesn't move with it. */
  getDisplayObject?(): Container | undefined
  init?(viewport: CanvasViewport, transformer: CanvasTransformer): void
  initStageDisplay?(create: PluginDisplayFactory): Container | undefined
  initViewportDisplay?(
    create: PluginDisplayFactory,
  ): Container | { display: Container; targetContainer: string } | undefined
  destroy?(options?: object): void
  resize?(width: number, height: number): void
  setGroupSelection?(tags: string[], groupMap: GroupMap): void
  onMessage?(message: BusMessage): void
  updateConfig?(options: any): void

  onViewportMove?(viewport: CanvasViewport): void
  onViewportScale?(viewport: CanvasViewport): void
  onViewportScaleEnd?(viewport: CanvasViewport): void
  onViewportPointerDown?: PointerHook
  onViewportPointerMove?: PointerHook
  onViewportPointerUp?: PointerHook
  onViewportPointerupoutside?: PointerHook
  onViewportPointerCancel?: PointerHook
  onViewportDoubleClick?: PointerHook
  onTransformerSelect?(transformer: CanvasTransformer): void
  onTransformerChange?(transformer: CanvasTransformer): void
  onTransformerCommit?(transformer: CanvasTransformer): void
  onTransformerPointerDown?(event: CanvasPointerEvent): void
  onTransformerPointerMove?(event: CanvasPointerEvent): void
  onTransformerPointerUp?(event: CanvasPointerEvent): void
}

export type PluginHook = Extract<keyof CanvasPlugin, `on${string}` | 'resize' | 'setGroupSelection'>
