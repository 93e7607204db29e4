/*
 * Collects the elements of a job and writes each one as a record with either pixels or a path.
 * Running edit modes are ended and the elements are looked up, then each display is awaited,
 * serialised, measured and sent down the picture or the path branch. Pictures are drawn from
 * temporary copies that are destroyed once their pixels are read. Callbacks in the options can
 * convert pixels or paths, and their result then takes the place of the raw data.
 */
import { merge } from 'es-toolkit'
import { convertBounds, getMatrixRelativeTo, isTilted, type Bounds, type Rect } from '@/geometry'
import { canvas_debug } from '../../scene/config'
import type { Display } from '../../scene/display/display'
import { destroyInvalidDisplays } from '../../scene/display/groups'
import { DISPLAY_TYPE, type DisplayJSON } from '../../scene/display/types'
import { getDisplayPathString, type PathStringExportOptions } from '../../scene/export/outline'
import { getBitmapMaxSize } from '../../scene/image/convert'
import type { CanvasParts } from '../parts'
import { displaysBoundsIn } from '../transformer/oriented-rect'
import { copyDisplay } from './copy-display'
import { readDisplay } from './read-display'

/** One element of a job, as every machine extension receives it. Its box is that of the outline. */
export interface CanvasDataItem extends DisplayJSON {
  width: number
  height: number
  /** RGBA, colours not multiplied by their alpha. */
  imgData?: Uint8ClampedArray
  /**
   * Size of the picture in pixels, whereas width and height give the box in units of the viewport.
   */
  oWidth?: number
  oHeight?: number
  /** Result of `dataImageExport` or `dataPathExport`. */
  extraPath?: string
  /**
   * Set only when no dataPathExport is given; otherwise its result goes to extraPath.
   */
  path?: string
}

export interface CanvasDataOptions {
  imageData?: boolean
  path?: boolean
  /** Filled shapes go as paths. */
  vectorAsNoFill?: boolean
  /**
   * Adds the path to the picture of a filled shape; it has no effect on bitmaps, or when imageData
   * is off.
   */
  exportVectorPathWhenFill?: boolean
  excludeOutSide?: boolean
  outSideRange?: Partial<Rect>
  ids?: string[]
  excludeIds?: string[]
  excludeTypes?: readonly string[]
  clearSelected?: boolean
  autoEndEditMode?: boolean
  dataImageExport?(pixels: Uint8ClampedArray): string | Promise<string>
  dataPathExport?(path: string): string | Promise<string>
  pathOptions?: PathStringExportOptions
  vectorScaleNum?: number
}

const DEFAULTS = {
  imageData: true,
  path: true,
  vectorAsNoFill: false,
  exportVectorPathWhenFill: false,
  excludeOutSide: true,
  clearSelected: true,
  autoEndEditMode: true,
}

/** Pixels a millimetre, for small shapes and for large ones. */
const FINE = 30

const COARSE = 10

/**
 * Area of the box from which a shape counts as large: 100 by 100 already does, since the test asks
 * for less than this.
 */
const LARGE_AREA = 10_000

/** Hands out what a job is made of. */
export async function getCanvasData(canvas: CanvasParts, given: CanvasDataOptions = {}): Promise<CanvasDataItem[]> {
  // The defaults are copied because merge writes into its first argument.
  const options = merge({ ...DEFAULTS }, given)
  // Comes before the search, so that whatever finishing a tool changes on the page is part of the
  // result.
  if (options.autoEndEditMode) canvas.modes.finishCurMode()
  const { excludeOutSide, outSideRange, ids, excludeIds, excludeTypes = [] } = options
  const found = canvas.elements.find({ excludeOutSide, outSideRange, ids, excludeIds })
  if (options.clearSelected) canvas.transformer.clear()
  const items: CanvasDataItem[] = []
  // The items are written one after the other: pictures are large, and their order counts.
  for (const display of destroyInvalidDisplays(found))
    if (!excludeTypes.includes(display.type)) items.push(await exportItem(canvas, display, options))
  if (canvas_debug.logGetCanvasData) console.log('[Canvas-getCanvasData]', items)
  return items
}

