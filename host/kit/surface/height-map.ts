import { addPointToBounds, emptyBounds } from '@/geometry/bounds'
import { placeAmong } from '../place-among'
import type { SurfacePoint } from './surfaces'

/** Number of rounds in which a place is looked for among points that lie a little askew. */
const ROUNDS = 5

/**
 * Heights of a measured surface, whose points come by columns and rows: between the four nearest points, and beyond
 * the surface as at its edge. The points are first brought onto a regular grid: a photo has millions of places.
 */
export function heightMap(columns: readonly SurfacePoint[][]): (x: number, y: number) => number {
  const rows = columns[0].length
  const valuesOf = (key: keyof SurfacePoint) => Float64Array.from(columns.flat(), (point) => point[key])
  const xs = valuesOf('x')
  const ys = valuesOf('y')
  const zs = valuesOf('z')
  const { minX, minY, maxX, maxY } = columns
    .flat()
    .reduce((box, { x, y }) => addPointToBounds(box, x, y), emptyBounds())
  const stepX = (maxX - minX) / (columns.length - 1)
  const stepY = (maxY - minY) / (rows - 1)

  const heights = zs.map((_, i) => {
    const x = minX + Math.floor(i / rows) * stepX
    const y = minY + (i % rows) * stepY
    let column = 0
    let row = 0
    for (let round = 0; round < ROUNDS; round++) {
      column = placeAmong(x, columns.length, (index) => heightBetween(xs, rows, index, row))
      row = placeAmong(y, rows, (index) => heightBetween(ys, rows, column, index))
    }
    return heightBetween(zs, rows, column, row)
  })
  return (x, y) => heightBetween(heights, rows, (x - minX) / stepX, (y - minY) / stepY)
}

/** Value at a place of a grid, told in columns and rows. */
function heightBetween(values: Float64Array, rows: number, column: number, row: number): number {
  const lastColumn = values.length / rows - 1
  const u = Math.min(Math.max(column, 0), lastColumn)
  const v = Math.min(Math.max(row, 0), rows - 1)
  const i = Math.min(Math.floor(u), lastColumn - 1)
  const j = Math.min(Math.floor(v), rows - 2)
  const at = i * rows + j
  const near = values[at] + (values[at + 1] - values[at]) * (v - j)
  const far = values[at + rows] + (values[at + rows + 1] - values[at + rows]) * (v - j)
  return near + (far - near) * (u - i)
}
