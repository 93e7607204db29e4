import { reportFault } from '@/common/faults'
import type { Container, DestroyOptions } from 'pixi.js'
import {
  addBoundsToBounds,
  boundsContainPoint,
  chainMatrices,
  emptyBounds,
  matrixOfTransform,
  PathData,
  type Bounds,
  type Matrix2D,
  type PathDataOptions,
  type Point,
} from '@/geometry'
import { toUnicodeCharArray, splitTextToLines } from '../text/chars'
import type { TextCurve } from '../text/curve'
import { TextLayout } from '../text/layout'
import { measureTextJSON, type TextMetrics } from '../text/metrics'
import { completeTextStyle, DEFAULT_TEXT } from '../text/style'
import type { FontData, TextStyle } from '../text/types'
import { BASE_FONT_SIZE } from '../text/units'
import { hasAnyKey } from '../util/records'
import type { SVGDataOptions } from './display'
import { GraphicsDisplay } from './graphics'
import { PathDisplay } from './path'
import {
  DISPLAY_TYPE,
  type DisplayAttributes,
  type DisplayJSON,
  type DisplayJSONOptions,
  type DisplayType,
  type SVGData,
} from './types'

const FONT_KEYS = ['fontFamily', 'fontSubfamily', 'fontSource']
const PLACE_KEYS = ['leading', 'letterSpacing', 'align', 'curveX', 'curveY']
const PAINT_KEYS = ['isFill', 'lineColor', 'fillColor', 'layerTag', 'layerColor', 'enableFill'] as const

/**
 * A text with a path for each character. The paths are those of the base size; how large the text is lies in its scale.
 */
export class TextDisplay extends GraphicsDisplay {
  override type: DisplayType = DISPLAY_TYPE.TEXT
  override isClosePath = true
  override text = DEFAULT_TEXT
  style: TextStyle = completeTextStyle()
  /** Glyphs and measures that the text was drawn with: it can be drawn again without its font. */
  fontData: FontData | undefined
  metrics!: TextMetrics
  /** An empty text stays as long as somebody writes in it. */
  isEditing = false
  /** The glyphs of the characters that the font has, in reading order. */
  private glyphs: PathDisplay[] = []
  private anchor: number | undefined

  constructor(record: DisplayAttributes = {}) {
    super()
    const { text = DEFAULT_TEXT, style } = record
    this.parseJSON({ ...record, text, style: completeTextStyle(style) })
  }

  get curveInfo(): TextCurve {
    return this.metrics.curveInfo
  }

  override destroy(options?: DestroyOptions): void {
    super.destroy(typeof options === 'object' ? { ...options, children: true } : { children: true })
    this.glyphs = []
  }

  override parseJSON(record: DisplayAttributes): void {
    this.anchor = this.metrics && this.anchorOffset
    if (this.glyphs.length > 0) {
      if (record.width) this.width = record.width
      if (record.height) this.height = record.height
    }
    super.parseJSON(record)
    const { text = this.text, fontData } = record
    const style: Partial<TextStyle> = record.style ?? {}
    this.text = text
    this.style = { ...this.style, ...style }
    if (style.fontSize !== undefined) this.updateTextScaleByFontSize(style.fontSize)
    if (record.text !== undefined || fontData || hasAnyKey(style, FONT_KEYS)) this.updateText(fontData)
    else if (hasAnyKey(style, PLACE_KEYS)) this.updateTextStyle()
    else if (style.fontSize !== undefined) this.updateMetrics()
    if (hasAnyKey(record, PAINT_KEYS)) {
      const paint = Object.fromEntries(PAINT_KEYS.map((key) => [key, record[key]]))
      for (const glyph of this.glyphs) glyph.parseJSON(paint)
    }
  }

  /** Draws the text anew: with the font data given, and with what the fonts know of other characters. */
  updateText(given?: FontData | null): void {
    const { text, style } = this
    const characters = splitTextToLines(text).flatMap(toUnicodeCharArray)
    const isComplete = given && characters.every((char) => given.glyphData[char])
    const known = isComplete ? given : TextLayout.measureText({ ...style, text })
    if (!known) {
      reportFault('There is no font for the text:', text, style.fontFamily, style.fontSubfamily)
      return
    }
    const fontData = {
      fontInfo: { ...known.fontInfo, ...given?.fontInfo },
      glyphData: { ...known.glyphData, ...given?.glyphData },
    }
    this.fontData = fontData
    const outlines = characters.map((char) => fontData.glyphData[char]?.dPath).filter((d) => d !== undefined)
    this.setGlyphs(outlines)
    // Letters of single strokes stay open.
    this.isClosePath = this.glyphs.every(({ dPath, isClosePath }) => isClosePath || !dPath)
    this.updateTextStyle()
  }

