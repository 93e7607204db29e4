import { readFile } from 'node:fs/promises'
import { parseFontFile } from '@/canvas/scene/fonts/font-files'
import { createGlyphData, getFontInfo } from '@/canvas/scene/fonts/glyphs'
import type { FontData } from '@/canvas/scene/text/types'

/** The font's ASCII characters, for pages without a font manager. */
export async function loadLato(): Promise<FontData> {
  const font = await parseFontFile(
    await readFile('node_modules/@expo-google-fonts/lato/400Regular/Lato_400Regular.ttf'),
  )
  if ('fonts' in font) throw new Error('Lato is no collection')
  const codes = Array.from({ length: 95 }, (_, i) => 32 + i)
  const glyphs = codes.map((code) => [String.fromCharCode(code), createGlyphData(font, font.glyphForCodePoint(code))])
  return { fontInfo: getFontInfo(font), glyphData: Object.fromEntries(glyphs) }
}
