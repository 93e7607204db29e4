import { reportFault } from '@/common/faults'
import { loadPathKit } from '@/geometry/path/path-kit'
import { toUnicodeCharArray } from '../text/chars'
import type { CssFontStyle } from '../text/layout'
import { fontAttrsOfStyle } from '../text/style'
import { FONT_SOURCE, type FontAttributes, type FontData, type FontInfo, type GlyphData } from '../text/types'
import { CodePointRanges } from './code-point-ranges'
import { ExpiringCache } from './expiring-cache'
import { openFontFace, parseFontFile } from './font-files'
import { readFontList } from './font-list'
import { LINE_FONT } from './line-font'
import { allFaces, fontAttrsOfFace, matchCssFont } from './match'
import { DEFAULT_FONT, FALLBACK_FONT, SYSTEM_FALLBACK_FONTS } from './tables'
import type { FontFaceItem, FontFamilyItem, FontFiles, FontList, OpenFont, UniteStrokes } from './types'

const NEVER_DRAWN = /^[\n\r\t\f]/

/** Characters that are right without an outline. */
const BLANK = /^[\s\p{Default_Ignorable_Code_Point}]/u

/** A character that nobody has must not open every font of a system; those made for all scripts are tried longer. */
const MAX_SEARCHED_FAMILIES = 31
const FAMILY_OF_ALL_SCRIPTS = 'Noto'

const keyOf = ({ fontFamily, fontSubfamily, fontSource }: FontAttributes): string =>
  `[${fontFamily},${fontSubfamily}],${fontSource}`

/** An accent after its letter is one character in most fonts. */
const codePointOf = (char: string): number => char.normalize('NFC').codePointAt(0)!

interface FoundGlyph {
  data: GlyphData
  /** The face has the character and does not only show a box for it. */
  isReal: boolean
}

/** Finds fonts and their glyphs. Opened fonts are large: they are closed soon, while the glyphs of texts stay. */
export class FontManager {
  private readonly faces = new ExpiringCache<OpenFont>()
  private readonly opening = new Map<string, Promise<OpenFont | undefined>>()
  private readonly infos = new Map<string, FontInfo>()
  private readonly characterSets = new Map<string, CodePointRanges>()
  /** Glyphs by character and wanted face, whichever face they came from. */
  private readonly glyphs = new Map<string, GlyphData>()
  /** Glyphs by character and the face that has them. */
  private readonly madeGlyphs = new Map<string, GlyphData>()
  private list: FontList = {}
  private scan: Promise<FontList> | undefined
  private searched: FontAttributes[] = []
  private currentFont: FontAttributes | undefined

  constructor(private readonly files: FontFiles) {
    for (const font of [DEFAULT_FONT, FALLBACK_FONT]) {
      this.faces.pin(keyOf(font))
      void this.resolveFont(font)
    }
  }

  // The installed fonts

  /** Looks for them once. */
  getGroupedFontList(): Promise<FontList> {
    this.scan ??= readFontList(this.files).then((list) => {
      this.list = list
      this.searched = toSearchOrder(allFaces(list))
      return list
    })
    return this.scan
  }

  getFamilyItem({ fontFamily, fontSource }: Pick<FontAttributes, 'fontFamily' | 'fontSource'>) {
    return this.list[fontSource]?.fonts[fontFamily] as FontFamilyItem | undefined
  }

  getFont(font: FontAttributes): FontFaceItem | undefined {
    return this.getFamilyItem(font)?.subFontFamilies[font.fontSubfamily]
  }

  /** Substitute for a font that is not installed; none when it is, or when the fonts are not known yet. */
  getSubstitutedFontData(font: FontAttributes): FontAttributes | undefined {
    if (this.searched.length === 0 || this.getFont(font)) return undefined
    const others = Object.values(FONT_SOURCE).map((fontSource) => ({ ...fontAttrsOfStyle(font), fontSource }))
    return others.find((other) => this.getFont(other)) ?? { ...DEFAULT_FONT }
  }

  fuzzyMatchFontByCssStyle(style: CssFontStyle): FontAttributes | null {
    return matchCssFont(this.list, style)
  }

  // Opened fonts

  async resolveFont(font: FontAttributes): Promise<OpenFont | undefined> {
    const key = keyOf(font)
    const open = this.faces.get(key)
    if (open) return open
    if (!this.opening.has(key)) {
      this.opening.set(
        key,
        this.openFont(font).finally(() => this.opening.delete(key)),
      )
    }
    return this.opening.get(key)
  }

  /** The font that is written in stays open. */
  setCurrentFont(font?: FontAttributes): void {
    const { currentFont } = this
    if (font && currentFont && keyOf(font) === keyOf(currentFont)) return
    const isKept = [DEFAULT_FONT, FALLBACK_FONT].some((kept) => currentFont && keyOf(kept) === keyOf(currentFont))
    if (currentFont && !isKept) this.faces.unpin(keyOf(currentFont))
    this.currentFont = font && fontAttrsOfStyle(font)
    if (font) this.faces.pin(keyOf(font))
  }

  private async openFont(font: FontAttributes): Promise<OpenFont | undefined> {
    const key = keyOf(font)
    try {
      const path = await this.findPath(font)
      const uniteStrokes = await loadStrokeUniter()
      const face = path && openFontFace(await parseFontFile(await this.files.read(path)), font, uniteStrokes)
      if (!face) throw new Error('It is not installed')
      this.faces.set(key, face)
      this.infos.set(key, face.info)
      this.characterSets.set(key, new CodePointRanges(face.characterSet))
      return face
    } catch (error) {
      reportFault('The font is not available:', key, error)
      return undefined
    }
  }

