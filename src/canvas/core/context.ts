/*
 * Builds the Pixi application of a canvas and joins the viewport, the transformer and the selector
 * on one stage. The constructor creates them in the order in which they need one another, and
 * follows an element's size last, once the resize listener is in place. A new size runs from the
 * renderer through the viewport to the plugins and then to the context's own listeners. The
 * selection lives in the transformer and is read through from here, while groups, layers and
 * history are state held on this object. Teardown goes the other way: plugins first, renderer
 * last.
 */
import { reportFault } from '@/common/faults'
import EventEmitter from 'eventemitter3'
import { Container } from 'pixi.js'
import { newId } from '@/common/ids'
import { askForFrame, CanvasApplication, type CanvasApplicationOptions } from '@/canvas/renderer'
import type { Display } from '../scene/display/display'
import { getBitmapMaxSize } from '../scene/image/convert'
import { MODE_EVENT } from './constants'
import { DisplayConfigManager, type CanvasDisplayConfig } from './display-config'
import { tellGestures } from './input/gestures'
import type { HitAreaOptions } from './input/hit-areas'
import { OperationStack } from './history/operation-stack'
import type { OperationLogEntry } from './history/log'
import { ModeManager } from './modes'
import type { CanvasPlugin, PluginHook } from './plugins/plugin'
import { Selector } from './selector'
import { CanvasTransformer } from './transformer/canvas-transformer'
import type { TransformerOptions } from './transformer/options'
import { VIEWPORT_ALIGN, type ViewportAlign } from './viewport/placement'
import { CanvasViewport, type ViewportOptions } from './viewport/viewport'
import type { GroupMap, LayerMap } from './z-order'
import type { GridOptions } from './viewport/grid'

export interface CanvasOptions {
  appConfig?: CanvasApplicationOptions & { resizeTo?: HTMLElement }
  viewportConfig?: ViewportOptions
  transformerConfig?: TransformerOptions
  selectorConfig?: { fillColor: number; fillAlpha: number }
  hitAreaConfig?: Partial<HitAreaOptions>
  cursorConfig?: { name: string; url: string; style: string }[]
  imageProcessConfig?: unknown
  displayConfig?: CanvasDisplayConfig
  vectorEditorConfig?: { enable?: boolean; lifeCycleConfig?: Record<string, ((...args: any[]) => void) | undefined> }
  shortcutKeyConfig?: { multiSelectKey?: string }
}

/**
 * Upper limit for the ticker in frames per second: at 30, two ticks lie about 33 ms apart or more.
 */
const MAX_FRAMES = 30

/** One canvas: its renderer, the world with the page's displays, the selection, and the page's records. */
export class CanvasContext extends EventEmitter<string> {
  id = newId()
  readonly canvasOptions: CanvasOptions
  readonly app: CanvasApplication
  readonly viewport: CanvasViewport
  readonly transformer: CanvasTransformer
  readonly selector: Selector
  readonly modeManager = new ModeManager()
  readonly configManager = new DisplayConfigManager()
  readonly plugins: CanvasPlugin[] = []
  /** Pictures that belong to the stage and not to the world. */
  readonly stageBackground = new Container({ label: 'bgContainer', eventMode: 'none' })

  /** What is being drawn or edited. */
  curDisplayObject: any
  enableSelectElements = true
  isMultiSelectMode = false
  /** Groups that are selected as wholes. */
  selectedGroupTags: string[] = []
  groupMap: GroupMap = {}
  layerMap: LayerMap = {}
  /** Names that the user gave; they outlive their layers. */
  layerNamesRecord: Record<string, string> = {}
  zOrderImage: Record<string, number> = {}
  /** The group or display that was picked last. */
  lastSelectedKey = ''
  /** Whether removed displays were filled: undoing brings them back so. */
  readonly elementsFillMap = new Map<string, boolean>()
  protected stack = new OperationStack<OperationLogEntry>()
  protected scaleMode: ViewportAlign | undefined

  constructor(options: CanvasOptions = {}) {
    super()
    this.canvasOptions = options
    // The element to follow is taken out of the settings, so that the application is made without
    // it; it is followed at the end of this constructor.
    const { resizeTo, ...appConfig } = options.appConfig ?? {}
    const stage = new Container({ sortableChildren: true })
    // The caller's settings stand after the defaults and win over them. The stage comes last and
    // cannot be replaced, because the parts below are hung into exactly this container.
    this.app = new CanvasApplication({
      resolution: window.devicePixelRatio,
      antialias: true,
      autoStart: false,
      autoDensity: true,
      backgroundColor: 0xefefef,
      ...appConfig,
      stage,
    })
    const { renderer, ticker } = this.app
    Object.assign(this.view.style, { width: '100%', height: '100%' })
    ticker.maxFPS = MAX_FRAMES
    tellGestures(renderer.events.rootBoundary)
    const { width, height } = renderer.screen
    // The viewport starts with the size of this moment; later sizes reach it through
    // resizeViewport.
    const surroundings = { events: renderer.events, ticker, screenWidth: width, screenHeight: height }
    this.viewport = new CanvasViewport(surroundings, options.viewportConfig)
    this.transformer = new CanvasTransformer(this.viewport, options.transformerConfig)
    this.selector = new Selector(options.selectorConfig)
    // As a child of the viewport the selector takes part in its pan and zoom, unlike the
    // transformer, which stands beside the viewport on the stage.
    this.viewport.addChild(this.selector)
    // With equal zIndex the order of adding is the order of drawing: background below, then the
    // world, then the transformer over both.
    stage.addChild(this.stageBackground, this.viewport, this.transformer)
    // Name "pen", url "pen.png" and style "4 4, auto" give the CSS value "url(pen.png) 4 4, auto",
    // which a display then uses through cursor = "pen".
    for (const { name, url, style } of options.cursorConfig ?? [])
      renderer.events.cursorStyles[name] = `url(${url}) ${style}`
    this.configManager.imageProcessConfig = options.imageProcessConfig
    if (options.displayConfig) this.configManager.update(options.displayConfig)
    // Tools show themselves by the mode.
    this.modeManager.on(MODE_EVENT.CHANGE, () => askForFrame(stage))
    // This must be registered before the element is followed below, or a resize caused by that
    // would miss the viewport.
    renderer.on('resize', (w: number, h: number) => this.onRendererResize(w, h))
    if (resizeTo) this.resizeCanvasTo(resizeTo)
  }

