import { MISSING_FONT_ACTION } from '@/common'
import type { DisplayJSON } from '../display/types'
import { TextLayout } from '../text/layout'
import { convertTextJSONToPathJSONs } from '../text/to-paths'
import type { FontAttributes } from '../text/types'

/** Findings about the fonts of a project's texts, from its migration. */
export interface ProjectFonts {
  hasBetaText: boolean
  /** Texts of very old projects lack the outlines of their letters. */
  supportTextToPath: boolean
  lossFonts: ReadonlySet<string>
  lossFontTextInfos: Iterable<{ canvasId: string; text: DisplayJSON }>
}

export interface TextPaths {
  paths: DisplayJSON[]
  text: DisplayJSON
  canvasId: string
}

export interface FontCheck {
  /** Texts whose paths are to take their place. */
  convertTextToPathsResults?: TextPaths[]
  hasBetaText: boolean
}

/** Answers what the user wants; with `useLegacy` there is nothing to choose. */
export type AskForLossFonts = (request: { useLegacy: boolean; lossFonts: ReadonlySet<string> }) => Promise<string>

/** Asks what shall become of texts whose font is not installed. Where there is no choice, the user is only told. */
export async function resolveMissingFonts(
  { hasBetaText, supportTextToPath, lossFonts, lossFontTextInfos }: ProjectFonts,
  findSubstitute: (style: FontAttributes) => FontAttributes,
  showLossFontsDialog: AskForLossFonts,
): Promise<FontCheck> {
  if (lossFonts.size === 0) return { hasBetaText }
  const texts = [...lossFontTextInfos]
  const answer = showLossFontsDialog({ useLegacy: !supportTextToPath, lossFonts })
  if (supportTextToPath && (await answer) !== MISSING_FONT_ACTION.REPLACE_FONT) {
    const results = texts.map(({ text, canvasId }) => ({ paths: convertTextJSONToPathJSONs(text), text, canvasId }))
    return { convertTextToPathsResults: results, hasBetaText }
  }
  for (const { text } of texts) await replaceFont(text, findSubstitute(text.style!))
  return { hasBetaText }
}

async function replaceFont(record: DisplayJSON, font: FontAttributes): Promise<void> {
  const { text = '' } = record
  await TextLayout.preloadFontAndGlyphs([text], font)
  record.style = { ...record.style!, ...font }
  record.fontData = TextLayout.measureText({ ...font, text })
  // The stored characters are those of the missing font.
  delete record.charJSONs
}
