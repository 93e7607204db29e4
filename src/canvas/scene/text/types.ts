import type { Bounds } from '@/geometry'

export const FONT_SOURCE = { BUILD_IN: 'build-in', SYSTEM: 'system' } as const

export type FontSource = (typeof FONT_SOURCE)[keyof typeof FONT_SOURCE]

/** The face of a text. */
export interface FontAttributes {
  fontFamily: string
  fontSubfamily: string
  fontSource: FontSource
}

export interface TextStyle extends FontAttributes {
  /** The font's size in points. */
  fontSize: number
  /** Tenths of the font size, added between characters. */
  letterSpacing: number
  /** Tenths of the font size, added to the font's line height. */
  leading: number
  /** Other values align left. */
  align: string
  /** The curve's handle, in millimetres at the measuring size; without a height the text is straight. */
  curveX: number
  curveY: number
}

/** Lengths in millimetres at the measuring size. */
export interface FontInfo {
  unitsPerEm: number
  lineHeight: number
  ascent: number
  /** Negative below the baseline. */
  descent: number
  capHeight: number
  xHeight: number
  lineGap: number
}

export interface GlyphData {
  /** The outline, y pointing down, the baseline at 0. */
  dPath: string
  advanceWidth: number
  advanceHeight: number
  leftBearing: number
  topBearing: number
  /** The box as the font has it: y pointing up. */
  bbox: Bounds
}

/** All that a stored text needs to be drawn without its font. */
export interface FontData {
  fontInfo: Partial<FontInfo>
  /** The glyphs by character as the reader sees it. */
  glyphData: Record<string, GlyphData>
}
