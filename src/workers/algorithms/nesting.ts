import { FILL_RULE, Path } from '@/geometry/path/shape'

export interface Nesting {
  /** Number of closed contours around this one. */
  depth: number
  /** The innermost of them, or -1. */
  parent: number
}

/** How contours lie in each other. Flat point lists; only those marked as closed can hold others. */
export function nestContours(contours: readonly number[][], isClosed: (index: number) => boolean): Nesting[] {
  const shapes = contours.map((points) => new Path([points], FILL_RULE.EVENODD))
  const boxes = shapes.map(({ bounds }) => bounds)
  const area = (i: number) => (boxes[i].maxX - boxes[i].minX) * (boxes[i].maxY - boxes[i].minY)
  // A sweep from left to right: only closed contours over the place of the moment can hold the next one.
  const order = contours.map((_, i) => i).sort((a, b) => boxes[a].minX - boxes[b].minX || area(b) - area(a))
  const result = contours.map((): Nesting => ({ depth: 0, parent: -1 }))
  const active: number[] = []
  for (const i of order) {
    const box = boxes[i]
    let kept = 0
    for (const j of active) {
      const outer = boxes[j]
      if (outer.maxX < box.minX) continue
      active[kept++] = j
      if (outer.maxX < box.maxX || outer.minY > box.minY || outer.maxY < box.maxY) continue
      if (!shapes[j].contains(contours[i][0], contours[i][1])) continue
      result[i].depth++
      if (result[i].parent < 0 || area(j) < area(result[i].parent)) result[i].parent = j
    }
    active.length = kept
    if (isClosed(i)) active.push(i)
  }
  return result
}
