import { closeSync, openSync, readFileSync, readSync, writeFileSync, writeSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { Resvg } from '@resvg/resvg-js'
import { ditherPicture } from '@/workers/algorithms/dither'
import { GREY_SHARES, rgbaToGrey } from '@/workers/algorithms/grey'
import { makeFolder } from '../files/make-folder'
import { sharp } from '../files/sharp'
import { freeMemory } from './free-memory'
import type { GreyPicture } from './scan-frame'

/** Bytes that are in work at a time. */
const PIECE = 4 << 20
/** Bytes of drawn shapes that may wait for the collector. */
const MOST_WASTE = 16 << 20

/** Colour pixels become grey ones beside them; their transparency goes to a file of its own. */
export function rawToGrey(raw: string, alphaFile: string): string {
  const grey = `${raw}_grey`
  const files = [openSync(raw, 'r'), openSync(grey, 'w')]
  if (alphaFile) files.push(openSync(alphaFile, 'w'))
  const [source, greyOut, alphaOut] = files
  try {
    // A large picture has no room in memory at four bytes a pixel.
    const rgba = Buffer.allocUnsafe(PIECE)
    const alpha = new Uint8Array(PIECE / 4)
    for (let size = readPiece(source, rgba); size; size = readPiece(source, rgba)) {
      writeSync(greyOut, rgbaToGrey(rgba.subarray(0, size)))
      if (!alphaFile) continue
      for (let i = 0, p = 3; p < size; i++, p += 4) alpha[i] = rgba[p]
      writeSync(alphaOut, alpha, 0, size / 4)
    }
  } finally {
    files.forEach(closeSync)
  }
  return grey
}

/** Fills the buffer as far as the file goes. */
function readPiece(file: number, buffer: Buffer): number {
  let size = 0
  for (let read = -1; read && size < buffer.length; size += read)
    read = readSync(file, buffer, size, buffer.length - size, null)
  return size
}

export async function resizeGrey(path: string, width: number, height: number, toWidth: number, toHeight: number) {
  if (width === toWidth && height === toHeight) return path
  const pixels = await greyImage(readFileSync(path), width, height)
    .resize(toWidth, toHeight, { fit: 'fill', kernel: 'linear' })
    .raw()
    .toBuffer()
  writeFileSync(path, pixels)
  return path
}

export function ditherGrey(mode: string, path: string, width: number, threshold: number): string {
  const pixels = new Uint8ClampedArray(readFileSync(path))
  ditherPicture(pixels, width, mode, threshold)
  writeFileSync(path, pixels)
  return path
}

/** The job's picture: what cannot be seen stays unburnt whatever the steps before have put there. */
export async function greyToPng(path: string, width: number, height: number, alphaFile: string): Promise<string> {
  const pixels = readFileSync(path)
  if (alphaFile) {
    const alpha = readFileSync(alphaFile)
    for (let i = 0; i < pixels.length; i++) if (!alpha[i]) pixels[i] = 255
  }
  const png = `${path}.png`
  await greyImage(pixels, width, height).png({ compressionLevel: 3 }).toFile(png)
  return png
}

export async function rawToPng(output: string, raw: string, width: number, height: number): Promise<string> {
  // It may be the first file of its job.
  makeFolder(dirname(output))
  await sharp(readFileSync(raw), { raw: { width, height, channels: 4 } })
    .png({ compressionLevel: 3 })
    .toFile(output)
  return output
}

export interface PictureRequest {
  src: string
  dst: string
  width: number
  height: number
  mode?: string
  threshold?: number
}

/** Any picture file as the job's grey picture of the given size, dithered where a mode is named. */
export async function convertPicture({ src, dst, width, height, mode, threshold }: PictureRequest): Promise<void> {
  const pixels = await sharp(src, { limitInputPixels: false })
    .flatten({ background: '#fff' })
    .recomb([GREY_SHARES, GREY_SHARES, GREY_SHARES])
    .resize(width, height, { fit: 'fill', kernel: 'linear' })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  if (mode)
    ditherPicture(new Uint8ClampedArray(pixels.buffer, pixels.byteOffset, pixels.length), width, mode, threshold)
  await greyImage(pixels, width, height).png({ compressionLevel: 3 }).toFile(dst)
}

/** Draws each filled shape of the list black on white, without grey edges, which would burn at part power. */
export async function svgListToPng(list: string, folder: string): Promise<void> {
  const bodies = JSON.parse(readFileSync(list, 'utf8')) as Record<string, string>[]
  for (const body of bodies)
    for (const [name, svg] of Object.entries(body)) {
      if (/[\\/]|^\.\.?$/.test(name)) throw new Error('bad picture name')
      if (/<image\b/i.test(svg)) throw new Error('a filled shape holds no picture')
      const { pixels, width, height } = await drawShape(svg)
      await greyImage(pixels, width, height)
        .png({ compressionLevel: 3 })
        .toFile(join(folder, `${name}.png`))
    }
}

/** Bytes drawn since the collector last ran: after each of a thousand small shapes it would take most of the time. */
let waste = 0

/** Black (0) where the shape lies, else white. Drawn in strips: colours take four times the memory of the result. */
async function drawShape(svg: string): Promise<GreyPicture> {
  const [root = ''] = /<svg\b[^>]*>/.exec(svg) ?? []
  const numbers = (name: string) =>
    new RegExp(`\\s${name}="([^"]*)"`)
      .exec(root)?.[1]
      .split(/[\s,]+/)
      .map(Number) ?? []
  const [x, y, w, h] = numbers('viewBox')
  const [width] = numbers('width')
  const [height] = numbers('height')
  if (!(w > 0 && h > 0 && width >= 1 && height >= 1)) throw new Error('a filled shape has no size')
  const pixels = new Uint8Array(width * height)
  const step = Math.max(1, Math.floor(PIECE / 4 / width))
  for (let top = 0; top < height; top += step) {
    const rows = Math.min(step, height - top)
    const box = `${x} ${y + (h * top) / height} ${w} ${(h * rows) / height}`
    // The picture covers the shape's box to its edges, whatever the rounding of its pixels.
    const strip = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}" width="${width}" height="${rows}" preserveAspectRatio="none">`
    const { pixels: rgba } = new Resvg(svg.replace(root, strip), {
      background: '#fff',
      shapeRendering: 1,
      font: { loadSystemFonts: false },
    }).render()
    for (let i = top * width, p = 0; p < rgba.length; i++, p += 4) pixels[i] = rgba[p] < 128 ? 0 : 255
    waste += rgba.length
    if (waste < MOST_WASTE) continue
    // A strip's memory is given back between two turns of the event loop only.
    freeMemory()
    await nextTurn()
    waste = 0
  }
  return { pixels, width, height }
}

const greyImage = (pixels: Uint8Array, width: number, height: number) =>
  sharp(pixels, { raw: { width, height, channels: 1 }, limitInputPixels: false }).toColourspace('b-w')
