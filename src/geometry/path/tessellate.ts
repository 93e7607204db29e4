import { reportFault } from '@/common/faults'
import Tess2 from 'tess2'
import { FILL_RULE, type FillRule } from './shape'

export interface Triangles {
  /** Three vertex numbers a triangle. */
  elements: Uint32Array
  /** The corners of the triangles as x, y pairs. */
  vertices: Float32Array
}

/** The finest grid whose points are still exact in the result. */
const GRID_BITS = 20

/** Whether a contour turns one way only, and once round. */
function isConvex(contour: ArrayLike<number>): boolean {
  const n = contour.length
  let turn = 0
  let flips = 0
  let previousX = contour[0] - contour[n - 2]
  let previousY = contour[1] - contour[n - 1]
  let wasLeft: boolean | undefined
  for (let i = 0; i <= n; i += 2) {
    const dx = contour[(i + 2) % n] - contour[i % n]
    const dy = contour[(i + 3) % n] - contour[(i + 1) % n]
    if (dx === 0 && dy === 0) continue
    const cross = previousX * dy - previousY * dx
    if (cross !== 0) {
      if (turn !== 0 && cross > 0 !== turn > 0) return false
      turn = cross
    } else if (previousX * dx + previousY * dy < 0) return false
    const isLeft = dx < 0 || (dx === 0 && dy < 0)
    if (wasLeft !== undefined && wasLeft !== isLeft) flips++
    wasLeft = isLeft
    previousX = dx
    previousY = dy
  }
  return flips <= 2
}

/** Triangles that fill flat point lists; contours without points or with a NaN are left out. */
export function tessellateContours({
  contours,
  fillRule = FILL_RULE.EVENODD,
}: {
  contours: readonly ArrayLike<number>[]
  fillRule?: FillRule
}): Triangles | undefined {
  const usable = contours.filter(
    (contour) => contour.length > 0 && Array.prototype.every.call(contour, Number.isFinite),
  )
  if (usable.length === 0) return undefined
  if (usable.length === 1 && isConvex(usable[0])) return fanOf(usable[0])
  try {
    return triangulateContours(usable, fillRule)
  } catch {
    return triangulateOnGrid(usable, fillRule)
  }
}

function triangulateContours(contours: readonly ArrayLike<number>[], fillRule: FillRule): Triangles {
  const { vertices, elements } = Tess2.tesselate({
    contours,
    windingRule: fillRule === FILL_RULE.EVENODD ? Tess2.WINDING_ODD : Tess2.WINDING_NONZERO,
    elementType: Tess2.POLYGONS,
    polySize: 3,
    vertexSize: 2,
  })
  return { elements: Uint32Array.from(elements), vertices: Float32Array.from(vertices) }
}

/** The search fails where points lie within a rounding error of each other: on a grid they are one. */
function triangulateOnGrid(contours: readonly ArrayLike<number>[], fillRule: FillRule): Triangles | undefined {
  let size = 0
  for (const contour of contours) for (let i = 0; i < contour.length; i++) size = Math.max(size, Math.abs(contour[i]))
  const scale = 2 ** (GRID_BITS - Math.ceil(Math.log2(size)))
  try {
    const snapped = contours.map((contour) => Array.from(contour, (value) => Math.round(value * scale)))
    const { elements, vertices } = triangulateContours(snapped, fillRule)
    return { elements, vertices: vertices.map((value) => value / scale) }
  } catch (error) {
    reportFault('A shape could not be filled:', error)
    return undefined
  }
}

/** Circles and rectangles, the most frequent fills, need no search. */
function fanOf(contour: ArrayLike<number>): Triangles {
  const count = Math.max(0, contour.length / 2 - 2)
  const elements = new Uint32Array(count * 3)
  for (let i = 0; i < count; i++) elements.set([0, i + 1, i + 2], i * 3)
  return { elements, vertices: Float32Array.from(contour) }
}
