import { BED_LENS, type CameraLens } from '@/common/camera-lens'
import type { Point } from '@/geometry/points'

/** Nodes of a grid that lies on the bed, as the camera sees them, row by row. */
export type CalibrationGrid = Point[][]

/** Sides of a grid cell on the bed and, unless the request says otherwise, in the corrected picture. */
const CELL_SIZE = 10
export const CELL_PIXELS = 40

interface CorrectionRequest {
  /** RGBA bytes of the photo. */
  originData: Uint8Array | Uint8ClampedArray
  originWidth: number
  originHeight: number
  destWidth: number
  destHeight: number
  points: CalibrationGrid
  /** Height of the surface over the bed (mm). */
  value?: unknown
  /** Column and row of the grid under the lens. */
  cx: number
  cy: number
  cellPixels?: number
  lens?: CameraLens
}

/** The photo as seen from straight above, in RGBA bytes; what the camera does not see stays transparent. */
export function correctPhoto(request: CorrectionRequest): Uint8ClampedArray<ArrayBuffer> {
  const { originData, originWidth, originHeight, destWidth, destHeight, cellPixels = CELL_PIXELS } = request
  const points = liftGrid(request)
  const source = new Uint32Array(originData.slice().buffer, 0, originWidth * originHeight)
  const result = new Uint32Array(destWidth * destHeight)
  for (let row = 0; row < points.length - 1; row++)
    for (let column = 0; column < points[0].length - 1; column++) {
      const left = column * cellPixels
      const top = row * cellPixels
      const corners = [
        { x: left, y: top },
        { x: left + cellPixels, y: top },
        { x: left + cellPixels, y: top + cellPixels },
        { x: left, y: top + cellPixels },
      ]
      const seen = [points[row][column], points[row][column + 1], points[row + 1][column + 1], points[row + 1][column]]
      const h = findProjection(corners, seen)
      for (let y = top; y < Math.min(top + cellPixels, destHeight); y++)
        for (let x = left; x < Math.min(left + cellPixels, destWidth); x++) {
          const w = h[6] * x + h[7] * y + 1 || 0.001
          const sourceX = Math.trunc((h[0] * x + h[1] * y + h[2]) / w)
          const sourceY = Math.trunc((h[3] * x + h[4] * y + h[5]) / w)
          if (sourceX < 0 || sourceX >= originWidth) continue
          result[y * destWidth + x] = source[sourceY * originWidth + sourceX] ?? 0
        }
    }
  return new Uint8ClampedArray(result.buffer)
}

type SeenGrid = Pick<CorrectionRequest, 'points' | 'value' | 'cx' | 'cy' | 'lens'>

/** The place on the bed (mm from the grid's first node) that is seen at a pixel of the photo. */
export function findOnBed(grid: SeenGrid, { x, y }: Point): Point {
  const points = liftGrid(grid)
  const square = [0, 1].flatMap((down) => [down, 1 - down].map((across) => ({ x: across, y: down })))
  let found = { x: 0, y: 0 }
  let least = Infinity
  for (let row = 0; row < points.length - 1; row++)
    for (let column = 0; column < points[0].length - 1; column++) {
      const h = findProjection(
        square.map((corner) => points[row + corner.y][column + corner.x]),
        square,
      )
      const w = h[6] * x + h[7] * y + 1 || 0.001
      const across = (h[0] * x + h[1] * y + h[2]) / w
      const down = (h[3] * x + h[4] * y + h[5]) / w
      // Nearest to the middle of its cell: beside the grid that is the cell at the edge.
      const distance = Math.max(Math.abs(across - 0.5), Math.abs(down - 0.5))
      if (distance >= least) continue
      least = distance
      found = { x: (column + across) * CELL_SIZE, y: (row + down) * CELL_SIZE }
    }
  return found
}

/** A surface over the bed is seen larger: the nodes move away from the lens. */
function liftGrid({ points, value, cx, cy, lens = BED_LENS }: SeenGrid): CalibrationGrid {
  const height = typeof value === 'number' && !Number.isNaN(value) ? (value - 3) * 1.175 + 3 : 3
  const share = (x: number, y: number, z: number) => lens.constant / (lens.constant + Math.hypot(x, y, z))
  return points.map((nodes, row) =>
    nodes.map((node, column) => {
      const x = (column - cx) * CELL_SIZE
      const y = (cy - row) * CELL_SIZE
      const change = (share(x, y, lens.height) - share(x, y, lens.height - 3 + height)) * lens.pixels
      return { x: Math.round(node.x + change * x), y: Math.round(node.y - change * y) }
    }),
  )
}

/** The eight numbers of the perspective view that takes four points to four others. */
function findProjection(from: readonly Point[], to: readonly Point[]): number[] {
  const rows = from.flatMap((p, i) => {
    const q = to[i]
    return [
      [p.x, p.y, 1, 0, 0, 0, -p.x * q.x, -p.y * q.x],
      [0, 0, 0, p.x, p.y, 1, -p.x * q.y, -p.y * q.y],
    ]
  })
  return solveLinear(
    rows,
    to.flatMap(({ x, y }) => [x, y]),
  )
}

/** Solves a x = b; both are used up. */
export function solveLinear(a: number[][], b: number[]): number[] {
  const count = b.length
  for (let column = 0; column < count; column++) {
    let pivot = column
    for (let row = column + 1; row < count; row++)
      if (Math.abs(a[row][column]) > Math.abs(a[pivot][column])) pivot = row
    ;[a[column], a[pivot]] = [a[pivot], a[column]]
    ;[b[column], b[pivot]] = [b[pivot], b[column]]
    a[column][column] ||= 0.001
    for (let row = column + 1; row < count; row++) {
      const factor = a[row][column] / a[column][column]
      if (!factor) continue
      for (let i = column; i < count; i++) a[row][i] -= factor * a[column][i]
      b[row] -= factor * b[column]
    }
  }
  for (let row = count - 1; row >= 0; row--) {
    for (let i = row + 1; i < count; i++) b[row] -= a[row][i] * b[i]
    b[row] /= a[row][row]
  }
  return b
}