  private async findPath(font: FontAttributes): Promise<string | undefined> {
    if (keyOf(font) === keyOf(DEFAULT_FONT)) return this.files.defaultPath
    if (keyOf(font) === keyOf(FALLBACK_FONT)) return this.files.fallbackPath
    await this.getGroupedFontList()
    return this.getFont(font)?.path
  }

  // Glyphs

  /** Opens what fonts it takes to have every character of the texts. */
  async preloadFontAndGlyphs(texts: readonly string[], style: FontAttributes): Promise<void> {
    const font = fontAttrsOfStyle(style)
    this.setCurrentFont(font)
    await this.resolveFont(font)
    for (const text of texts) await this.preloadTextGlyphs({ ...font, text })
  }

  async preloadTextGlyphs({ text, ...font }: FontAttributes & { text: string }): Promise<void> {
    for (const char of new Set(toUnicodeCharArray(text))) {
      const key = char + keyOf(font)
      if (NEVER_DRAWN.test(char) || this.glyphs.has(key)) continue
      const glyph = await this.findGlyph(char, font)
      if (glyph) this.glyphs.set(key, glyph)
    }
  }

  /** All that can be said of a text without opening a font. */
  getTextGlyphsSync({ text, ...font }: FontAttributes & { text: string }): FontData {
    const glyphData: Record<string, GlyphData> = {}
    for (const char of new Set(toUnicodeCharArray(text))) {
      if (NEVER_DRAWN.test(char)) continue
      const glyph = this.glyphs.get(char + keyOf(font)) ?? this.findOpenGlyph(char, font)
      if (glyph) glyphData[char] = glyph
    }
    return { fontInfo: this.infos.get(keyOf(font)) ?? this.infos.get(keyOf(DEFAULT_FONT)) ?? {}, glyphData }
  }

  private async findGlyph(char: string, font: FontAttributes): Promise<GlyphData | undefined> {
    let substitute: GlyphData | undefined
    for await (const candidate of this.candidates(font)) {
      if (this.characterSets.get(keyOf(candidate))?.has(codePointOf(char)) === false && substitute) continue
      const face = await this.resolveFont(candidate)
      const found = face && this.readGlyph(char, face, candidate)
      if (!found) continue
      if (found.isReal && (found.data.dPath || BLANK.test(char))) return found.data
      if (found.data.dPath) substitute ??= found.data
    }
    return substitute
  }

  private findOpenGlyph(char: string, font: FontAttributes): GlyphData | undefined {
    let substitute: GlyphData | undefined
    for (const candidate of [font, DEFAULT_FONT, ...this.lastResorts()]) {
      const face = this.faces.get(keyOf(candidate))
      const found = face && this.readGlyph(char, face, candidate)
      if (found?.isReal) return found.data
      if (found?.data.dPath) substitute ??= found.data
    }
    return substitute
  }

  /** The faces that may have a character, the wanted one first. */
  private async *candidates(font: FontAttributes): AsyncGenerator<FontAttributes> {
    yield font
    yield DEFAULT_FONT
    await this.getGroupedFontList()
    yield* this.lastResorts()
  }

  private *lastResorts(): Generator<FontAttributes> {
    for (const font of SYSTEM_FALLBACK_FONTS[this.files.platform] ?? []) if (this.getFont(font)) yield font
    yield* this.searched
    yield FALLBACK_FONT
  }

  private readGlyph(char: string, face: OpenFont, font: FontAttributes): FoundGlyph | undefined {
    const codePoint = codePointOf(char)
    const isReal = face.hasGlyph(codePoint)
    // All characters that a face lacks look the same.
    const key = (isReal ? char : '') + keyOf(font)
    try {
      const data = this.madeGlyphs.get(key) ?? face.readGlyph(codePoint)
      this.madeGlyphs.set(key, data)
      return { data, isReal }
    } catch (error) {
      reportFault(`The glyph of ${char} cannot be read:`, keyOf(font), error)
      return undefined
    }
  }
}

/** Without it letters can still be written. */
async function loadStrokeUniter(): Promise<UniteStrokes | undefined> {
  try {
    const [{ uniteStrokes }, kit] = await Promise.all([import('@/workers/algorithms/unite-strokes'), loadPathKit()])
    return (d) => uniteStrokes(kit, d)
  } catch (error) {
    reportFault('Strokes of letters are not united:', error)
    return undefined
  }
}

/** Distance of a face from the plain one of its family. */
const strangenessOf = ({ usWeightClass, usWidthClass }: FontFaceItem): number =>
  Math.abs(usWeightClass - 400) / 100 + Math.abs(usWidthClass - 5)

/** Picks one face of each family, those with the most glyphs first. Single strokes don't go with outlines. */
function toSearchOrder(faces: FontFaceItem[]): FontAttributes[] {
  const families = new Map<string, FontFaceItem>()
  const outlined = faces.filter(({ type }) => type !== LINE_FONT)
  for (const face of outlined.sort((a, b) => b.numGlyphs - a.numGlyphs || strangenessOf(a) - strangenessOf(b))) {
    const { familyName } = face
    const isTried = families.size < MAX_SEARCHED_FAMILIES || familyName.startsWith(FAMILY_OF_ALL_SCRIPTS)
    if (isTried && !families.has(familyName)) families.set(familyName, face)
  }
  return [...families.values()].map(fontAttrsOfFace)
}
