import type { Rect } from '@/geometry'
import { BitmapDisplay } from '../../display/bitmap'
import { createCanvas, getBitmapMaxSize, getImageSourceSize } from '../../image/convert'
import { fitIntoFrame } from './place'
import { getReference } from './use'

/** Pixels a millimetre for pictures that are drawings: finer than any machine burns. */
const FINEST = 20

/** Frame of a picture: sides that the file leaves open follow from the picture. */
function readFrame(element: SVGImageElement, image: HTMLImageElement): Rect {
  const natural = getImageSourceSize(image)
  const ratio = natural.width / natural.height
  const [x, y, width, height] = [element.x, element.y, element.width, element.height].map((n) => n.baseVal.value)
  return {
    x,
    y,
    width: width || (height ? height * ratio : natural.width),
    height: height || (width ? width / ratio : natural.height),
  }
}

/** The part of a picture within its frame, drawn anew. */
function drawPart(image: HTMLImageElement, frame: Rect, area: Rect, density: number): HTMLCanvasElement {
  const largest = getBitmapMaxSize()
  const scale = Math.min(density, largest / frame.width, largest / frame.height)
  const canvas = createCanvas(frame.width * scale, frame.height * scale)
  const context = canvas.getContext('2d')
  context?.scale(scale, scale)
  context?.drawImage(image, area.x - frame.x, area.y - frame.y, area.width, area.height)
  return canvas
}

/** A picture of a drawing at its place. Around it a unit has `unit` millimetres. */
export function createPicture(element: SVGImageElement, image: HTMLImageElement, unit: number): BitmapDisplay {
  const frame = readFrame(element, image)
  const { area, isCovering } = fitIntoFrame(element, getImageSourceSize(image), frame)
  const address = getReference(element)
  const isDrawing = /^data:image\/svg/.test(address)
  const place = isCovering ? frame : area
  const density = isDrawing ? FINEST * unit : getImageSourceSize(image).width / area.width
  const bitmap =
    isCovering || isDrawing
      ? new BitmapDisplay(drawPart(image, place, area, density))
      : new BitmapDisplay(image, { base64: address })
  bitmap.position.set(place.x, place.y)
  bitmap.setSize(place.width, place.height)
  return bitmap
}
