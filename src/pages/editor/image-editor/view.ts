import { fitSize, type Point, type Rect, type Size } from '@/geometry'

/** Place of a picture on the screen, and its scale: pixels of the screen for one of its own. */
export interface View extends Point {
  scale: number
}

/** Share of the area that stays free on each side. */
const MARGIN = 0.1
/** The smallest and the largest scale, measured by the one that fits. */
const ZOOM = { least: 0.25, most: 25 }

const keepBetween = (low: number, value: number, high: number) => Math.min(Math.max(value, low), high)

/** The whole picture in the middle of the area. */
export function fitView(area: Size, picture: Size): View {
  const room = { width: area.width * (1 - 2 * MARGIN), height: area.height * (1 - 2 * MARGIN) }
  const { width, height } = fitSize(picture, room)
  return { scale: width / picture.width, x: (area.width - width) / 2, y: (area.height - height) / 2 }
}

function scaleTo({ x, y, scale: old }: View, scale: number, about: Point): View {
  return { scale, x: about.x + ((x - about.x) * scale) / old, y: about.y + ((y - about.y) * scale) / old }
}

/** Zooms about a point of the screen, which keeps its place in the picture. */
export const zoomView = (view: View, factor: number, about: Point, fitted: number): View =>
  scaleTo(view, keepBetween(ZOOM.least * fitted, view.scale * factor, ZOOM.most * fitted), about)

export const toScreen = ({ x, y, scale }: View, part: Rect): Rect => ({
  x: x + part.x * scale,
  y: y + part.y * scale,
  width: part.width * scale,
  height: part.height * scale,
})

export const toPicture = ({ x, y, scale }: View, part: Rect): Rect => ({
  x: (part.x - x) / scale,
  y: (part.y - y) / scale,
  width: part.width / scale,
  height: part.height / scale,
})

/** The nearest view in which a part of the picture fills a frame on the screen. */
export function coverFrame(view: View, part: Rect, frame: Rect): View {
  const least = Math.max(frame.width / part.width, frame.height / part.height)
  const center = { x: frame.x + frame.width / 2, y: frame.y + frame.height / 2 }
  const { scale, x, y } = view.scale < least ? scaleTo(view, least, center) : view
  const place = (at: number, offset: number, length: number, from: number, room: number) =>
    keepBetween(from + room - (offset + length) * scale, at, from - offset * scale)
  return {
    scale,
    x: place(x, part.x, part.width, frame.x, frame.width),
    y: place(y, part.y, part.height, frame.y, frame.height),
  }
}

/** The shortest side of a frame over a picture with such a side, in pixels of the screen: a small one may lose half. */
export const shortestSide = (own: number): number => Math.min(24, own / 2)

/** A frame of which some sides are moved, no further than the limits let them. -1 is the left or upper side. */
export function moveSides(frame: Rect, sides: readonly [x: number, y: number], by: Point, limits: Rect): Rect {
  const along = (side: number, from: number, length: number, move: number, low: number, size: number) => {
    const to = from + length
    const least = shortestSide(size)
    if (side < 0) {
      const start = keepBetween(low, from + move, Math.max(low, to - least))
      return [start, to - start]
    }
    const end = side > 0 ? keepBetween(Math.min(low + size, from + least), to + move, low + size) : to
    return [from, end - from]
  }
  const [x, width] = along(sides[0], frame.x, frame.width, by.x, limits.x, limits.width)
  const [y, height] = along(sides[1], frame.y, frame.height, by.y, limits.y, limits.height)
  return { x, y, width, height }
}

/** The rectangle between two points, as far as it lies within another. */
export function spanWithin(a: Point, b: Point, { x, y, width, height }: Rect): Rect {
  const [left, right] = [a.x, b.x].map((value) => keepBetween(x, value, x + width)).sort((p, q) => p - q)
  const [top, bottom] = [a.y, b.y].map((value) => keepBetween(y, value, y + height)).sort((p, q) => p - q)
  return { x: left, y: top, width: right - left, height: bottom - top }
}
