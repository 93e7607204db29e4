import { join } from 'node:path'
import { sharp } from '../files/sharp'
import { JobError, type LaserElement } from './manifest'

/** Grey pixels, 0 black, with white where the picture is transparent. */
export interface GreyPicture {
  pixels: Uint8Array
  width: number
  height: number
}

export async function loadGrey(path: string): Promise<GreyPicture> {
  const { data, info } = await sharp(path, { limitInputPixels: false })
    .flatten({ background: '#fff' })
    .toColourspace('b-w')
    .extractChannel(0)
    .raw()
    .toBuffer({ resolveWithObject: true })
  return { pixels: data, width: info.width, height: info.height }
}

/** Pixels in the order in which they are burnt, and where they lie on the material (canvas millimetres). */
export interface ScanFrame {
  pixels: Uint8Array
  /** Pixels in a scanned line, and lines. */
  length: number
  lines: number
  /** Lines lie in the pixels from the last to the first. */
  fromLast: boolean
  originX: number
  originY: number
  /** One pixel on along a line, and one line on. */
  alongX: number
  alongY: number
  acrossX: number
  acrossY: number
}

/** Width and height of a pixel on the material. The true size counts: a rounded number of pixels must not shrink it. */
export function pixelPitch(
  { width, height }: GreyPicture,
  { id, cWidth, cHeight, dpi }: LaserElement,
): [number, number] {
  if (cWidth && cHeight) return [cWidth / width, cHeight / height]
  if (!dpi?.[0]) throw new JobError(`element ${id} has neither size nor density`)
  return [25.4 / dpi[0], 25.4 / (dpi[1] || dpi[0])]
}

/** The picture of an element as its scan lines run; `angle` in degrees turns them. */
export function scanFrame(
  picture: GreyPicture,
  element: LaserElement,
  direct: string | undefined,
  angle = 0,
): ScanFrame {
  const { pixels, width, height } = picture
  const { x = 0, y = 0 } = element
  const [pitchX, pitchY] = pixelPitch(picture, element)

  if (angle % 180) return turnedFrame(picture, { x, y, pitchX, pitchY }, (angle * Math.PI) / 180)
  if (direct === 'topToBottom')
    return {
      pixels: transposePixels(picture),
      length: height,
      lines: width,
      fromLast: false,
      originX: x,
      originY: y,
      alongX: 0,
      alongY: pitchY,
      acrossX: pitchX,
      acrossY: 0,
    }
  const upwards = !!direct && /bottomToTop$/i.test(direct)
  return {
    pixels,
    length: width,
    lines: height,
    fromLast: upwards,
    originX: x,
    originY: upwards ? y + height * pitchY : y,
    alongX: pitchX,
    alongY: 0,
    acrossX: 0,
    acrossY: upwards ? -pitchY : pitchY,
  }
}

function transposePixels({ pixels, width, height }: GreyPicture): Uint8Array {
  const turned = new Uint8Array(pixels.length)
  for (let row = 0, i = 0; row < height; row++)
    for (let column = 0, j = row; column < width; column++, j += height) turned[j] = pixels[i++]
  return turned
}

/** Samples the picture along lines that lie at an angle. */
function turnedFrame(
  { pixels, width, height }: GreyPicture,
  place: { x: number; y: number; pitchX: number; pitchY: number },
  angle: number,
): ScanFrame {
  const pitch = Math.min(place.pitchX, place.pitchY)
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  const w = width * place.pitchX
  const h = height * place.pitchY
  const length = Math.ceil((Math.abs(w * cos) + Math.abs(h * sin)) / pitch)
  const lines = Math.ceil((Math.abs(w * sin) + Math.abs(h * cos)) / pitch)
  // The turned frame's corner, relative to the picture's.
  const left = w / 2 - ((length * cos - lines * sin) * pitch) / 2
  const top = h / 2 - ((length * sin + lines * cos) * pitch) / 2
  const turned = new Uint8Array(length * lines).fill(255)
  for (let line = 0, i = 0; line < lines; line++)
    for (let step = 0; step < length; step++, i++) {
      const u = (step + 0.5) * pitch
      const v = (line + 0.5) * pitch
      const column = Math.floor((left + u * cos - v * sin) / place.pitchX)
      const row = Math.floor((top + u * sin + v * cos) / place.pitchY)
      if (column >= 0 && column < width && row >= 0 && row < height) turned[i] = pixels[row * width + column]
    }
  return {
    pixels: turned,
    length,
    lines,
    fromLast: false,
    originX: place.x + left,
    originY: place.y + top,
    alongX: pitch * cos,
    alongY: pitch * sin,
    acrossX: -pitch * sin,
    acrossY: pitch * cos,
  }
}

export const picturePath = (folder: string, element: LaserElement): string => join(folder, element.filename)
