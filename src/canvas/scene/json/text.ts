/*
 * Fills in what a text record lacks, and changes the record itself. Style and scale come first,
 * then the font data are measured, and last the block is laid out and each glyph becomes a path
 * record of its own. Font data and glyphs that are already there stay as they are. If no font is
 * found, the record comes back without new glyphs.
 */
import { reportFault } from '@/common/faults'
import { newId } from '@/common'
import { chainMatrices, mapPoint } from '@/geometry'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayJSON } from '../display/types'
import { TextLayout } from '../text/layout'
import { measureTextJSON } from '../text/metrics'
import { completeTextStyle, DEFAULT_TEXT } from '../text/style'
import { BASE_FONT_SIZE } from '../text/units'
import { getJSONMatrix, setJSONMatrix } from './place'

/** Gives a text record all that a text on the canvas would write: style, size, font data and glyphs. */
export function completeTextJSON<T extends DisplayAttributes>(record: T): T {
  const { text = DEFAULT_TEXT } = record
  const style = completeTextStyle(record.style)
  const size = style.fontSize / BASE_FONT_SIZE
  // Only a record without a scale takes it from the font size: twice the base size gives 2 on both
  // axes.
  const { scale = { x: size, y: size } } = record
  record.type = DISPLAY_TYPE.TEXT
  record.text = text
  record.style = style
  record.scale = scale
  record.resolution = 1
  if (!record.fontData) {
    const fontData = TextLayout.measureText({ ...style, text })
    if (!fontData) {
      reportFault('There is no font for the text:', text, style.fontFamily, style.fontSubfamily)
      return record
    }
    record.fontData = fontData
  }
  if (!record.charJSONs) addGlyphs(record)
  return record
}

/** The measured block begins where the record says. */
function addGlyphs(record: DisplayAttributes): void {
  const { x = 0, y = 0, scale = { x: 1, y: 1 } } = record
  const metrics = measureTextJSON(record, { trimWhitespace: true })
  // With the offsets at zero, this is how far the matrix alone carries the block's corner. If it
  // lands on 3, 5 and the record says 10, 20, the offsets become 7, 15.
  const corner = mapPoint(getJSONMatrix({ ...record, offsetX: 0, offsetY: 0 }), metrics.x, metrics.y)
  record.offsetX = x - corner.x
  record.offsetY = y - corner.y
  record.width = metrics.width * scale.x
  record.height = metrics.height * scale.y
  // Must be read after the offsets are set, since they are part of the matrix.
  const toPage = getJSONMatrix(record)
  const { isFill, layerColor, layerTag, lineColor, fillColor } = record
  const paint = { isFill, layerColor, layerTag, lineColor, fillColor }
  record.charJSONs = []
  for (const { charMetrics } of metrics.lineMetrics) {
    for (const { glyph, x: left, y: top, width, height, bbox } of charMetrics.values()) {
      if (!glyph) continue
      const path = {
        ...paint,
        id: newId(),
        type: DISPLAY_TYPE.PATH,
        x: left,
        y: top,
        dPath: glyph.dPath,
        width,
        height,
      }
      // The glyph's matrix leads into the block and toPage leads on from there. Width and height
      // stay as measured.
      record.charJSONs.push(
        setJSONMatrix(path as DisplayJSON, chainMatrices(bbox.matrix!, toPage), { updateWidthHeight: false }),
      )
    }
  }
}