  /** Displays of outlines that are still needed stay: to make one costs more than to move it. */
  private setGlyphs(outlines: string[]): void {
    const old = new Map<string, PathDisplay[]>()
    for (const glyph of this.glyphs) {
      const same = old.get(glyph.dPath)
      if (same) same.push(glyph)
      else old.set(glyph.dPath, [glyph])
    }
    this.glyphs = outlines.map((dPath) => old.get(dPath)?.shift() ?? this.createGlyph(dPath))
    for (const glyph of [...old.values()].flat()) glyph.destroy({ children: true })
    this.glyphs.forEach((glyph, i) => {
      if (this.children[i] !== glyph) this.addChildAt(glyph, i)
    })
  }

  private createGlyph(dPath: string): PathDisplay {
    const { config, isFill, enableFill, layerColor, layerTag } = this
    const { lineColor, fillColor, hoverColor } = config
    const paint = { isFill, enableFill, layerColor, layerTag, lineColor, fillColor, hoverColor }
    const glyph = new PathDisplay({ ...paint, dPath })
    glyph.eventMode = 'none'
    return glyph
  }

  /** Puts the characters in their places. */
  updateTextStyle(): void {
    this.updateMetrics()
    let i = 0
    for (const { charMetrics } of this.metrics.lineMetrics) {
      for (const { glyph, bbox } of charMetrics.values()) if (glyph) this.glyphs[i++].setFromMatrix(bbox.matrix!)
    }
    this.refine()
  }

  updateMetrics(): void {
    this.metrics = measureTextJSON(this)
  }

  // Size

  /** A text that was stretched stays so. */
  updateTextScaleByFontSize(fontSize: number): void {
    const { x, y } = this.scale
    const scale = fontSize / BASE_FONT_SIZE
    this.scale.set((x / y || 1) * scale, scale)
  }

  /** Takes the font size from a new scale. */
  override transformCommit(): void {
    this.style = { ...this.style, fontSize: BASE_FONT_SIZE * this.scale.y }
    this.updateMetrics()
  }

  override refine(): void {
    for (const glyph of this.glyphs) glyph.refine()
  }

  /** Distance from the text's origin to the fixed point of its alignment, at its real size. */
  private get anchorOffset(): number {
    const { advWidth, fontScale } = this.metrics
    const shares: Record<string, number> = { center: 0.5, right: 1 }
    return advWidth * fontScale * (shares[this.style.align] ?? 0)
  }

  /** Moves the text so that its left end, middle or right end is where it was before the last change. */
  override applyTextAnchorFixup(): void {
    if (this.anchor === undefined) return
    const way = (this.anchor - this.anchorOffset) / this.metrics.fontScale
    const { a, b } = matrixOfTransform(this)
    if (way) this.parseJSON({ x: this.x + a * way, y: this.y + b * way })
    this.anchor = this.anchorOffset
  }

  // Looks and pointers

  override toggleFill(isFill = this.isFill): void {
    this.isFill = isFill
    for (const glyph of this.glyphs) glyph.toggleFill(isFill)
  }

  override highlightBound(color?: number): void {
    for (const glyph of this.glyphs) glyph.highlightBound(color)
  }

  override reset(): void {
    for (const glyph of this.glyphs) glyph.reset()
  }

  /** A text is hit anywhere in its box: thin letters would be hard to meet. */
  override containsPoint(point: Point): boolean {
    return boundsContainPoint(this.getLocalBounds(), point)
  }

  override isWorthKeeping(): boolean {
    return this.isEditing || (this.isValid && this.text.trim() !== '' && (this.width > 0 || this.height > 0))
  }

  // Geometry

  override toPathData(options?: PathDataOptions): PathData {
    const path = new PathData(options)
    for (const glyph of this.glyphs) path.addCommands(glyph.toPathData().transform(matrixOfTransform(glyph)).commands)
    return path
  }

  override getVisibleBounds(matrix: Matrix2D): Bounds {
    return this.glyphs
      .map((glyph) => glyph.getVisibleBounds(chainMatrices(matrixOfTransform(glyph), matrix)))
      .reduce(addBoundsToBounds, emptyBounds())
  }

  override getRealPoints(container?: Container): Point[][] {
    return this.glyphs.flatMap((glyph) => glyph.getRealPoints(container ?? this))
  }

  // Records

  override toJSON(container: Container, options?: DisplayJSONOptions): DisplayJSON {
    const record = super.toJSON(container, options)
    return Object.assign(record, {
      text: this.text,
      resolution: 1,
      // In a stretched group the text is larger than it says itself.
      style: { ...this.style, fontSize: BASE_FONT_SIZE * record.scale.y },
      fontData: structuredClone(this.fontData) ?? null,
      charJSONs: this.glyphs.map((glyph) => glyph.toJSON(container, options)),
    })
  }

  override getSVGData(options?: SVGDataOptions): SVGData {
    const data = super.getSVGData(options)
    data.children = this.glyphs.map((glyph) => glyph.getSVGData({ ...options, relativeObj: this }))
    return data
  }
}
