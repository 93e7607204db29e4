import {
  chainMatrices,
  createMatrix,
  invertMatrix,
  mapPoint,
  matrixOfTransform,
  relativeMatrix,
  setTransformFromMatrix,
  type Matrix2D,
  type Rect,
  type Transform,
} from '@/geometry'
import { DISPLAY_TYPE, type DisplayAttributes } from '../display/types'

/** Leads from a record's own space to that of the container for which it was written. */
export function getJSONMatrix(record: DisplayAttributes): Matrix2D {
  const { x = 0, y = 0, offsetX = x, offsetY = y, angle = 0 } = record
  return matrixOfTransform({
    position: { x: offsetX, y: offsetY },
    pivot: record.pivot ?? { x: 0, y: 0 },
    scale: record.scale ?? { x: 1, y: 1 },
    skew: record.skew ?? { x: 0, y: 0 },
    rotation: (angle * Math.PI) / 180,
  })
}

const splitMatrix = (matrix: Matrix2D): Transform =>
  setTransformFromMatrix(
    { position: { x: 0, y: 0 }, pivot: { x: 0, y: 0 }, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, rotation: 0 },
    matrix,
  )

/** Changes the record so that its matrix is the given one; a text takes its glyphs along. */
export function setJSONMatrix<T extends DisplayAttributes>(
  record: T,
  matrix: Matrix2D,
  { updateWidthHeight = true }: { updateWidthHeight?: boolean } = {},
): T {
  const before = getJSONMatrix(record)
  const move = chainMatrices(invertMatrix(before), matrix)
  const { position, pivot, scale, skew, rotation } = splitMatrix(matrix)
  const { scale: growth } = splitMatrix(move)
  const corner = mapPoint(move, record.x ?? 0, record.y ?? 0)
  Object.assign(record, corner, { offsetX: position.x, offsetY: position.y })
  record.pivot = pivot
  record.scale = scale
  record.skew = skew
  record.angle = (rotation * 180) / Math.PI
  if ('graphicX' in record) {
    record.graphicX = position.x
    record.graphicY = position.y
  }
  if (updateWidthHeight) {
    if (record.width !== undefined) record.width *= growth.x
    if (record.height !== undefined) record.height *= growth.y
  }
  if (record.type !== DISPLAY_TYPE.TEXT) return record
  if (record.style?.fontSize) record.style = { ...record.style, fontSize: record.style.fontSize * growth.y }
  for (const glyph of record.charJSONs ?? []) {
    const inText = relativeMatrix(getJSONMatrix(glyph), before)
    setJSONMatrix(glyph, chainMatrices(inText, matrix), { updateWidthHeight: false })
  }
  return record
}

/** Moves the record by a matrix of its container's space. */
export const transformJSON = <T extends DisplayAttributes>(record: T, matrix: Matrix2D): T =>
  setJSONMatrix(record, chainMatrices(getJSONMatrix(record), matrix))

/** Condition for scaling a rectangle to its target: always, only if it is too large, or only if it is too small. */
export type FitMode = 'both' | 'shrink' | 'grow'

/** Scales a rectangle to fit into another one and puts it into the middle. */
export function calcFitAndAlignCenterMatrix(
  source: Rect,
  target: Rect | readonly [x: number, y: number, width: number, height: number],
  mode: FitMode = 'both',
): Matrix2D {
  const box = 'width' in target ? target : { x: target[0], y: target[1], width: target[2], height: target[3] }
  const isScaled =
    mode === 'both' ||
    (mode === 'shrink' && (source.width > box.width || source.height > box.height)) ||
    (mode === 'grow' && (source.width < box.width || source.height < box.height))
  const factor = isScaled ? Math.min(box.width / source.width, box.height / source.height) : 1
  return createMatrix(
    factor,
    0,
    0,
    factor,
    box.x + box.width / 2 - factor * (source.x + source.width / 2),
    box.y + box.height / 2 - factor * (source.y + source.height / 2),
  )
}
