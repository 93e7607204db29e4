import { reportFault } from '@/common/faults'
import { isGroupTag, newGroupTag, type DisplayJSON } from '../display/types'
import { pickInheritedAttributes } from '../util/records'

/** Texts of very old projects lack their glyphs. */
export const detectSupportTextToPath = (record: object): boolean => 'fontData' in record && 'charJSONs' in record

/** The glyphs of a stored text as one group of paths; its font is not needed. */
export function convertTextJSONToPathJSONs(text: DisplayJSON): DisplayJSON[] {
  if (!text.text || !text.fontData || !text.charJSONs?.length) {
    reportFault('A text without its glyphs cannot be turned into paths:', text.id)
    return []
  }
  const { lineColor, fillColor } = text
  const groupTag = isGroupTag(text.groupTag) ? text.groupTag : newGroupTag()
  const shared = { ...pickInheritedAttributes(text), lineColor, fillColor, groupTag, sourceId: text.id }
  return text.charJSONs.map((glyph) => Object.assign(glyph, shared))
}
