import { fileHelper } from '@/app/files/file-helper'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { loadImg } from '@/canvas/scene/image/load'

const MM_PER_INCH = 25.4
/** Of pictures that don't tell their density: pixels an inch. */
const DEFAULT_DENSITY = 96

/** What was read of a file, in the form that the canvas's loader of that name takes. Sizes in millimetres. */
export interface Resource {
  name: string
  data: { source: unknown; width?: number; height?: number }
}

/** After the last dot; names that only begin with one have none. */
export function getFileExtension(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot + 1) : ''
}

const nameOf = (file: File | string) => (typeof file === 'string' ? file.split(/[?#]/)[0] : file.name)

async function pathOf(file: File | string): Promise<string> {
  if (typeof file === 'string') return file
  if ('path' in file && file.path) return String(file.path)
  return (await fileHelper.saveFileWithFetch('temporary', `/import/${Date.now()}-${file.name}`, file)).filePath
}

/** The host makes any picture fit for the page, and knows its density. */
async function imageSizeFromDensity(file: File | string): Promise<Resource['data']> {
  try {
    const optimized = (await DeApi.imageOptimize(await pathOf(file))) as any
    const { path, width, height, density = DEFAULT_DENSITY } = optimized
    const blob = await fileHelper.read2Blob(path)
    const scale = MM_PER_INCH / density
    return { source: await loadImg(URL.createObjectURL(blob)), width: width * scale, height: height * scale }
  } catch (error) {
    appLogger.warn('the host did not prepare the picture', error)
    const source = await loadImg(typeof file === 'string' ? file : URL.createObjectURL(file))
    const scale = MM_PER_INCH / DEFAULT_DENSITY
    return { source, width: source.naturalWidth * scale, height: source.naturalHeight * scale }
  }
}

async function readText(file: File | string): Promise<string> {
  if (typeof file !== 'string') return file.text()
  if (/^(https?|data|blob):/.test(file)) return (await fetch(file)).text()
  return fileHelper.read2Str(file)
}

/** A construction drawing as an SVG document in millimetres, its contours closed. */
async function readDrawing(text: string): Promise<string> {
  const { isParseDxfPrecise, parseDxfData } = services.settingManager
  const { DxfHelper, toMillimetres } = await import('@/workers/dxf/dxf-helper')
  const helper = new DxfHelper({ wasmKit: DeApi.wasmKit, fileHelper })
  try {
    const options = { parser: isParseDxfPrecise.value ? 'new' : 'old', precision: parseDxfData.value } as const
    return toMillimetres(await helper.preprocess({ text, options }))
  } finally {
    helper.destroy()
  }
}

/** Reads a picture or a drawing by its kind. */
export async function loadResource(file: File | HTMLImageElement | string): Promise<Resource> {
  if (file instanceof HTMLImageElement)
    return { name: 'bitmap', data: { source: file, width: file.width, height: file.height } }
  if (typeof file === 'string' && file.startsWith('data:image/') && !file.startsWith('data:image/svg'))
    return { name: 'bitmap', data: await imageSizeFromDensity(await (await fetch(file)).blob().then(asFile)) }
  const kind = getFileExtension(nameOf(file)).toLowerCase()
  if (kind === 'svg' || nameOf(file).startsWith('data:image/svg'))
    return { name: 'svg', data: { source: await readText(file) } }
  if (kind === 'dxf') return { name: 'svg', data: { source: await readDrawing(await readText(file)) } }
  return { name: 'bitmap', data: await imageSizeFromDensity(file) }
}

const asFile = (blob: Blob): File =>
  new File([blob], `picture.${blob.type.split('/')[1] ?? 'png'}`, { type: blob.type })
