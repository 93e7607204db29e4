import { nestContours } from '@/workers/algorithms/nesting'
import { reverse, type Contour } from './contours'

/**
 * The order in which lines are burnt: inner ones first where asked, else just the nearest next start. Closed lines are
 * entered at their vertex nearest to the head, open ones at their nearer end; the points are turned accordingly.
 */
export function orderContours(contours: Contour[], insideFirst: boolean, from: [number, number]): Contour[] {
  const levels = new Map<number, Contour[]>()
  const points = contours.map((contour) => contour.points)
  const nesting = insideFirst ? nestContours(points, (i) => contours[i].closed) : []
  contours.forEach((contour, i) => {
    const depth = nesting[i]?.depth ?? 0
    levels.get(depth)?.push(contour) ?? levels.set(depth, [contour])
  })
  const ordered: Contour[] = []
  let [x, y] = from
  for (const depth of [...levels.keys()].sort((a, b) => b - a)) {
    const grid = new StartGrid(levels.get(depth)!)
    for (let next = grid.takeNearest(x, y); next; next = grid.takeNearest(x, y)) {
      enterNear(next, x, y)
      ordered.push(next)
      const { points } = next
      x = points[points.length - 2]
      y = points[points.length - 1]
    }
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
  private readonly cells = new Map<number, Set<Contour>>()
  private readonly size: number
  private readonly left: number
  private readonly top: number
  private readonly columns: number
  private readonly rows: number
  private count: number

  constructor(contours: Contour[]) {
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
    this.count = contours.length
    this.size = Math.max(Math.sqrt(((right - left || 1) * (bottom - top || 1)) / contours.length), 0.01)
    this.columns = Math.floor((right - left) / this.size) + 1
    this.rows = Math.floor((bottom - top) / this.size) + 1
    for (const contour of contours)
      for (const cell of this.cellsOf(contour)) this.cells.set(cell, (this.cells.get(cell) ?? new Set()).add(contour))
  }

  takeNearest(x: number, y: number): Contour | undefined {
    if (!this.count) return undefined
    const column = Math.min(Math.max(Math.floor((x - this.left) / this.size), 0), this.columns - 1)
    const row = Math.min(Math.max(Math.floor((y - this.top) / this.size), 0), this.rows - 1)
    let best: Contour | undefined
    let bestDistance = Infinity
    const limit = Math.max(this.columns, this.rows)
    for (let ring = 0; ring <= limit; ring++) {
      // Nothing in this ring can be nearer than what is found already.
      if (best && (ring - 1) * this.size > Math.sqrt(bestDistance)) break
      for (let r = Math.max(row - ring, 0); r <= Math.min(row + ring, this.rows - 1); r++) {
        const onEdge = r === row - ring || r === row + ring
        for (let c = column - ring; c <= column + ring; c += onEdge || !ring ? 1 : 2 * ring) {
          if (c < 0 || c >= this.columns) continue
          for (const contour of this.cells.get(r * this.columns + c) ?? []) {
            const { points } = contour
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
    if (best) {
      for (const cell of this.cellsOf(best)) {
        const contours = this.cells.get(cell)
        contours?.delete(best)
        if (!contours?.size) this.cells.delete(cell)
      }
      this.count--
    }
    return best
  }

  private cellsOf({ points }: Contour): number[] {
    const cell = (i: number) =>
      Math.floor((points[i + 1] - this.top) / this.size) * this.columns +
      Math.floor((points[i] - this.left) / this.size)
    return [cell(0), cell(points.length - 2)]
  }
}
