/*
 * Chooses, orders and translates the names of font faces. Sorting and translating both look names
 * up without white space and in lower case, so 'Semi Bold' and 'SemiBold' are the same to them.
 */
import { CHINESE_FACE_NAMES, SUBFAMILY_SORT_ORDER } from './tables'

/** Names by language, as a font file has them. */
export type LocalizedNames = Record<string, string>

const isName = (value: unknown): value is string => typeof value === 'string' && value !== ''

/**
 * Empty names are skipped: first the locale, then English, then any other language, and '' if
 * nothing is left.
 */
export const pickLocalizedName = (names: LocalizedNames | undefined, locale = 'en'): string =>
  names ? ([names[locale], names.en, ...Object.values(names)].find(isName) ?? '') : ''

const normalizeFontName = (name: string): string => name.replace(/\s/g, '').toLowerCase()

const RANKS = new Map(SUBFAMILY_SORT_ORDER.map((name, rank) => [normalizeFontName(name), rank]))
const UNKNOWN_RANK = 9999

export function compareSubfamilyNames(a: string, b: string): number {
  const first = normalizeFontName(a)
  const second = normalizeFontName(b)
  const order = (RANKS.get(first) ?? UNKNOWN_RANK) - (RANKS.get(second) ?? UNKNOWN_RANK)
  // Equal ranks, as among names outside the table, fall back to the text, where 'W3' comes before
  // 'W10'.
  return order || first.localeCompare(second, undefined, { numeric: true })
}

/** Gives a face its Chinese name where the font has only Latin letters for it. */
export function localizeChineseFontNames(names: LocalizedNames): LocalizedNames {
  const localized = { ...names }
  for (const locale of ['zh', 'zh-TW', 'zh-HK', 'zh-Hant']) {
    const name = names[locale]
    const chinese = /^[A-Za-z ]+$/.test(name ?? '') && CHINESE_FACE_NAMES[normalizeFontName(name)]
    // 'Bold Italic' is looked up as 'bolditalic' and becomes 粗斜体 for zh, 粗斜體 for the others.
    if (chinese) localized[locale] = chinese[locale === 'zh' ? 0 : 1]
  }
  return localized
}
