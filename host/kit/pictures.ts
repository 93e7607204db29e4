import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Resvg } from '@resvg/resvg-js'
import sharp from 'sharp'
import { dither } from '@/workers/algorithms/dither'
import { rgbaToGrey } from '@/workers/algorithms/grey'

/** Colour pixels become grey ones beside them; their transparency goes to a file of its own. */
export function rawToGrey(raw: string, alphaFile: string): string {
  const rgba = readFileSync(raw)
  const grey = `${raw}_grey`
  writeFileSync(grey, rgbaToGrey(rgba))
  if (alphaFile) {
    const alpha = new Uint8Array(rgba.length >> 2)
    for (let i = 0, p = 3; i < alpha.length; i++, p += 4) alpha[i] = rgba[p]
    writeFileSync(alphaFile, alpha)
  }
  return grey
}

export async function resizeGrey(path: string, width: number, height: number, toWidth: number, toHeight: number) {
  if (width === toWidth && height === toHeight) return path
  const pixels = await greyImage(readFileSync(path), width, height)
    .resize(toWidth, toHeight, { fit: 'fill', kernel: 'linear' })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  writeFileSync(path, pixels)
  return path
}

export function ditherGrey(mode: string, path: string, width: number, threshold: number): string {
  const pixels = new Uint8ClampedArray(readFileSync(path))
  dither(pixels, width, mode, threshold)
  writeFileSync(path, pixels)
  return path
}

/** The job's picture: transparent places stay unburnt whatever the steps before have put there. */
export async function greyToPng(path: string, width: number, height: number, alphaFile: string): Promise<string> {
  const pixels = readFileSync(path)
  if (alphaFile) {
    const alpha = readFileSync(alphaFile)
    for (let i = 0; i < pixels.length; i++) if (alpha[i] < 128) pixels[i] = 255
  }
  const png = `${path}.png`
  await greyImage(pixels, width, height).png({ compressionLevel: 3 }).toFile(png)
  return png
}

export async function rawToPng(output: string, raw: string, width: number, height: number): Promise<string> {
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
    .greyscale()
    .resize(width, height, { fit: 'fill', kernel: 'linear' })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  if (mode) dither(new Uint8ClampedArray(pixels.buffer, pixels.byteOffset, pixels.length), width, mode, threshold)
  await greyImage(pixels, width, height).png({ compressionLevel: 3 }).toFile(dst)
}

/** Draws each filled shape of the list black on white, without grey edges, which would burn at part power. */
export async function svgListToPng(list: string, folder: string): Promise<void> {
  const bodies = JSON.parse(readFileSync(list, 'utf8')) as Record<string, string>[]
  for (const body of bodies)
    for (const [name, svg] of Object.entries(body)) {
      if (/[\\/]|^\.\.?$/.test(name)) throw new Error('bad picture name')
      if (/<image\b/i.test(svg)) throw new Error('a filled shape holds no picture')
      const { pixels, width, height } = new Resvg(svg, {
        background: '#fff',
        shapeRendering: 1,
        font: { loadSystemFonts: false },
      }).render()
      const grey = new Uint8Array(width * height)
      for (let i = 0, p = 0; i < grey.length; i++, p += 4) grey[i] = pixels[p] < 128 ? 0 : 255
      await greyImage(grey, width, height)
        .png({ compressionLevel: 3 })
        .toFile(join(folder, `${name}.png`))
    }
}

const greyImage = (pixels: Uint8Array, width: number, height: number) =>
  sharp(pixels, { raw: { width, height, channels: 1 }, limitInputPixels: false })
