import {
  addBoundsToBounds,
  alignOffset,
  emptyBounds,
  isEmptyBounds,
  MatrixBBox,
  translation,
  type Bounds,
  type Matrix2D,
} from '@/geometry'
import { splitTextToLines, toUnicodeCharArray } from './chars'
import { createTextCurve, type TextCurve } from './curve'
import { TextLayout } from './layout'
import { completeTextStyle } from './style'
import { BASE_EM, BASE_FONT_SIZE, SPACING_UNIT } from './units'
import type { FontData, FontInfo, GlyphData, TextStyle } from './types'

// All lengths are millimetres at the base size.

interface Metric {
  bbox: MatrixBBox
  x: number
  y: number
  width: number
  height: number
  /** Advance width: distance from its origin to that of what follows. */
  advWidth: number
}

export interface CharMetrics extends Metric {
  /** Empty for the place behind a line's last character, where a caret may stand. */
  char: string
  /** The character's index in the whole text, in UTF-16 units. */
  index: number
  /** The glyph, which only those have that the font can show. */
  glyph?: GlyphData
  /** The character's room on its line, from the font's highest to its lowest point. */
  emBox: MatrixBBox
  /** The same without the text's curve. */
  straightEmBox: MatrixBBox
}

export interface LineMetrics extends Metric {
  /** The characters by their index, in their order. */
  charMetrics: Map<number, CharMetrics>
  emBox: MatrixBBox
  straightEmBox: MatrixBBox
}

export interface TextMetrics extends Metric {
  lineMetrics: LineMetrics[]
  emBox: MatrixBBox
  fontData: FontData
  /** Ratio of the text's size to the one at which it was measured. */
  fontScale: number
  curveInfo: TextCurve
}

export interface MeasuredText {
  text?: string
  style?: Partial<TextStyle>
  /** The font's data; the application's fonts are asked when it is missing. */
  fontData?: FontData | null
}

export interface MeasureOptions {
  /** Leaves out the caret places behind the lines: an empty line then has no size. */
  trimWhitespace?: boolean
}

interface PlacedChar {
  char: string
  index: number
  glyph?: GlyphData
  x: number
}

interface PlacedLine {
  chars: PlacedChar[]
  advance: number
  offset: number
  baseline: number
}

/** Lines and letters of a text without curve, in their places. Characters that the font lacks take no room. */
function placeLines(text: string, { glyphData, fontInfo }: FontData, style: TextStyle): PlacedLine[] {
  const space = style.letterSpacing * SPACING_UNIT * BASE_EM
  const pitch = (fontInfo.lineHeight ?? 0) + style.leading * SPACING_UNIT * BASE_EM
  let start = 0
  const lines = splitTextToLines(text).map((line, i): PlacedLine => {
    let x = 0
    let index = start
    const chars = toUnicodeCharArray(line).map((char): PlacedChar => {
      const placed = { char, index, glyph: glyphData[char], x }
      if (placed.glyph) x += placed.glyph.advanceWidth + space
      index += char.length
      return placed
    })
    chars.push({ char: '', index, x })
    start = index + 1
    return { chars, advance: x, offset: 0, baseline: i * pitch }
  })
  const widest = lines.reduce((width, { advance }) => Math.max(width, advance), 0)
  for (const line of lines) line.offset = alignOffset(style.align, widest, line.advance)
  return lines
}

/** Y pointing down; nothing for what draws nothing, such as a blank. */
const glyphBox = (glyph?: GlyphData): Bounds | undefined =>
  glyph?.dPath
    ? { minX: glyph.bbox.minX, minY: -glyph.bbox.maxY, maxX: glyph.bbox.maxX, maxY: -glyph.bbox.minY }
    : undefined

function straightBounds(lines: readonly PlacedLine[]): Bounds {
  const bounds = emptyBounds()
  for (const { chars, offset, baseline } of lines) {
    for (const { glyph, x } of chars) {
      const box = glyphBox(glyph)
      if (box) addBoundsToBounds(bounds, moveBounds(box, x + offset, baseline))
    }
  }
  return finiteBounds(bounds)
}

const moveBounds = ({ minX, minY, maxX, maxY }: Bounds, x: number, y: number): Bounds => ({
  minX: minX + x,
  minY: minY + y,
  maxX: maxX + x,
  maxY: maxY + y,
})

