import {
  addRectToBounds,
  boundsToRectangle,
  emptyBounds,
  getPathStringBounds,
  PathData,
  relativeMatrix,
  type Bounds,
  type Matrix2D,
  type Point,
  type Rect,
} from '@/geometry'
import { ellipseOutline, lineOutline, penOutline, polygonOutline, rectOutline } from '../display/outlines'
import { DISPLAY_TYPE, type DisplayAttributes } from '../display/types'
import { getJSONMatrix } from './place'

/** The outline that a display made from the record would have, in its own space. */
export function displayJSONToPathData(record: DisplayAttributes): PathData {
  const { type, width = 0, height = 0, scale = { x: 1, y: 1 }, isClosePath = false } = record
  switch (type) {
    case DISPLAY_TYPE.RECT:
      return rectOutline(width / scale.x, height / scale.y, record.radius)
    case DISPLAY_TYPE.CIRCLE:
      return ellipseOutline(width / scale.x, height / scale.y)
    case DISPLAY_TYPE.LINE:
      return lineOutline(record.endPoint ?? { x: 0, y: 0 })
    case DISPLAY_TYPE.POLYGON:
      return polygonOutline((record.points ?? []) as number[], isClosePath)
    case DISPLAY_TYPE.PEN:
      return penOutline((record.points ?? []) as Point[], record.controlPoints ?? {}, isClosePath)
    case DISPLAY_TYPE.PATH:
      return new PathData().addString(record.dPath ?? '')
    case DISPLAY_TYPE.TEXT:
      return glyphOutlines(record)
    case DISPLAY_TYPE.BITMAP:
      return visiblePart(record)
    default:
      throw new Error(`A record of type ${type} has no outline`)
  }
}

function glyphOutlines(record: DisplayAttributes): PathData {
  const text = getJSONMatrix(record)
  const outline = new PathData()
  for (const glyph of record.charJSONs ?? []) {
    outline.addString(glyph.dPath ?? '', relativeMatrix(getJSONMatrix(glyph), text))
  }
  return outline
}

/** The picture's frame, as far as its mask reaches. */
function visiblePart({ originWidth = 0, originHeight = 0, mask }: DisplayAttributes): PathData {
  if (!mask) return rectOutline(originWidth, originHeight)
  const { x, y, width, height } = boundsToRectangle(calcJSONBounds(mask))
  const left = Math.max(0, x)
  const top = Math.max(0, y)
  const right = Math.min(originWidth, x + width)
  const bottom = Math.min(originHeight, y + height)
  return new PathData().rect(left, top, Math.max(0, right - left), Math.max(0, bottom - top))
}

interface JSONBoundsOptions {
  /** "path" measures the outline where it lies, "bounds" the display's own box. */
  matrixTarget?: 'path' | 'bounds'
}

/** The box of a record in the space of the container for which it was written. */
export function calcJSONBounds(record: DisplayAttributes, { matrixTarget = 'path' }: JSONBoundsOptions = {}): Bounds {
  const matrix = getJSONMatrix(record)
  const outline = displayJSONToPathData(record)
  const measure = (placed?: Matrix2D): Rect => getPathStringBounds(outline, { matrix: placed, isTight: true })
  return matrixTarget === 'path'
    ? addRectToBounds(emptyBounds(), measure(matrix))
    : addRectToBounds(emptyBounds(), measure(), matrix)
}

export const calcJSONGroupBounds = (records: Iterable<DisplayAttributes>, options?: JSONBoundsOptions): Bounds =>
  [...records].reduce(
    (all, record) => addRectToBounds(all, boundsToRectangle(calcJSONBounds(record, options))),
    emptyBounds(),
  )

export const transformPathString = (d: string, matrix: Matrix2D): string =>
  new PathData().addString(d, matrix).toString()
