import { PathData } from '@/geometry/path/path-data'

/** One line of the design, flat [x0, y0, x1, y1, ...]; a closed one ends at its start. */
export interface Contour {
  points: number[]
  closed: boolean
}

const CHORD_ERROR = 0.02
/** Ends closer than this belong together. */
const JOIN_DISTANCE = 0.01

/** The lines of an element file: the `d` texts of its paths, already in canvas millimetres. */
export function readContours(svg: string): Contour[] {
  const contours: Contour[] = []
  for (const [, d] of svg.matchAll(/<path\b[^>]*?\sd="([^"]*)"/g))
    for (const points of new PathData().addString(d).getContours({ tolerance: CHORD_ERROR }))
      contours.push({ points, closed: false })
  return joinContours(contours)
}

function joinContours(contours: Contour[]): Contour[] {
  const markClosed = (contour: Contour) => {
    const { points } = contour
    const end = points.length - 2
    contour.closed = end > 2 && Math.hypot(points[0] - points[end], points[1] - points[end + 1]) < JOIN_DISTANCE
    if (contour.closed) {
      points[end] = points[0]
      points[end + 1] = points[1]
    }
    return contour.closed
  }
  const result: Contour[] = []
  const open: Contour[] = []
  for (const contour of contours) (markClosed(contour) ? result : open).push(contour)

  // Starts of open lines by cell, so that each end finds its neighbour without a search through all.
  const cellOf = (x: number, y: number) => `${Math.round(x / JOIN_DISTANCE / 2)},${Math.round(y / JOIN_DISTANCE / 2)}`
  const ends = new Map<string, Set<Contour>>()
  const note = (contour: Contour, add: boolean) => {
    const { points } = contour
    for (const i of [0, points.length - 2]) {
      const key = cellOf(points[i], points[i + 1])
      if (add) ends.set(key, (ends.get(key) ?? new Set()).add(contour))
      else ends.get(key)?.delete(contour)
    }
  }
  for (const contour of open) note(contour, true)
  const used = new Set<Contour>()
  for (const first of open) {
    if (used.has(first)) continue
    used.add(first)
    note(first, false)
    for (let turned = 0; turned < 2 && !markClosed(first);) {
      const next = neighbourOf(first, ends, cellOf)
      if (!next) {
        reverse(first.points)
        turned++
        continue
      }
      used.add(next)
      note(next, false)
      const { points } = next
      const end = first.points.length
      const far = Math.hypot(points[0] - first.points[end - 2], points[1] - first.points[end - 1]) >= JOIN_DISTANCE
      if (far) reverse(points)
      for (let i = 2; i < points.length; i++) first.points.push(points[i])
    }
    result.push(first)
  }
  return result
}

function neighbourOf(
  { points }: Contour,
  ends: Map<string, Set<Contour>>,
  cellOf: (x: number, y: number) => string,
): Contour | undefined {
  const x = points[points.length - 2]
  const y = points[points.length - 1]
  for (const dx of [0, -1, 1])
    for (const dy of [0, -1, 1])
      for (const other of ends.get(cellOf(x + dx * 2 * JOIN_DISTANCE, y + dy * 2 * JOIN_DISTANCE)) ?? []) {
        const p = other.points
        const end = p.length - 2
        if (Math.hypot(p[0] - x, p[1] - y) < JOIN_DISTANCE) return other
        if (Math.hypot(p[end] - x, p[end + 1] - y) < JOIN_DISTANCE) return other
      }
  return undefined
}

/** Reverses a flat point list in place. */
export function reverse(points: number[]): void {
  for (let i = 0, j = points.length - 2; i < j; i += 2, j -= 2) {
    const x = points[i]
    const y = points[i + 1]
    points[i] = points[j]
    points[i + 1] = points[j + 1]
    points[j] = x
    points[j + 1] = y
  }
}
