import type { DisplayJSON } from '../display/types'
import { SUBFAMILY_SORT_ORDER } from '../fonts/tables'
import { splitTextToLines } from './chars'
import { mmToPT } from './units'
import type { TextStyle } from './types'

/** Style as the first text editor stored it, with fields that today's lacks. */
type LegacyStyle = Partial<TextStyle> & { lineSize?: number; fontWeight?: number | string; fontStyle?: string }

/** The letters' share of the height that old texts were stored with; the rest lay above them. */
const GLYPH_SHARE = 0.8

/** The longest first: "Bold Italic" ends with "Italic" too. */
const SUBFAMILY_WORDS = [...SUBFAMILY_SORT_ORDER, 'Extra Light', 'Ultra Light'].sort((a, b) => b.length - a.length)

export const isTextNeededAdapt = ({ type, style }: Partial<DisplayJSON>): boolean =>
  type === 'TEXT' && !!style && 'lineSize' in style

/** The record in today's form. */
export function adaptMText(record: DisplayJSON): DisplayJSON {
  const { x, y, angle = 0, text = '', scale } = record
  const { lineSize: _, ...style } = (record.style ?? {}) as LegacyStyle
  const height = (record.height ?? 0) * GLYPH_SHARE
  const shift = (record.height ?? 0) - height
  const turn = (angle * Math.PI) / 180
  const { fontFamily, fontSubfamily } = splitFontFamily(style.fontFamily)
  return {
    ...record,
    scale: { ...scale },
    x: x - shift * Math.sin(turn),
    y: y + shift * Math.cos(turn),
    height,
    style: {
      ...style,
      fontFamily,
      fontSubfamily: fontSubfamily || converStyleToSubFamily(style.fontWeight, style.fontStyle),
      fontSize: mmToPT(height / splitTextToLines(text).length),
      letterSpacing: 0,
      leading: 0,
    } as TextStyle,
  }
}

/** "Lato Bold Italic" names a family and one of its faces. */
export function splitFontFamily(name: string | readonly string[] = ''): { fontFamily: string; fontSubfamily: string } {
  const full = typeof name === 'string' ? name : (name[0] ?? '')
  const word = SUBFAMILY_WORDS.find((each) => full.includes(each))
  if (!word) return { fontFamily: full.trim(), fontSubfamily: '' }
  if (!full.endsWith(word)) return { fontFamily: full, fontSubfamily: '' }
  return { fontFamily: full.slice(0, -word.length).trim(), fontSubfamily: word }
}

export function converStyleToSubFamily(fontWeight?: number | string, fontStyle?: string): string {
  const weights: Record<string, string> = { 700: 'Bold', 200: 'Thin' }
  const words = [weights[fontWeight ?? ''], fontStyle === 'italic' && 'Italic']
  return words.filter(Boolean).join(' ') || 'Regular'
}
