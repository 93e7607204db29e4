import EventEmitter from 'eventemitter3'

interface CanvasConfig {
  /** Whether filled vector shapes show their fill. */
  enableFill: boolean
}

/** Settings shared by all canvases. */
export class GlobalCanvasConfig extends EventEmitter<{ ENABLE_FILL: [value: boolean] }> {
  private static readonly instance = new GlobalCanvasConfig()

  readonly config: CanvasConfig = { enableFill: true }

  static getInstance(): GlobalCanvasConfig {
    return GlobalCanvasConfig.instance
  }

  get enableFill(): boolean {
    return this.config.enableFill
  }

  set enableFill(value: boolean) {
    this.config.enableFill = value
    this.emit('ENABLE_FILL', value)
  }
}

/** Takes over values without telling the listeners. */
export function updateGlobalCanvasConfig(values: Partial<CanvasConfig>): void {
  Object.assign(GlobalCanvasConfig.getInstance().config, values)
}

/** Switches that a developer sets in the console: what is drawn for jobs and thumbnails, and what a job is made of. */
export const canvas_debug: { previewImage?: boolean; previewCanvasClip?: boolean; logGetCanvasData?: boolean } = {}
Object.assign(globalThis, { canvas_debug })
