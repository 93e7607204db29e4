/*
 * Turns a font opened by fontkit into an OpenFont. The measures are worked out once, on opening,
 * while each glyph is read anew whenever it is asked for. Both scale design units by BASE_EM /
 * unitsPerEm, taking 1000 units where the font gives none. An outline passes through uniteStrokes
 * before it is handed out; without that argument it stays as it is.
 */
import type { Font, Glyph } from 'fontkit/core'
import { BASE_EM } from '../text/units'
import type { FontInfo, GlyphData } from '../text/types'
import type { OpenFont, UniteStrokes } from './types'

// Where a font does not say: those of the default font.
const CAP_HEIGHT = 18.1991
const X_HEIGHT = 12.8651

/**
 * Missing, NaN and infinite values become 0, which also lets the || defaults for capHeight and
 * xHeight take effect.
 */
const numberOf = (value: unknown): number => (Number.isFinite(value) ? (value as number) : 0)

/** The measures of a font, in millimetres at the base size. */
function getFontInfo(font: Font): FontInfo {
  const scale = BASE_EM / (font.unitsPerEm || 1000)
  const length = (value: unknown) => numberOf(value) * scale
  const ascent = length(font.ascent)
  // Usually negative: 800 and -200 of 1000 units give a line height of exactly BASE_EM.
  const descent = length(font.descent)
  return {
    unitsPerEm: numberOf(font.unitsPerEm),
    lineHeight: Math.abs(ascent - descent),
    ascent,
    descent,
    capHeight: length(font.capHeight) || CAP_HEIGHT,
    xHeight: length(font.xHeight) || X_HEIGHT,
    lineGap: length(font.lineGap),
  }
}

function createGlyphData(font: Font, glyph: Glyph, uniteStrokes: UniteStrokes): GlyphData {
  const unitsPerEm = font.unitsPerEm || 1000
  const scale = BASE_EM / unitsPerEm
  const { minX, minY, maxX, maxY } = glyph.bbox
  // Fonts count y upwards and SVG downwards, hence the mirroring. The bbox below keeps the upward
  // y.
  const dPath = uniteStrokes(glyph.getScaledPath(BASE_EM).scale(1, -1).toSVG())
  const { typoAscender = font.ascent, typoDescender = font.descent } = (font['OS/2'] as Font['OS/2'] | undefined) ?? {}
  // A blank has no outline, and the bounds of an empty path need not be finite.
  const box = dPath ? { minX, minY, maxX, maxY } : { minX: 0, minY: 0, maxX: 0, maxY: 0 }
  return {
    dPath,
    advanceWidth: numberOf(glyph.advanceWidth) * scale,
    advanceHeight: (typoAscender - typoDescender) * scale,
    leftBearing: box.minX * scale,
    topBearing: (typoAscender - box.maxY) * scale,
    bbox: { minX: box.minX * scale, minY: box.minY * scale, maxX: box.maxX * scale, maxY: box.maxY * scale },
  }
}

export const openOutlineFont = (font: Font, uniteStrokes: UniteStrokes = (d) => d): OpenFont => ({
  info: getFontInfo(font),
  characterSet: font.characterSet,
  hasGlyph: (codePoint) => font.hasGlyphForCodePoint(codePoint),
  readGlyph: (codePoint) => createGlyphData(font, font.glyphForCodePoint(codePoint), uniteStrokes),
})
