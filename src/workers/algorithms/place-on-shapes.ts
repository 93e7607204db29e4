import { findBlobs, findLikeShapes, samePlaceOn, shapeAt } from './match-shapes'

export interface ShapeMatchRequest {
  displaysJSON: PlacedRecord[]
  options: {
    /** Centre of the selection on the picture. */
    x: number
    y: number
    /** RGBA bytes of the picture in which the shapes are sought. */
    bitmap: Uint8ClampedArray
    w: number
    h: number
  }
}

interface PlacedRecord {
  x: number
  y: number
  angle?: number
  [key: string]: unknown
}

/** Copies of the selection, one list for each shape like the one under it. */
export function placeOnShapes({ displaysJSON, options: { x, y, bitmap, w, h } }: ShapeMatchRequest): PlacedRecord[][] {
  const shapes = findBlobs(bitmap, w, h)
  const reference = shapeAt(shapes, x, y)
  if (!reference) return []
  return findLikeShapes(shapes, reference).map((like) =>
    displaysJSON.map((display) => ({
      ...display,
      ...samePlaceOn(like, reference, display),
      angle: (display.angle ?? 0) + like.angle,
    })),
  )
}
