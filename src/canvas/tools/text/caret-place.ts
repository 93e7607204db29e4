import { distanceToRect, invertMatrix, mapPoint, type MatrixBBox, type Point } from '@/geometry'
import type { TextMetricsHandle } from '../../scene/text/metrics-handle'
import type { CharMetrics, TextMetrics } from '../../scene/text/metrics'

const toBox = ({ matrix }: MatrixBBox, { x, y }: Point): Point =>
  matrix ? mapPoint(invertMatrix(matrix), x, y) : { x, y }

function distanceTo(box: MatrixBBox, point: Point): number {
  const { x, y } = toBox(box, point)
  return distanceToRect(x, y, box.minX, box.minY, box.maxX, box.maxY)
}

/** Height at which a point would lie if the text were straight. */
function straightHeight({ curveInfo }: TextMetrics, { x, y }: Point): number {
  const { curveDir, linePaths, glyphOffsetY = 0 } = curveInfo
  if (!curveDir || !linePaths?.length) return y
  const [{ c, radius }] = linePaths
  return curveDir * (radius - Math.hypot(x - c.x, y - c.y)) + glyphOffsetY
}

/** Index of the caret that is put at a point of the text's own space. */
export function findCaretIndex(measures: TextMetricsHandle, point: Point): number {
  const height = straightHeight(measures.metrics, point)
  const gaps = measures.metrics.lineMetrics.map(({ straightEmBox }) => {
    const { minY, maxY } = straightEmBox.getMatrixBounds()
    return Math.max(minY - height, 0, height - maxY)
  })
  const smallest = Math.min(...gaps)
  let nearest: CharMetrics | undefined
  let distance = Infinity
  for (const { char } of measures.iterateCharHandles({ lineFilter: (_line, i) => gaps[i] === smallest })) {
    const own = distanceTo(char.emBox, point)
    if (own >= distance) continue
    nearest = char
    distance = own
  }
  if (!nearest) return 0
  const { index, char, emBox } = nearest
  const { x } = toBox(emBox, point)
  return Math.abs(x - emBox.maxX) < Math.abs(x - emBox.minX) ? index + char.length : index
}

/** The room of the character at an index; within a character that takes several units, its own. */
function findChar(measures: TextMetricsHandle, index: number): CharMetrics | null {
  for (let i = index; i >= 0; i--) {
    const char = measures.getChar(i)
    if (char) return char
  }
  return null
}

/** The upper and the lower end of a caret, in the text's own space. */
export function getCaretLine(measures: TextMetricsHandle, index: number): [top: Point, bottom: Point] | undefined {
  const [topLeft, , , bottomLeft] = findChar(measures, index)?.emBox.toPoints() ?? []
  return topLeft && [topLeft, bottomLeft]
}

/** The rooms of the characters between two indices. */
export function getSelectedRooms(measures: TextMetricsHandle, start: number, end: number): Point[][] {
  const isSelected = (_char: CharMetrics, index: number) => index >= start && index < end
  return [...measures.iterateCharHandles({ charFilter: isSelected })].map(({ char }) => char.emBox.toPoints())
}
