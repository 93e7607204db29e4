import { Container } from 'pixi.js'
import { readPixels, readPixelsLater } from '@/canvas/renderer'
import { fitSize, type Rect, type Size } from '@/geometry'
import { canvas_debug } from '../../scene/config'
import { appendDebugPreview } from '../../scene/debug/preview'
import type { Display } from '../../scene/display/display'
import { getBitmapMaxSize, imageDataToCanvas } from '../../scene/image/convert'
import type { CanvasParts } from '../parts'
import { byZOrder } from '../z-order'
import { copyDisplay } from './copy-display'

interface ShotOptions {
  /** Pixels a millimetre. */
  scaleNum?: number
  /** The size of the picture in pixels. */
  targetSize?: Size
  /** A colour for every line and area. */
  tintColor?: string
}

interface Shot {
  canvas: HTMLCanvasElement
  /** The size of what it shows, in millimetres. */
  width: number
  height: number
  oWidth: number
  oHeight: number
  x: number
  y: number
  toDataURL(type?: string, quality?: number): string
}

export interface PageShots {
  content: HTMLCanvasElement
  area: HTMLCanvasElement
  /** Pixels a millimetre of the work area. */
  scaleNum: number
}

const DEFAULT_SCALE = 10

type Asked = Pick<CanvasParts, 'app' | 'highlight' | 'viewport' | 'elements'>

function fitScale({ scaleNum = DEFAULT_SCALE, targetSize }: ShotOptions, { width, height }: Size): number {
  const bitmapMaxSize = getBitmapMaxSize()
  const wanted = targetSize ? Math.ceil(fitSize({ width, height }, targetSize).width / width) : scaleNum
  return Math.min(wanted || scaleNum, bitmapMaxSize / width, bitmapMaxSize / height)
}

/** Copies are drawn: hidden, hovered and selected displays look like all others. */
export function getDisplaysShot(
  canvas: Asked,
  displays: readonly Display[],
  options: ShotOptions = {},
): Shot | undefined {
  if (!displays.length) return undefined
  const bounds = canvas.viewport.boundsInWorld([...displays])
  const scale = fitScale(options, bounds)
  const group = new Container()
  for (const display of [...displays].sort(byZOrder)) {
    const copy = copyDisplay(canvas, display)
    if (options.tintColor) copy.parseJSON({ layerColor: options.tintColor })
    group.addChild(copy)
  }
  const picture = imageDataToCanvas(readPixels(canvas.app.renderer, group, { region: bounds, resolution: scale }))
  group.destroy({ children: true })
  if (canvas_debug.previewImage) appendDebugPreview(picture)
  return {
    canvas: picture,
    ...bounds,
    oWidth: picture.width,
    oHeight: picture.height,
    toDataURL: (type, quality) => picture.toDataURL(type, quality),
  }
}

/** The page as it is seen at this moment, drawn once: the work area, and all that lies on the page or beside it. */
export async function getPageShots(canvas: Asked, scaleNum: number): Promise<PageShots> {
  const { worldWidth, worldHeight } = canvas.viewport
  const place = { x: 0, y: 0, width: worldWidth, height: worldHeight }
  const box = canvas.viewport.boundsInWorld(canvas.elements.find())
  const scale = fitScale({ scaleNum }, box)
  const drawings = [drawPage(canvas, box, scale)]
  // Something far away would make the work area small.
  if (scale < scaleNum) drawings.push(drawPage(canvas, place, fitScale({ scaleNum }, place)))
  const [content, drawnArea] = await Promise.all(drawings)
  if (drawnArea) return { content, area: drawnArea, scaleNum }
  const area = document.createElement('canvas')
  area.width = Math.round(worldWidth * scaleNum)
  area.height = Math.round(worldHeight * scaleNum)
  area.getContext('2d')?.drawImage(content, box.x * scaleNum, box.y * scaleNum)
  return { content, area, scaleNum }
}

async function drawPage(canvas: Asked, region: Rect, resolution: number): Promise<HTMLCanvasElement> {
  const { app, viewport, highlight } = canvas
  // What lies under the pointer looks like all others there.
  const read = () => readPixelsLater(app.renderer, viewport.displayLayer, { region, resolution })
  return imageDataToCanvas(await highlight.hideDuring(read))
}
