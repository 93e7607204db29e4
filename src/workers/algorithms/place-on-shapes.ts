import { findShapes } from './match-shapes'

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
  const rgb = new Uint8Array(w * h * 3)
  for (let i = 0, p = 0; i < rgb.length; i += 3, p += 4) rgb.set(bitmap.subarray(p, p + 3), i)
  const [reference, ...others] = findShapes(x, y, rgb, w, h)
  return others.map(({ cx, cy, angle }) => {
    const turn = (angle * Math.PI) / 180
    const turned = (dx: number, dy: number) => [
      dx * Math.cos(turn) - dy * Math.sin(turn),
      dy * Math.cos(turn) + dx * Math.sin(turn),
    ]
    const [offsetX, offsetY] = turned(x - reference.cx, y - reference.cy)
    return displaysJSON.map((display) => {
      const [dx, dy] = turned(display.x - x, display.y - y)
      return { ...display, x: cx + offsetX + dx, y: cy + offsetY + dy, angle: (display.angle ?? 0) + angle }
    })
  })
}