const finiteBounds = (bounds: Bounds): Bounds =>
  isEmptyBounds(bounds) ? { minX: 0, minY: 0, maxX: 0, maxY: 0 } : bounds

function createMetric(bounds: Bounds, advWidth: number, matrix?: Matrix2D): Metric {
  const { minX, minY, maxX, maxY } = finiteBounds(bounds)
  return {
    bbox: new MatrixBBox({ minX, minY, maxX, maxY }, matrix),
    x: minX,
    y: minY,
    width: maxX - minX,
    height: maxY - minY,
    advWidth,
  }
}

export function measureTextJSON(
  { text = '', style: givenStyle, fontData: givenData }: MeasuredText,
  { trimWhitespace = true }: MeasureOptions = {},
): TextMetrics {
  const style = completeTextStyle(givenStyle)
  const fontData = givenData ?? TextLayout.measureText({ ...style, text }) ?? { fontInfo: {}, glyphData: {} }
  const { fontInfo } = fontData
  const lines = placeLines(text, fontData, style)
  const curveInfo = createTextCurve({
    style,
    bounds: straightBounds(lines),
    baselines: lines.map(({ baseline }) => baseline),
    capHeight: fontInfo.capHeight ?? 0,
  })
  const space = style.letterSpacing * SPACING_UNIT * BASE_EM
  const lineMetrics = lines.map((line, i) => measureLine(line, i, { fontInfo, curveInfo, space, trimWhitespace }))
  const bounds = emptyBounds()
  const emBounds = emptyBounds()
  for (const { bbox, emBox, width, height } of lineMetrics) {
    if (width || height) addBoundsToBounds(bounds, bbox)
    addBoundsToBounds(emBounds, emBox)
  }
  return {
    ...createMetric(bounds, Math.max(...lines.map(({ advance }) => advance))),
    lineMetrics,
    emBox: new MatrixBBox(emBounds),
    fontData,
    fontScale: (Number.isFinite(style.fontSize) ? style.fontSize : BASE_FONT_SIZE) / BASE_FONT_SIZE,
    curveInfo,
  }
}

interface LineOptions {
  fontInfo: Partial<FontInfo>
  curveInfo: TextCurve
  space: number
  trimWhitespace: boolean
}

function measureLine(
  { chars, advance, offset, baseline }: PlacedLine,
  lineIndex: number,
  { fontInfo, curveInfo, space, trimWhitespace }: LineOptions,
): LineMetrics {
  const { ascent = 0, descent = 0, capHeight = 0 } = fontInfo
  const { linePaths, glyphOffsetY = 0 } = curveInfo
  const bounds = emptyBounds()
  const emBounds = emptyBounds()
  const straightEmBounds = emptyBounds()
  const charMetrics = new Map<number, CharMetrics>()
  for (const { char, index, glyph, x } of chars) {
    const box = glyphBox(glyph)
    const width = glyph?.advanceWidth ?? 0
    const straight = translation(offset + x, baseline)
    const middle = box ? (box.minX + box.maxX) / 2 : width / 2
    const matrix =
      linePaths?.[lineIndex].getTransformAt(offset + x + middle, { x: middle, y: glyphOffsetY }) ?? straight
    const em = { minX: 0, minY: -ascent, maxX: glyph ? width + space : 0, maxY: -descent }
    const metrics: CharMetrics = {
      ...createMetric(box ?? { minX: 0, minY: glyph ? 0 : -capHeight, maxX: 0, maxY: 0 }, width, matrix),
      char,
      index,
      glyph,
      emBox: new MatrixBBox(em, matrix),
      straightEmBox: new MatrixBBox(em, straight),
    }
    charMetrics.set(index, metrics)
    if (box || (!char && !trimWhitespace)) addBoundsToBounds(bounds, metrics.bbox.getMatrixBounds())
    addBoundsToBounds(emBounds, metrics.emBox.getMatrixBounds())
    addBoundsToBounds(straightEmBounds, metrics.straightEmBox.getMatrixBounds())
  }
  return {
    ...createMetric(bounds, advance),
    charMetrics,
    emBox: new MatrixBBox(emBounds),
    straightEmBox: new MatrixBBox(straightEmBounds),
  }
}
