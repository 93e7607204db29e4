import type { Rect } from '@/geometry'
import { BitmapDisplay } from '../../display/bitmap'
import { createCanvas, getBitmapMaxSize, getImageSourceSize } from '../../image/convert'
import { getReference } from './use'

/** Pixels a millimetre for pictures that are drawings: finer than any machine burns. */
const FINEST = 20

interface Fit {
  /** Box of the whole picture, which goes beyond its frame if it covers that. */
  area: Rect
  isCovering: boolean
}

function fitPicture(element: SVGImageElement, image: HTMLImageElement, frame: Rect): Fit {
  const { align, meetOrSlice } = element.preserveAspectRatio.baseVal
  if (align === SVGPreserveAspectRatio.SVG_PRESERVEASPECTRATIO_NONE) return { area: frame, isCovering: false }
  const { width, height } = getImageSourceSize(image)
  const isCovering = meetOrSlice === SVGPreserveAspectRatio.SVG_MEETORSLICE_SLICE
  const scales = [frame.width / width, frame.height / height]
  const scale = isCovering ? Math.max(...scales) : Math.min(...scales)
  // The nine places are numbered row by row, in halves of the free space.
  const place = align - SVGPreserveAspectRatio.SVG_PRESERVEASPECTRATIO_XMINYMIN
  const area = {
    x: frame.x + ((frame.width - width * scale) * (place % 3)) / 2,
    y: frame.y + ((frame.height - height * scale) * Math.floor(place / 3)) / 2,
    width: width * scale,
    height: height * scale,
  }
  return { area, isCovering }
}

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
  const { area, isCovering } = fitPicture(element, image, frame)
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
