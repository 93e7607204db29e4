import { readFile } from 'node:fs/promises'
import { openFontFace, parseFontFile } from '@/canvas/scene/fonts/font-files'
import { DEFAULT_FONT } from '@/canvas/scene/fonts/tables'
import type { FontData } from '@/canvas/scene/text/types'

/** The font's ASCII characters, for pages without a font manager. */
export async function loadLato(): Promise<FontData> {
  const bytes = await readFile('node_modules/@expo-google-fonts/lato/400Regular/Lato_400Regular.ttf')
  const font = openFontFace(await parseFontFile(bytes), DEFAULT_FONT)!
  const codes = Array.from({ length: 95 }, (_, i) => 32 + i)
  const glyphs = codes.map((code) => [String.fromCharCode(code), font.readGlyph(code)])
  return { fontInfo: font.info, glyphData: Object.fromEntries(glyphs) }
}
