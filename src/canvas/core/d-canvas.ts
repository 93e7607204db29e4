/*
 * Creates the parts of the design canvas in a chain, where a part receives those made before it,
 * and then hangs the visible ones on the stage. Parts that report something get a shared emit
 * function and so speak through the canvas's own events. Pointer, relays and bus are given the
 * whole canvas and can be joined only when its fields are filled. The size of the page element is
 * followed last, and teardown takes the plugins before the application.
 */
import EventEmitter from 'eventemitter3'
import { Container } from 'pixi.js'
import { newId } from '@/common/ids'
import { askForFrame, CanvasApplication } from '@/canvas/renderer'
import { CANVAS_EVENT, EDIT_MODE, MODE_EVENT, MULTI_SELECT_KEY } from './constants'
import { DisplayConfigManager } from './display-config'
import { mergeGroups, nodesOf } from './element-tree'
import { CanvasElements } from './elements'
import { Highlight } from './highlight'
import { CanvasHistory } from './history/history'
import { tellGestures } from './input/gestures'
import { ModeManager } from './modes'
import type { CanvasOptions } from './options'
import { CanvasPage } from './page'
import type { CanvasParts } from './parts'
import { connectBus } from './plugins/bus'
import { CanvasPlugins, type Emit } from './plugins/plugins'
import { CanvasPointer } from './pointer/pointer'
import { relayChanges } from './relays'
import { CanvasSelection } from './selection'
import { RubberBand } from './rubber-band'
import { CanvasTransformer } from './transformer/transformer'
import { CanvasViewport } from './viewport/viewport'

const MAX_FRAMES = 30

/** The design canvas of a page. Here its parts are made and joined; who listens to the canvas hears of all of them. */
export class DCanvas extends EventEmitter<string> implements CanvasParts {
  readonly id = newId()
  readonly app: CanvasApplication
  readonly view: HTMLCanvasElement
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

  constructor(readonly options: CanvasOptions = {}) {
    super()
    const { hitAreaConfig, shortcutKeyConfig } = options
    // The option is looked up as a key of the table; a missing or unknown name leaves the shift
    // key.
    const multiKey = MULTI_SELECT_KEY[shortcutKeyConfig?.multiSelectKey as keyof typeof MULTI_SELECT_KEY] ?? 'shiftKey'
    // Parts get this function instead of the canvas, so they can send events but need no reference
    // to the emitter.
    const emit: Emit = (event, ...data) => this.emit(event, ...data)
    const app = createApplication(options)
    const { stage, renderer } = app
    this.app = app
    this.view = app.canvas
    this.defaults = new DisplayConfigManager(options.displayConfig)
    // The callback hands over the canvas itself, whose viewport, elements and selection are
    // assigned further down. It must therefore not run before the constructor is through.
    this.highlight = new Highlight((displays) =>
      emit(CANVAS_EVENT.DISPLAYS_HOVER_CHANGED, mergeGroups(this, nodesOf(displays))),
    )
    // From here the order is that of the arguments: moving a part above one that it takes would
    // pass undefined.
    this.viewport = new CanvasViewport(renderer.events, app.ticker, renderer.screen, options.viewportConfig)
    this.elements = new CanvasElements(this.viewport, !!hitAreaConfig?.enabled)
    this.transformer = new CanvasTransformer(this.viewport, this.elements, options.transformerConfig)
    this.modes = new ModeManager(this.viewport, this.transformer)
    this.plugins = new CanvasPlugins(stage, this.viewport, this.transformer, emit)
    this.selection = new CanvasSelection(
      this.viewport,
      this.elements,
      this.transformer,
      this.modes,
      this.plugins,
      multiKey,
    )
    this.page = new CanvasPage(this.viewport, this.elements, this.transformer, this.selection, this.defaults, emit)
    this.history = new CanvasHistory(this.viewport, this.elements, this.transformer, this.modes, this.page, emit)
    this.rubberBand = new RubberBand(options.rubberBandConfig)
    // Inside the viewport the rubber band follows pan and zoom; the transformer is a sibling of
    // the viewport and is drawn over it.
    this.viewport.addChild(this.rubberBand)
    stage.addChild(this.viewport, this.transformer)

    // Set before the listener below is registered, so this first mode asks for no frame by that
    // way.
    this.modes.curMode = EDIT_MODE.SELECT
    // Tools show themselves by the mode.
    this.modes.on(MODE_EVENT.CHANGE, () => askForFrame(stage))
    // The pointer is not kept in a field: it works through what it attaches to the canvas it is
    // given.
    new CanvasPointer(this)
    relayChanges(this)
    connectBus(this)
    // The first size is heard, too.
    const element = options.appConfig?.resizeTo
    if (element) app.followSize(element)
  }

  destroy(): void {
    // The last plugin goes first, and listeners are still attached meanwhile, so events sent by a
    // plugin on its way out are heard.
    for (const plugin of [...this.plugins.list].reverse()) plugin.destroy?.({ children: true, texture: true })
    this.removeAllListeners()
    this.app.destroy({ removeView: true }, { children: true, texture: true, textureSource: true })
  }
}

/**
 * Makes the application and prepares its renderer, before a part of the canvas exists. The element
 * to follow is dropped from the settings here, because the canvas follows it only after its
 * listeners are joined.
 */
function createApplication({ appConfig = {}, cursorConfig = [] }: CanvasOptions): CanvasApplication {
  const { resizeTo: _followedLater, ...config } = appConfig
  const app = new CanvasApplication({
    resolution: window.devicePixelRatio,
    antialias: true,
    autoStart: false,
    autoDensity: true,
    backgroundColor: 0xefefef,
    ...config,
    stage: new Container({ sortableChildren: true }),
  })
  const { events } = app.renderer
  app.ticker.maxFPS = MAX_FRAMES
  Object.assign(app.canvas.style, { width: '100%', height: '100%' })
  tellGestures(events.rootBoundary)
  // A style of "2 2, auto" for "pen.png" becomes "url(pen.png) 2 2, auto", found again under the
  // cursor's name.
  for (const { name, url, style } of cursorConfig) events.cursorStyles[name] = `url(${url}) ${style}`
  return app
}