async function exportItem(canvas: CanvasParts, display: Display, options: CanvasDataOptions): Promise<CanvasDataItem> {
  // The size and pixels of a display are read below, so its loading has to be over first.
  await display.loaded
  const record = display.toJSON(canvas.viewport)
  const { minX: x, minY: y, maxX, maxY } = realBoundsOf(canvas, display)
  const real = { x, y, width: maxX - x, height: maxY - y }
  const isBitmap = display.type === DISPLAY_TYPE.BITMAP
  const isFilled = !isBitmap && !!record.isFill && !!display.enableFill
  // Bitmaps always go as pictures. A filled shape does too, unless vectorAsNoFill sends it down
  // the path branch with the unfilled ones. A raster element with imageData off gets neither
  // pixels nor a path.
  const isRaster = isBitmap || (isFilled && !options.vectorAsNoFill)
  const item = { ...record } as CanvasDataItem
  if (isRaster && options.imageData) {
    Object.assign(item, await readPicture(canvas, options, display, real))
    if (!isBitmap && options.exportVectorPathWhenFill) Object.assign(item, await readPath(canvas, options, display))
  }
  if (!isRaster && options.path) Object.assign(item, await readPath(canvas, options, display))
  // Assigned last, so the measured box replaces the x, y, width and height that came with the
  // record.
  return Object.assign(item, real)
}

function realBoundsOf(canvas: CanvasParts, display: Display): Bounds {
  return display.getRealBounds
    ? convertBounds(canvas.viewport, display.getRealBounds())
    : displaysBoundsIn(canvas.viewport, [display])
}

async function readPicture(canvas: CanvasParts, { dataImageExport }: CanvasDataOptions, display: Display, real: Rect) {
  const { width, height } = real
  let picture: ImageData
  if (display.type === DISPLAY_TYPE.BITMAP) {
    const copy = display.cloneWithoutCompress!(canvas.viewport)
    // The edges of a coarse picture that lies at an angle would become steps.
    const scale = isTilted(getMatrixRelativeTo(display, canvas.viewport))
      ? Math.max(1, (COARSE * display.width) / copy.width)
      : 1
    // A tilted bitmap is enlarged to at least COARSE pixels a unit but never shrunk by this
    // factor: 50 units wide with 200 pixels gives 10 * 50 / 200 = 2.5, while 1000 pixels would
    // give 0.5 and stays at 1.
    picture = readDisplay(canvas, copy, scale).imageData
    copy.destroy({ children: true })
  } else {
    const bitmapMaxSize = getBitmapMaxSize()
    const wanted = width * height < LARGE_AREA ? FINE : COARSE
    // A 20 by 20 shape has area 400 and is drawn at 30, so 600 by 600 pixels; a 200 by 100 one has
    // area 20,000 and is drawn at 10, so 2000 by 1000. A longer side that would exceed the bitmap
    // limit lowers the scale for both.
    const scale = Math.min(wanted, bitmapMaxSize / width, bitmapMaxSize / height)
    const copy = copyDisplay(canvas, display)
    picture = readDisplay(canvas, copy, scale).imageData
    copy.destroy({ children: true })
  }
  const size = { oWidth: picture.width, oHeight: picture.height }
  if (!dataImageExport) return { imgData: picture.data, ...size }
  return { ...size, extraPath: await dataImageExport(picture.data) }
}

async function readPath(canvas: CanvasParts, { dataPathExport, pathOptions }: CanvasDataOptions, display: Display) {
  const path = getDisplayPathString(display, canvas.viewport, pathOptions)
  return dataPathExport ? { extraPath: await dataPathExport(path) } : { path }
}
