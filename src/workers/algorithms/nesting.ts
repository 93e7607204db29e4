import { addFlatPointsToBounds, emptyBounds } from '@/geometry/bounds'
import { Path } from '@/geometry/path/shape'

interface Nesting {
  /** All closed contours around this one. Two of them that cross don't lie in one another. */
  around: number[]
  /** The innermost of them, or -1. */
  parent: number
}

/** Finds which contours lie in which. They are flat point lists; only those marked as closed can hold others. */
export function nestContours(contours: readonly number[][], isClosed: (index: number) => boolean): Nesting[] {
  const [left, top, right, bottom] = Array.from({ length: 4 }, () => new Float64Array(contours.length))
  contours.forEach((points, i) => {
    const box = addFlatPointsToBounds(emptyBounds(), points)
    left[i] = box.minX
    top[i] = box.minY
    right[i] = box.maxX
    bottom[i] = box.maxY
  })
  const area = (i: number) => (right[i] - left[i]) * (bottom[i] - top[i])
  // A sweep from left to right: only closed contours over the place of the moment can hold the next one.
  const order = Uint32Array.from(contours.keys()).sort((a, b) => left[a] - left[b] || area(b) - area(a) || a - b)
  const result = contours.map((): Nesting => ({ around: [], parent: -1 }))
  // Each closed contour waits in the bands that it reaches into.
  const bands = Array.from({ length: Math.ceil(Math.sqrt(contours.length)) }, (): number[] => [])
  const highest = top.reduce((a, b) => Math.min(a, b), Infinity)
  const height = bottom.reduce((a, b) => Math.max(a, b), -Infinity) - highest || 1
  const bandOf = (y: number) => Math.min(Math.floor(((y - highest) / height) * bands.length) || 0, bands.length - 1)
  for (const i of order) {
    const active = bands[bandOf(top[i])]
    let kept = 0
    for (const j of active) {
      if (right[j] < left[i]) continue
      active[kept++] = j
      if (right[j] < right[i] || top[j] > top[i] || bottom[j] < bottom[i]) continue
      if (!new Path([contours[j]]).hitEvenOdd(...middleOfFirstSide(contours[i]))) continue
      result[i].around.push(j)
      if (result[i].parent < 0 || area(j) < area(result[i].parent)) result[i].parent = j
    }
    active.length = kept
    if (isClosed(i)) for (let band = bandOf(top[i]); band <= bandOf(bottom[i]); band++) bands[band].push(i)
  }
  return result
}

/** Contours that touch do so at their corners. */
function middleOfFirstSide([x, y, nextX = x, nextY = y]: readonly number[]): [x: number, y: number] {
  return [(x + nextX) / 2, (y + nextY) / 2]
}
