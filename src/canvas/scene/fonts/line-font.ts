/*
 * Reads an SVG font whose letters are open strokes and offers it as an OpenFont. The constructor
 * parses the document, indexes its glyphs by code point and then measures H and x through
 * readGlyph, the same method that later serves the callers. Reading a glyph scales its path to
 * millimetres, straightens the curves, leaves out the ways back and takes the box from what
 * remains. The measures thus describe the strokes as they are drawn, not what the font claims.
 */
import { addPointToBounds, combinePoints, createMatrix, emptyBounds, PathData, pointsToPathString } from '@/geometry'
import type { FontInfo, GlyphData } from '../text/types'
import { BASE_EM } from '../text/units'
import type { FontRecord, OpenFont } from './types'
import { leaveOutWaysBack } from './ways-back'

/** Only SVG has fonts of open strokes. */
export const LINE_FONT = 'SVG'

/** Largest deviation of a curve's straight pieces, at the measuring size (mm). */
const TOLERANCE = 0.01

const codeOf = (char: string): number => char.codePointAt(0)!

/**
 * A missing or unreadable attribute gives 0, so callers can add their default with ||.
 */
const numberOf = (element: Element, name: string): number => Number(element.getAttribute(name)) || 0

/** A font whose letters are single strokes. */
export class LineFont implements OpenFont {
  readonly type = LINE_FONT
  readonly info: FontInfo
  private readonly font: Element
  private readonly letters = new Map<number, Element>()
  private readonly scale: number

  constructor(text: string) {
    const content = new DOMParser().parseFromString(text, 'image/svg+xml')
    const font = content.querySelector('font')
    const face = font?.querySelector('font-face')
    // DOMParser reports malformed XML inside the document instead of throwing, so a text without
    // these elements is refused here.
    if (!font || !face) throw new Error('There is no font in the SVG document')
    this.font = font
    for (const letter of font.querySelectorAll('glyph')) {
      // Destructuring goes by code points, so a character outside the basic plane counts as one.
      // Ligatures such as 'ffi' and glyphs without a character are passed over; of duplicates the
      // last one stays.
      const [char, ...others] = letter.getAttribute('unicode') ?? ''
      if (char && !others.length) this.letters.set(codeOf(char), letter)
    }
    // Phones write the curly one into names.
    const apostrophe = this.letters.get(codeOf("'"))
    if (apostrophe && !this.letters.has(codeOf('’'))) this.letters.set(codeOf('’'), apostrophe)
    const unitsPerEm = numberOf(face, 'units-per-em') || 1000
    this.scale = BASE_EM / unitsPerEm
    const ascent = numberOf(face, 'ascent') * this.scale
    const descent = numberOf(face, 'descent') * this.scale
    // This has to be set before the two calls below, as readGlyph reads lineHeight and ascent from
    // it. A font without H or x keeps a height of 0.
    this.info = { unitsPerEm, ascent, descent, lineHeight: ascent - descent, lineGap: 0, capHeight: 0, xHeight: 0 }
    // What these fonts say themselves of their letters' heights is wrong.
    this.info.capHeight = this.readGlyph(codeOf('H')).bbox.maxY
    this.info.xHeight = this.readGlyph(codeOf('x')).bbox.maxY
  }

  get characterSet(): number[] {
    return [...this.letters.keys()]
  }

  hasGlyph(codePoint: number): boolean {
    return this.letters.has(codePoint)
  }

  readGlyph(codePoint: number): GlyphData {
    const { scale, info } = this
    const letter = this.letters.get(codePoint)
    // An absent letter gives an empty path and so a blank with the font's own advance. The
    // negative factor turns the font's upward y into SVG's downward one.
    const path = new PathData().addString(letter?.getAttribute('d') ?? '', createMatrix(scale, 0, 0, -scale))
    // The comparison works on straight lines and with limits in millimetres, so scaling and
    // straightening come first.
    const strokes = leaveOutWaysBack(path.getContours({ tolerance: TOLERANCE }).map(combinePoints))
    const bbox = strokes.length ? emptyBounds() : { minX: 0, minY: 0, maxX: 0, maxY: 0 }
    // Back to upward y, as in the boxes of outline fonts.
    for (const { x, y } of strokes.flat()) addPointToBounds(bbox, x, -y)
    return {
      dPath: strokes.length ? pointsToPathString(strokes, { close: false }) : '',
      advanceWidth: (numberOf(letter ?? this.font, 'horiz-adv-x') || numberOf(this.font, 'horiz-adv-x')) * scale,
      advanceHeight: info.lineHeight,
      leftBearing: bbox.minX,
      topBearing: info.ascent - bbox.maxY,
      bbox,
    }
  }

  /** The font is a family of its own. */
  describe(path: string): FontRecord {
    const familyName = this.font.querySelector('font-face')!.getAttribute('font-family') ?? ''
    const subfamilyName = 'SingleLine'
    return {
      type: this.type,
      path,
      familyName,
      subfamilyName,
      familyNames: { en: familyName },
      subfamilyNames: { en: subfamilyName },
      postscriptName: `${this.font.id}-${subfamilyName}`,
      fullName: `${familyName} ${subfamilyName}`,
      usWeightClass: 400,
      usWidthClass: 5,
      isItalic: false,
      isOblique: false,
      numGlyphs: this.letters.size,
      isVariation: false,
    }
  }
}