  get view(): HTMLCanvasElement {
    return this.app.canvas
  }

  get contextInfo() {
    // Without a WebGL context there is no limit to ask for, and the texture size is given as -1.
    const { gl, context } = this.app.renderer
    return {
      version: context.webGLVersion,
      max_texture_size: gl?.getParameter(gl.MAX_TEXTURE_SIZE) ?? -1,
      bitmapMaxSize: getBitmapMaxSize(),
    }
  }

  get operationStack(): OperationStack<OperationLogEntry> {
    return this.stack
  }
  /**
   * Replaces the whole history at once; whoever kept the former stack in a variable goes on with
   * that one.
   */
  set operationStack(stack: OperationStack<OperationLogEntry>) {
    this.stack = stack
  }

  /**
   * Read from the transformer at each access and not cached, so that the two cannot fall out of
   * step.
   */
  get selected(): Display[] {
    return this.transformer.selected
  }

  /** Elements are met by their outlines and not by their boxes. */
  protected get usesPreciseAreas(): boolean {
    return !!this.canvasOptions.hitAreaConfig?.enabled
  }

  /** One plugin's fault must not stop the others, or the pointer. */
  protected callPlugins<H extends PluginHook>(hook: H, ...args: Parameters<NonNullable<CanvasPlugin[H]>>): void {
    // The loop runs over a copy, so a plugin may add or remove plugins from within its hook
    // without making the loop skip one.
    for (const plugin of [...this.plugins]) {
      try {
        ;(plugin[hook] as ((...args: unknown[]) => void) | undefined)?.apply(plugin, args)
      } catch (error) {
        reportFault(`The plugin ${plugin.name} failed in ${hook}`, error)
      }
    }
  }

  // Size

  private onRendererResize(width: number, height: number): void {
    // Passes the mode of the last resizeViewport call on, since leaving it out would reset it to
    // AUTO there. Before the first such call it is undefined and becomes AUTO anyway.
    this.resizeViewport({ width, height, scaleMode: this.scaleMode })
    this.callPlugins('resize', width, height)
    this.emit('resize', width, height)
  }

  resizeCanvasTo(element: HTMLElement): void {
    this.app.followSize(element)
  }

  resizeViewport(
    options: {
      width?: number
      height?: number
      viewportWidth?: number
      viewportHeight?: number
      gridOption?: Partial<GridOptions>
      scaleMode?: ViewportAlign
    } = {},
  ): void {
    const { screen } = this.app.renderer
    // What the caller leaves out keeps its present value, except the scale mode, which falls back
    // to AUTO and is remembered for later resizes of the renderer.
    const { width = screen.width, height = screen.height, scaleMode = VIEWPORT_ALIGN.AUTO } = options
    const { viewportWidth = this.viewport.worldWidth, viewportHeight = this.viewport.worldHeight } = options
    this.scaleMode = scaleMode
    this.viewport.resize(width, height, viewportWidth, viewportHeight, scaleMode, options.gridOption)
    // Comes after the resize, because the frame around the selection depends on where the viewport
    // now shows it.
    this.transformer.updateGroupBounds()
  }

  /** A panel took or gave space at one edge: what is seen keeps its size and its distance to the other edges. */
  handleCanvasResize({ canvasW, canvasH }: { canvasW?: number; canvasH?: number } = {}, side = 'left'): void {
    const { viewport } = this
    // Position, zoom and size are copied before the resize, which may change them; the steps below
    // need the old values.
    const { x, y, screenWidth, screenHeight, worldWidth, worldHeight, scaled } = viewport
    const width = canvasW || screenWidth
    const height = canvasH || screenHeight
    viewport.resize(width, height, worldWidth, worldHeight)
    // Puts the former zoom back, whatever the resize made of it; the position follows last, so
    // that nothing after it moves the world again.
    viewport.setZoom(scaled)
    const isNear = side === 'left' || side === 'top'
    // If a left panel takes 200 of 1000 pixels and x was 300, x becomes 300 + 800 - 1000 = 100,
    // and the distance to the right edge is kept. For a right or bottom panel the position stays
    // as it was.
    viewport.updatePosition(isNear ? x + width - screenWidth : x, isNear ? y + height - screenHeight : y)
  }

  // Frames

  start(): void {
    this.app.start()
  }

  /** Leaves the last state on the screen. */
  stop(): void {
    // Draws once more what changed since the last tick, because no further tick will do so.
    this.app.render()
    this.app.stop()
  }

  render(): void {
    this.app.render()
  }

  destroy(): void {
    // Plugins go in the reverse order of their arrival and while the application still exists, so
    // that they can take their own things off it. The copy keeps reverse() from turning the list
    // itself round.
    for (const plugin of [...this.plugins].reverse()) plugin.destroy?.({ children: true, texture: true })
    this.removeAllListeners()
    this.app.destroy({ removeView: true }, { children: true, texture: true, textureSource: true })
  }
}
