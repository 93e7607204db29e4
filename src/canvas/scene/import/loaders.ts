import { readAsDataUrl } from '@/common/data-url'
import { BitmapDisplay } from '../display/bitmap'
import type { ImageSource } from '../image/convert'
import { loadImg } from '../image/load'
import { loadSVGAsDisplays, type SVGImportOptions } from '../svg/import/load'

export interface BitmapResource {
  source: ImageSource | string
  /** The size on the work area. */
  width?: number
  height?: number
}

/** The pictures that are stored as they are: written anew they would take much time and more room. */
const IS_KEPT = /^(data:)?image\/(png|jpeg)\b/

/** The address under which a picture can be stored, if the file behind it can be had. */
async function readAddress({ src }: HTMLImageElement): Promise<string | undefined> {
  if (src.startsWith('data:')) return IS_KEPT.test(src) ? src : undefined
  if (!src.startsWith('blob:')) return undefined
  try {
    const file = await (await fetch(src)).blob()
    if (!IS_KEPT.test(file.type)) return undefined
    return await readAsDataUrl(file)
  } catch {
    // The address was given up: the picture itself is still there.
    return undefined
  }
}

async function loadBitmap({ source, width, height }: BitmapResource): Promise<{ root: BitmapDisplay }> {
  const image = typeof source === 'string' ? await loadImg(source) : source
  const base64 = image instanceof HTMLImageElement ? await readAddress(image) : undefined
  const root = new BitmapDisplay(image, { base64 })
  await root.loaded
  const ratio = root.width / root.height
  if (width || height) root.setSize(width || height! * ratio, height || width! / ratio)
  return { root }
}

async function loadSVG(options: SVGImportOptions) {
  const { result, lossFonts = [], ...about } = await loadSVGAsDisplays(options)
  return { root: result ?? undefined, lossFonts: [...lossFonts], ...about }
}

/** The loaders by the names under which canvases know them. */
export const RESOURCE_LOADERS = { bitmap: loadBitmap, svg: loadSVG }
