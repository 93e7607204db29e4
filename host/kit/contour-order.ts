import { nestContours } from '@/workers/algorithms/nesting'
import { reverse, type Contour } from './contours'

/**
 * The order in which lines are burnt: always the nearest next start, where asked only of those whose inner lines are
 * done. Closed lines are entered at their vertex nearest to the head, open ones at their nearer end; the points are
 * turned accordingly.
 */
export function orderContours(contours: Contour[], insideFirst: boolean, from: [number, number]): Contour[] {
  const points = contours.map((contour) => contour.points)
  const nesting = insideFirst ? nestContours(points, (i) => contours[i].closed) : []
  const innerLines = new Int32Array(contours.length)
  for (const { parent } of nesting) if (parent >= 0) innerLines[parent]++
  const grid = new StartGrid(contours)
  contours.forEach((_, i) => innerLines[i] || grid.add(i))

  const ordered: Contour[] = []
  let [x, y] = from
  for (let next = grid.takeNearest(x, y); next >= 0; next = grid.takeNearest(x, y)) {
    const contour = contours[next]
    enterNear(contour, x, y)
    ordered.push(contour)
    x = contour.points[contour.points.length - 2]
    y = contour.points[contour.points.length - 1]
    const parent = nesting[next]?.parent ?? -1
    if (parent >= 0 && !--innerLines[parent]) grid.add(parent)
  }
  return ordered
}

function enterNear({ points, closed }: Contour, x: number, y: number): void {
  const distance = (i: number) => (points[i] - x) ** 2 + (points[i + 1] - y) ** 2
  const end = points.length - 2
  if (!closed) {
    if (distance(end) < distance(0)) reverse(points)
    return
  }
  let best = 0
  for (let i = 2; i < end; i += 2) if (distance(i) < distance(best)) best = i
  if (!best) return
  const turned = points.slice(best, end).concat(points.slice(0, best + 2))
  for (let i = 0; i < turned.length; i++) points[i] = turned[i]
}

/** Finds the nearest waiting contour by its ends, in a grid with about one contour a cell. */
class StartGrid {
  private readonly cells = new Map<number, Set<number>>()
  private readonly size: number
  private readonly left: number
  private readonly top: number
  private readonly columns: number
  private readonly rows: number
  private count = 0

  constructor(private readonly contours: readonly Contour[]) {
    let left = Infinity
    let top = Infinity
    let right = -Infinity
    let bottom = -Infinity
    for (const { points } of contours)
      for (const i of [0, points.length - 2]) {
        left = Math.min(left, points[i])
        right = Math.max(right, points[i])
        top = Math.min(top, points[i + 1])
        bottom = Math.max(bottom, points[i + 1])
      }
    this.left = left
    this.top = top
    this.size = Math.max(Math.sqrt(((right - left || 1) * (bottom - top || 1)) / contours.length), 0.01)
    this.columns = Math.floor((right - left) / this.size) + 1
    this.rows = Math.floor((bottom - top) / this.size) + 1
  }

  add(contour: number): void {
    this.count++
    for (const cell of this.cellsOf(contour))
      this.cells.get(cell)?.add(contour) ?? this.cells.set(cell, new Set([contour]))
  }

  /** Takes the contour out; -1 when none waits. */
  takeNearest(x: number, y: number): number {
    if (!this.count) return -1
    const column = Math.min(Math.max(Math.floor((x - this.left) / this.size), 0), this.columns - 1)
    const row = Math.min(Math.max(Math.floor((y - this.top) / this.size), 0), this.rows - 1)
    let best = -1
    let bestDistance = Infinity
    const limit = Math.max(this.columns, this.rows)
    for (let ring = 0; ring <= limit; ring++) {
      // Nothing in this ring can be nearer than what is found already.
      if (best >= 0 && (ring - 1) * this.size > Math.sqrt(bestDistance)) break
      for (let r = Math.max(row - ring, 0); r <= Math.min(row + ring, this.rows - 1); r++) {
        const onEdge = r === row - ring || r === row + ring
        for (let c = column - ring; c <= column + ring; c += onEdge || !ring ? 1 : 2 * ring) {
          if (c < 0 || c >= this.columns) continue
          for (const contour of this.cells.get(r * this.columns + c) ?? []) {
            const { points } = this.contours[contour]
            const end = points.length - 2
            const distance = Math.min(
              (points[0] - x) ** 2 + (points[1] - y) ** 2,
              (points[end] - x) ** 2 + (points[end + 1] - y) ** 2,
            )
            if (distance < bestDistance) {
              best = contour
              bestDistance = distance
            }
          }
        }
      }
    }
    for (const cell of this.cellsOf(best)) {
      const waiting = this.cells.get(cell)
      waiting?.delete(best)
      if (!waiting?.size) this.cells.delete(cell)
    }
    this.count--
    return best
  }

  private cellsOf(contour: number): number[] {
    const { points } = this.contours[contour]
    const cell = (i: number) =>
      Math.floor((points[i + 1] - this.top) / this.size) * this.columns +
      Math.floor((points[i] - this.left) / this.size)
    return [cell(0), cell(points.length - 2)]
  }
}
