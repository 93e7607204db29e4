import { DEVICE_CANVAS_PLUGIN_TYPE, PROCESSING_MODE } from '@lathmere/common'
import { LOCATE_MODE, type Area, type Page, type Values } from '@lathmere/framework'
import { hasRedDot, type Tk, type TkInfo } from './info'
import type { Point, TkProcessSettings } from './process-settings'

export const MESH_SIZE = { MESH_SIZE_BIG: 0, MESH_SIZE_SMALL: 1 } as const

/** The part of each screen that prints, in millimetres. */
export const PRINTED_SIZE: Record<number, { width: number; height: number }> = {
  [MESH_SIZE.MESH_SIZE_BIG]: { width: 356.4, height: 272.1 },
  [MESH_SIZE.MESH_SIZE_SMALL]: { width: 254.8, height: 208.6 },
}

/** Where the screens' origins were found, by machine, head, positioning and screen; a key of storage and device info. */
export const ORIGINS = 'ORIGIN_CALIBRATION_DATA'

export function readOrigins(): Record<string, Point> | undefined {
  try {
    return JSON.parse(localStorage.getItem(ORIGINS) ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

export const frameFits = ({ x, y }: Point, size: { width: number; height: number }, area: Area): boolean =>
  x >= 0 && y >= 0 && x + size.width <= area.width && y + size.height <= area.height

const COLOR = 0x28be44
const CROSS = 'M6.5 14.5V20.5H14.5V14.5H20.5V6.5H14.5V0.5H6.5V6.5H0.5V14.5H6.5Z'
const CROSS_SIZE = 12

type CreateDisplay = (type: string, record?: object) => any

/** Draws the printed part of the screen on the canvas. */
export class ScreenPrintAreaPlugin {
  readonly name = PROCESSING_MODE.SCREEN_PRINT
  readonly type = DEVICE_CANVAS_PLUGIN_TYPE
  private container: any
  private frame: any
  private cross: any

  init(): void {}

  initViewportDisplay(create: CreateDisplay): unknown {
    this.container = create('RECT')
    this.frame = create('RECT')
    this.cross = create('PATH', { dPath: CROSS, isFill: true })
    this.cross.parseJSON({ lineColor: COLOR, fillColor: COLOR, isFill: true, width: CROSS_SIZE, height: CROSS_SIZE })
    this.cross.alpha = 0.3
    const { x, y, width, height } = this.cross.getLocalBounds()
    this.cross.pivot.set(x + width / 2, y + height / 2)
    this.container.addChild(this.frame, this.cross)
    return this.container
  }

  show({ x, y }: Point, { width, height }: { width: number; height: number }): void {
    this.frame.clear().lineStyle({ width: 1, color: COLOR, alignment: 0, native: true }).drawRect(x, y, width, height)
    this.cross.position.set(Math.round(x + width / 2), Math.round(y + height / 2))
  }

  /** The cross keeps its size on the screen. */
  onViewportScale({ scaled }: { scaled: number }): void {
    this.cross.scale.set(1 / scaled)
  }

  destroy(): void {
    this.container?.destroy({ children: true })
  }
}

const meshSizeOf = ({ meshSize = MESH_SIZE.MESH_SIZE_BIG }: Values): number => meshSize

/** Under which the origin of a screen is kept. */
export const originKey = ({ snCode, power, gMode }: TkInfo, form: Values): string =>
  [snCode, power, gMode, meshSizeOf(form)].join('')

/** From the point that was aimed at to the one that the beam reaches. */
export function reachedPoint(info: TkInfo, { powerMapOffset }: TkProcessSettings, { x, y }: Point): Point {
  const { gMode, power, redCrossOffsetX, redCrossOffsetY } = info
  if (gMode === LOCATE_MODE.LOW_LIGHT) return { x, y }
  const head = powerMapOffset[String(power)] ?? { x: 0, y: 0 }
  const cross = hasRedDot(info) ? { x: 0, y: 0 } : { x: redCrossOffsetX, y: redCrossOffsetY }
  return { x: x - head.x - cross.x, y: y - head.y - cross.y }
}

/** Shows the area where it was calibrated, or none. */
function showPrintArea({ info, host }: Tk, { form }: Page): void {
  const { canvas } = host.editor
  const { [ORIGINS]: origins } = info
  if (!canvas || !origins || !Object.keys(origins).length) return
  const origin = origins[originKey(info, form)]
  if (!origin) return canvas.unRegisterPluginByName(PROCESSING_MODE.SCREEN_PRINT)
  if (!canvas.hasPlugin(PROCESSING_MODE.SCREEN_PRINT)) canvas.registerPlugin(new ScreenPrintAreaPlugin() as never)
  const plugin = canvas.getPluginByName(PROCESSING_MODE.SCREEN_PRINT) as unknown as ScreenPrintAreaPlugin
  plugin.show(origin, PRINTED_SIZE[meshSizeOf(form)])
}

/** What the machines that hold a printing screen do besides the common. */
export const screenPrint = {
  connected(machine: Tk): void {
    const origins = readOrigins()
    if (origins) machine.update({ [ORIGINS]: origins })
  },
  pageChanged(machine: Tk, page: Page): void {
    if (page.mode === PROCESSING_MODE.SCREEN_PRINT) showPrintArea(machine, page)
    else machine.host.editor.canvas?.unRegisterPluginByName(PROCESSING_MODE.SCREEN_PRINT)
  },
}
